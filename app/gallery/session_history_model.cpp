/*
 * Keeps a copy of the events as list rows and adds up their shots by status. The constructor
 * connects the services' signals and then starts load(). Both ways end in update(), the one place
 * where rows are replaced and views are told. Template names are looked up in data() when asked
 * for, so a change of templates has to pass through update() as well to be seen.
 */
#include "gallery/session_history_model.h"

#include <QPointer>

// Starts at UserRole, as Qt keeps the numbers below it for its own roles.
enum Role { Name = Qt::UserRole, Subtitle, Design, DesignCount, Time, Status, Shots, Prints };

// What is neither open nor completed counts as an error. shots() sorts in the same way, so the two
// have to change together.
static const char *groupOf(EventStatus status) {
    return isOpen(status) ? "running" : status == EventStatus::Completed ? "completed" : "error";
}

SessionHistoryModel::SessionHistoryModel(EventService &events, TemplateService &templates, Navigator &navigator)
    : events_(events), templates_(templates), navigator_(navigator) {
    connect(&events_, &EventService::changed, this, &SessionHistoryModel::update);
    connect(&events_, &EventService::countsChanged, this, &SessionHistoryModel::update);
    connect(&templates_, &TemplateService::changed, this, &SessionHistoryModel::update);
    async::detach(this, load(),
                  [](const Problem &problem) { qWarning().noquote() << "[SessionHistory]" << problem.logged(); });
}

QCoro::Task<> SessionHistoryModel::load() {
    // The model may be gone after a wait, so self is checked before members are touched again.
    const QPointer self = this;
    co_await events_.load();
    if (!self) co_return;
    co_await templates_.ensureLoaded();
    if (!self) co_return;
    isLoading_ = false;
    update();
}

void SessionHistoryModel::update() {
    const QList<Event> &events = events_.events();
    // The same ids in the same order mean that at most contents changed, and dataChanged is
    // enough, so views keep their state. Going from A, B to B, A is a reset, which has to begin
    // before rows_ is replaced.
    const bool areSame = std::equal(rows_.begin(), rows_.end(), events.begin(), events.end(),
                                    [](const Event &a, const Event &b) { return a.id == b.id; });
    if (!areSame) beginResetModel();
    rows_ = events;
    if (!areSame)
        endResetModel();
    else if (!rows_.isEmpty())
        emit dataChanged(index(0), index(count() - 1));
    emit changed();
}

QList<qint64> SessionHistoryModel::shots() const {
    // An event counts twice, in the total and in its group: 10 open, 5 completed and 2 other shots
    // give 17, 10, 5, 2.
    QList<qint64> shots{0, 0, 0, 0};
    for (const Event &event : rows_) {
        shots[0] += event.shotCount;
        shots[isOpen(event.status) ? 1 : event.status == EventStatus::Completed ? 2 : 3] += event.shotCount;
    }
    return shots;
}

QVariant SessionHistoryModel::data(const QModelIndex &index, int role) const {
    if (!index.isValid() || index.row() >= count()) return {};
    const Event &event = rows_[index.row()];
    switch (role) {
    case Name:
        return event.name;
    case Subtitle:
        return event.subtitle;
    case Design:
        if (const Template *design = templates_.findTemplate(event.activeTemplateId)) return design->name;
        return QString();
    case DesignCount:
        return event.templateIds.size();
    case Time:
        // The day is the event's own date, the time that of its creation.
        return event.date.toString("yyyy.MM.dd") + " " + event.createdAt.toString("HH:mm");
    case Status:
        return groupOf(event.status);
    case Shots:
        return event.shotCount;
    case Prints:
        return event.printedCount;
    }
    return {};
}

QHash<int, QByteArray> SessionHistoryModel::roleNames() const {
    return {{Name, "name"}, {Subtitle, "subtitle"}, {Design, "design"}, {DesignCount, "designCount"},
            {Time, "time"}, {Status, "status"},     {Shots, "shots"},   {Prints, "prints"}};
}
