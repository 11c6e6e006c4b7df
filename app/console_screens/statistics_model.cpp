/*
 * Adds up the events' counters on request.
 */
#include "console_screens/statistics_model.h"

StatisticsModel::StatisticsModel(const EventService &events, const PrintComposer &composer, const PageHandle &page)
    : events_(events), composer_(composer) {
    connect(&events_, &EventService::changed, this, &StatisticsModel::changed);
    connect(&events_, &EventService::countsChanged, this, &StatisticsModel::changed);
    page.repeat(*this, std::chrono::seconds(1), [this] { emit changed(); }); // a composition tells nobody
}

// The pointer to a member lets one loop serve both counters. Without events the sum is 0.
int StatisticsModel::sumOf(qint64 Event::*counter) const {
    qint64 sum = 0;
    for (const Event &event : events_.events())
        sum += event.*counter;
    return int(sum);
}
