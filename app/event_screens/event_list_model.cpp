#include "event_screens/event_list_model.h"

#include <QPointer>
#include <QScopeGuard>

namespace {

// In the order in which operators look for them.
constexpr EventStatus statuses[] = {EventStatus::Ongoing, EventStatus::Upcoming, EventStatus::Completed,
                                    EventStatus::Cancelled};

std::optional<EventStatus> statusOf(const QString &key) {
    for (EventStatus status : statuses)
        if (eventStatusKey(status) == key) return status;
    return {};
}

enum Role {
    EventId = Qt::UserRole,
    Name,
    Subtitle,
    Day,
    Location,
    Status,
    IsOpen,
    Folder,
    Shots,
    Prints,
    IsActive,
    IsBusy
};

} // namespace

EventListModel::EventListModel(EventService &events, EventFolders &folders, NoticeService &notices,
                               Navigator &navigator)
    : events_(events), folders_(folders), notices_(notices), navigator_(navigator) {
    connect(&events_, &EventService::changed, this, &EventListModel::update);
    connect(&events_, &EventService::countsChanged, this, &EventListModel::update);
    connect(&folders_, &EventFolders::problemChanged, this, &EventListModel::changed);
    update();
    async::detach(this, events_.load(), [this](const Problem &problem) { notices_.problem(problem.text()); });
}

int EventListModel::rowCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : int(rows_.size()); }

QHash<int, QByteArray> EventListModel::roleNames() const {
    return {{EventId, "eventId"}, {Name, "name"},     {Subtitle, "subtitle"}, {Day, "day"},
            {Location, "place"},  {Status, "status"}, {IsOpen, "isOpen"},     {Folder, "folder"},
            {Shots, "shots"},     {Prints, "prints"}, {IsActive, "isActive"}, {IsBusy, "isBusy"}};
}

QVariant EventListModel::data(const QModelIndex &index, int role) const {
    if (!index.isValid() || index.row() >= rows_.size()) return {};
    const Event &event = rows_[index.row()];
    switch (role) {
    case EventId:
        return event.id;
    case Name:
        return event.name;
    case Subtitle:
        return event.subtitle;
    case Day:
        return event.date.toString("yyyy.MM.dd");
    case Location:
        return event.location;
    case Status:
        return eventStatusKey(event.status);
    case IsOpen:
        return isOpen(event.status);
    case Folder:
        return event.negativeFolder;
    case Shots:
        return event.shotCount;
    case Prints:
        return event.printedCount;
    case IsActive:
        return events_.activeEvent() && events_.activeEvent()->id == event.id;
    case IsBusy:
        return busy_.contains(event.id);
    }
    return {};
}

// Cards keep their place while only their content changes.
void EventListModel::update() {
    QList<Event> rows;
    for (const Event &event : events_.events())
        if (passes(event)) rows << event;
    const bool areSame = std::equal(rows.begin(), rows.end(), rows_.begin(), rows_.end(),
                                    [](const Event &a, const Event &b) { return a.id == b.id; });
    if (areSame) {
        rows_ = rows;
        if (!rows_.isEmpty()) emit dataChanged(index(0), index(int(rows_.size()) - 1));
    } else {
        beginResetModel();
        rows_ = rows;
        endResetModel();
    }
    emit changed();
}

bool EventListModel::passes(const Event &event) const {
    if (filter_ && *filter_ != event.status) return false;
    const QString text =
        QStringList{event.name, event.subtitle, event.location, event.date.toString("yyyy-MM-dd")}.join(' ');
    return text.contains(query_.trimmed(), Qt::CaseInsensitive);
}

QList<EventFilter> EventListModel::filters() const {
    const QList<Event> &events = events_.events();
    QList<EventFilter> filters{{"all", int(events.size()), !filter_}};
    for (EventStatus status : statuses) {
        const auto count =
            std::count_if(events.begin(), events.end(), [&](const Event &e) { return e.status == status; });
        filters << EventFilter{eventStatusKey(status), int(count), filter_ == status};
    }
    return filters;
}

QStringList EventListModel::problems() const {
    QStringList problems = folders_.problems();
    if (!events_.problem().isEmpty()) problems << events_.problem();
    return problems;
}

void EventListModel::setFilter(const QString &statusKey) {
    filter_ = statusOf(statusKey);
    update();
}

void EventListModel::setQuery(const QString &query) {
    query_ = query;
    update();
}

void EventListModel::clearFilters() {
    filter_.reset();
    setQuery({});
}

void EventListModel::edit(const QString &eventId) {
    const Event *const event = events_.find(eventId);
    if (!event && !eventId.isEmpty()) return notices_.problem("活动不存在或已删除");
    editor_ = std::make_unique<EventEditorModel>(events_, notices_, event);
    connect(editor_.get(), &EventEditorModel::saved, this, &EventListModel::closeEditor);
    emit editorChanged();
}

void EventListModel::closeEditor() {
    if (!editor_) return;
    editor_.release()->deleteLater(); // it may be the one that asks
    emit editorChanged();
}

void EventListModel::start(const QString &eventId) {
    if (busy_.contains(eventId)) return;
    async::detach(this, startNow(eventId),
                  [this](const Problem &problem) { notices_.problem("活动启动失败：" + problem.text()); });
}

QCoro::Task<> EventListModel::startNow(QString eventId) {
    const QPointer<EventListModel> self = this;
    co_await events_.activate(eventId);
    if (self) navigator_.enterKioskHome();
}

bool EventListModel::isEnd(const QString &statusKey) {
    const auto status = statusOf(statusKey);
    return status && !isOpen(*status);
}

void EventListModel::setStatus(const QString &eventId, const QString &statusKey) {
    const Event *const event = events_.find(eventId);
    const auto status = statusOf(statusKey);
    if (!event || !status || event->status == *status || busy_.contains(eventId)) return;
    async::detach(this, setStatusNow(eventId, *status),
                  [this](const Problem &problem) { notices_.problem("活动状态修改失败：" + problem.text()); });
}

QCoro::Task<> EventListModel::setStatusNow(QString eventId, EventStatus status) {
    const QPointer<EventListModel> self = this;
    const QString name = events_.find(eventId)->name;
    busy_ << eventId;
    update();
    const auto free = qScopeGuard([self, eventId] {
        if (!self) return;
        self->busy_.remove(eventId);
        self->update();
    });
    co_await events_.setStatus(eventId, status);
    if (self) notices_.success("「" + name + "」已设为" + eventStatusLabel(status));
}
