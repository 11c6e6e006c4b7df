/*
 * Turns the events into the texts of the money page. A change of the events rebuilds calendar_
 * through read(); this and each setter end in update(), which makes the months, the sum and the
 * rows anew and then emits changed() once.
 */
#include "event_screens/business_overview_model.h"

BusinessOverviewModel::BusinessOverviewModel(EventService &events, Navigator &navigator)
    : events_(events), navigator_(navigator) {
    connect(&events_, &EventService::changed, this, &BusinessOverviewModel::read);
    async::detach(this, events_.load(), [](const Problem &) {}); // the list of events tells
    // Shows what the service holds now, without waiting for load() to finish.
    read();
}

void BusinessOverviewModel::read() {
    calendar_ = EventCalendar(events_.events());
    update();
}

void BusinessOverviewModel::setYearView(bool yearView) {
    isYearView_ = yearView;
    update();
}

void BusinessOverviewModel::showAmounts(bool show) {
    showsAmounts_ = show;
    update();
}

void BusinessOverviewModel::step(int years) {
    year_ += years;
    update();
}

QString BusinessOverviewModel::text(double amount) const {
    return showsAmounts_ ? QString::number(amount, 'f', 2) : QStringLiteral("****");
}

MonthAccount BusinessOverviewModel::accountOf(const EventCalendar::Month &month, double before) const {
    // With 4500 received the month before, 3000 gives "-1500.00" and isLess, while an equal month
    // gives "+0.00". The minus sign comes from QString::number() itself.
    const double change = month.received() - before;
    return {int(month.events.size()),
            text(month.contract),
            text(month.received()),
            text(month.pending),
            (change < 0 ? QString() : QStringLiteral("+")) + text(change),
            change < 0};
}

void BusinessOverviewModel::update() {
    months_.clear();
    // January is compared with December of the year before; a month without events counts as zero.
    double before = calendar_.month(year_ - 1, 12).received();
    for (int number = 1; number <= 12; ++number) {
        const EventCalendar::Month month = calendar_.month(year_, number);
        months_ << accountOf(month, before);
        before = month.received();
    }
    const EventCalendar::Month shown = calendar_.month(year_, month());
    // The sum is compared with nothing, so its change is simply what was received.
    sum_ = accountOf(isYearView_ ? calendar_.year(year_) : shown, 0);
    rows_.clear();
    // In the year view too, the rows are those of the present calendar month, taken in year_.
    for (qsizetype place : shown.events) {
        const Event &event = calendar_.event(place);
        QString time = scheduleTime(event).toString("M/d HH:mm");
        if (event.end) time += event.end->toString(" ~ HH:mm");
        if (!event.location.isEmpty()) time += "  " + event.location;
        rows_ << EventAccount{event.name,
                              time,
                              text(contractAmount(event)),
                              text(pendingAmount(event)),
                              pendingAmount(event) > 0,
                              int(event.equipmentList.size())};
    }
    emit changed();
}
