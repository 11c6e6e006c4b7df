/*
 * Builds the rows of the event list and carries out what an operator does with an event there.
 * Changes of the filter, the search, the busy ids or the events lead to update(), which makes the
 * rows anew and hands them to change(). Templates and printers aren't part of a row: data() looks
 * them up when asked, and redraw() tells the views to ask again. Deleting, starting and setting a
 * status run as detached coroutines, which may outlive the model, so they check a QPointer after
 * waiting, and their failures end as notices.
 */
#include "event_screens/event_list_model.h"

#include "core/still_here.h"

#include <QPointer>
#include <QScopeGuard>

namespace {

// In the order in which operators look for them.
constexpr EventStatus statuses[] = {EventStatus::Ongoing, EventStatus::Upcoming, EventStatus::Completed,
                                    EventStatus::Cancelled};

// Gives nothing for a key that belongs to none of the four statuses. setFilter() relies on this:
// "all" leaves the filter empty.
std::optional<EventStatus> statusOf(const QString &key) {
    for (EventStatus status : statuses)
        if (eventStatusKey(status) == key) return status;
    return {};
}

// Starts at Qt::UserRole, below which Qt keeps its own roles. A new role also needs a name in
// roleNames() and a case in data().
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
    IsBusy,
    Picture,
    Design,
    TemplateCount,
    TemplateTags,
    PrinterTags
};

} // namespace

// Members are initialized in the order of the class, not of this list, and bin_ is built with
// notices_, so notices_ must stay declared before it.
EventListModel::EventListModel(const Services &services)
    : services_(services), events_(services.editor.events), notices_(services.editor.notices),
      editing_(services.editor), bin_(services.bin, notices_, services.editor.locale) {
    connect(&events_, &EventService::changed, this, &EventListModel::update);
    connect(&events_, &EventService::countsChanged, this, &EventListModel::update);
    connect(&services_.folders, &EventFolders::problemChanged, this, &EventListModel::changed);
    // A change of a template or printer leaves the rows equal, so update() would find nothing to
    // announce. The cards have to be redrawn instead.
    connect(&services_.editor.templates, &TemplateService::changed, this, &EventListModel::redraw);
    connect(&services_.printers, &PrinterProfileService::changed, this, &EventListModel::redraw);
    // Shows the events that the service already holds, without waiting for the load below.
    update();
    async::detach(this, events_.load(), [this](const Problem &problem) { notices_.problem(problem.text()); });
    // Failures of these two loads stay silent: the cards then merely lack designs and tags, while
    // a failed load of the events is told.
    async::detach(this, services_.editor.templates.ensureLoaded(), [](const Problem &) {});
    async::detach(this, services_.printers.load(), [](const Problem &) {});
}

// The list is flat, so a valid parent, which would be one of its rows, has no children.
int EventListModel::rowCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : int(rows_.size()); }

// The names by which QML delegates read the roles. Some differ from the enum: Location is "place",
// TemplateTags is "templates".
QHash<int, QByteArray> EventListModel::roleNames() const {
    return {{EventId, "eventId"},
            {Name, "name"},
            {Subtitle, "subtitle"},
            {Day, "day"},
            {Location, "place"},
            {Status, "status"},
            {IsOpen, "isOpen"},
            {Folder, "folder"},
            {Shots, "shots"},
            {Prints, "prints"},
            {IsActive, "isActive"},
            {IsBusy, "isBusy"},
            {Picture, "picture"},
            {Design, "design"},
            {TemplateCount, "templateCount"},
            {TemplateTags, "templates"},
            {PrinterTags, "printers"}};
}

// An index out of range or an unknown role gives an invalid QVariant. Values from the event come
// from the row's own copy, those about templates and printers from the services at the time of the
// call.
QVariant EventListModel::data(const QModelIndex &index, int role) const {
    if (!index.isValid() || index.row() >= rows_.size()) return {};
    const Row &row = rows_[index.row()];
    const Event &event = row.event;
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
        return row.isActive;
    case IsBusy:
        return row.isBusy;
    case Picture:
        return event.welcome.backgroundImagePath.isEmpty() ? QUrl()
                                                           : QUrl::fromLocalFile(event.welcome.backgroundImagePath);
    case Design:
        return designOf(event);
    // Counts the templates that were found, not the event's ids: with three ids, one of which the
    // service doesn't list, it is 2.
    case TemplateCount:
        return templatesOf(event).size();
    case TemplateTags:
        return QVariant::fromValue(templateTags(event));
    case PrinterTags:
        return QVariant::fromValue(printerTags(event));
    }
    return {};
}

// Walks the service's templates rather than the event's ids, so the result has the service's
// order, and ids without a template drop out. The pointers own nothing: the callers use them at
// once and store none.
QList<const Template *> EventListModel::templatesOf(const Event &event) const {
    QList<const Template *> templates;
    for (const Template &design : services_.editor.templates.templates())
        if (event.templateIds.contains(design.id)) templates << &design;
    return templates;
}

// Prefers the event's active template and falls back to the first one found. With t1 and t2 found,
// an active t2 shows t2, while an active t9 shows t1. Without templates the result is an invalid
// QVariant.
QVariant EventListModel::designOf(const Event &event) const {
    const QList<const Template *> templates = templatesOf(event);
    if (templates.isEmpty()) return {};
    const auto usual = std::find_if(templates.begin(), templates.end(),
                                    [&](const Template *design) { return design->id == event.activeTemplateId; });
    const Template *const shown = usual == templates.end() ? templates.first() : *usual;
    return QVariant::fromValue(services_.editor.templates.previewOf(*shown));
}

// If the active template isn't among those found, no tag is marked, although designOf() still
// shows the first.
QList<EventTag> EventListModel::templateTags(const Event &event) const {
    QList<EventTag> tags;
    for (const Template *design : templatesOf(event))
        tags << EventTag{design->name, design->id == event.activeTemplateId};
    return tags;
}

// Each once, in the order of the templates that are bound to them. The usual template's are marked.
QList<EventTag> EventListModel::printerTags(const Event &event) const {
    // If the first template is bound to p1 and p2, and the usual one to p2 and p3, then ids
    // becomes p1, p2, p3, and usual marks p2 and p3.
    QStringList ids, usual;
    for (const Template *design : templatesOf(event)) {
        const QStringList bound = services_.printers.boundIds(*design);
        if (design->id == event.activeTemplateId) usual = bound;
        for (const QString &id : bound)
            if (!ids.contains(id)) ids << id;
    }
    QList<EventTag> tags;
    // An id whose profile isn't found gets no tag.
    for (const QString &id : ids)
        if (const auto profile = services_.printers.byId(id)) {
            const QString printer = profile->printerName.isEmpty() ? profile->printerId : profile->printerName;
            tags << EventTag{profile->displayName + " · " + printer, usual.contains(id)};
        }
    return tags;
}

// Cards keep their place, and those that differ get their new content: a key typed into the search makes none anew.
void EventListModel::update() {
    // Null if there is no event of today, and then no row is active.
    const Event *const active = services_.editor.today.event();
    QList<Row> rows;
    for (const Event &event : events_.events())
        if (passes(event)) rows << Row{event, active && active->id == event.id, busy_.contains(event.id)};
    change(rows_, rows);
    // Sent even if the rows stayed the same, because the counts, the query and the chosen filter
    // hang on this signal too.
    emit changed();
}

// Without rows the last index would be -1, so nothing is sent. Naming no roles in dataChanged
// means that all may have changed.
void EventListModel::redraw() {
    if (!rows_.isEmpty()) emit dataChanged(index(0), index(int(rows_.size()) - 1));
}

// The filter and the search must both let the event through; a blank search lets all through. The
// fields are joined by spaces and searched as one text, so with the subtitle "Ball" and the
// location "Hall", "ball hall" matches but "hall ball" doesn't.
bool EventListModel::passes(const Event &event) const {
    if (filter_ && *filter_ != event.status) return false;
    const QString needle = query_.trimmed();
    if (needle.isEmpty()) return true;
    const QString text =
        QStringList{event.name, event.subtitle, event.location, event.date.toString("yyyy-MM-dd")}.join(' ');
    return text.contains(needle, Qt::CaseInsensitive);
}

// Counts all events, whatever the filter and the search hide, so the numbers stay put while the
// list is narrowed. With three upcoming and two completed events it gives all 5, ongoing 0,
// upcoming 3, completed 2, cancelled 0. An empty filter_ equals no status, so just "all" is
// selected then.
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
    QStringList problems = services_.folders.problems();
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

// Resets the filter without an update of its own, since setQuery() runs one for both.
void EventListModel::clearFilters() {
    filter_.reset();
    setQuery({});
}

// A null event opens the editor for a new one. An id that isn't found must therefore be told apart
// from an empty one first, or a deleted event would open as a blank one.
void EventListModel::edit(const QString &eventId) {
    const Event *const event = events_.find(eventId);
    if (!event && !eventId.isEmpty()) return tell("event_gone", NoticeService::Problem);
    editing_.open(event);
}

void EventListModel::remove(const QString &eventId, bool movesFiles) {
    if (!events_.find(eventId)) return tell("event_gone", NoticeService::Problem); // another booth was faster
    async::detach(this, removeNow(eventId, movesFiles), [this](const Problem &problem) {
        tell("event_not_deleted", NoticeService::Problem, {{"reason", problem.text()}});
    });
}

// Takes the id by value, because a reference could dangle once the coroutine has been suspended.
QCoro::Task<> EventListModel::removeNow(QString eventId, bool movesFiles) {
    const QPointer<EventListModel> self = this;
    auto removing = services_.bin.remove(eventId, movesFiles);
    const RecycleBin::Deletion deletion = co_await removing;
    if (!self || deletion.isStranded) co_return;
    // The first case that holds picks the one notice: an event that came back outranks files that
    // were kept, and these outrank a disk that is away. A stranded deletion has already left
    // without any.
    if (deletion.hasReturned)
        tell("event_came_back", NoticeService::Info);
    else if (!deletion.kept.isEmpty())
        tell("event_hidden_files_stay", NoticeService::Info, {{"count", deletion.kept.size()}});
    else if (deletion.isDiskAway)
        tell("event_hidden_disk_away", NoticeService::Info);
    else
        tell(movesFiles ? "event_deleted_moved" : "event_deleted_kept", NoticeService::Success);
}

// Does nothing while a status change of the same event runs; setStatusNow() fills busy_.
void EventListModel::start(const QString &eventId) {
    if (busy_.contains(eventId)) return;
    async::detach(this, startNow(eventId), [this](const Problem &problem) {
        tell("event_not_started", NoticeService::Problem, {{"reason", problem.text()}});
    });
}

QCoro::Task<> EventListModel::startNow(QString eventId) {
    const QPointer<EventListModel> self = this;
    // Made before the wait and asked after it, so a slow activation doesn't open the kiosk home
    // for someone who has moved on.
    const auto isHere = stillHere(services_.navigator);
    co_await events_.activate(eventId);
    if (self && isHere()) services_.navigator.enterKioskHome();
}

// An unknown key ends nothing. The rule is the same isOpen() that the cards use.
bool EventListModel::isEnd(const QString &statusKey) {
    const auto status = statusOf(statusKey);
    return status && !isOpen(*status);
}

// An event that is gone, an unknown key, the present status or a change still running make this a
// silent no-op. A second request is dropped, not queued.
void EventListModel::setStatus(const QString &eventId, const QString &statusKey) {
    const Event *const event = events_.find(eventId);
    const auto status = statusOf(statusKey);
    if (!event || !status || event->status == *status || busy_.contains(eventId)) return;
    async::detach(this, setStatusNow(eventId, *status), [this](const Problem &problem) {
        tell("event_status_kept", NoticeService::Problem, {{"reason", problem.text()}});
    });
}

// Needs an event that exists, which setStatus() has just checked. A QCoro task runs at once up to
// its first wait, so nothing comes between that check and the lookup here.
QCoro::Task<> EventListModel::setStatusNow(QString eventId, EventStatus status) {
    const QPointer<EventListModel> self = this;
    // Copied now, because the event may have been replaced or removed by the time the notice names
    // it.
    const QString name = events_.find(eventId)->name;
    busy_ << eventId;
    update();
    // Runs on success and when setStatus() throws. Otherwise the id would stay in busy_ and block
    // later changes and starts of this event.
    const auto free = qScopeGuard([self, eventId] {
        if (!self) return;
        self->busy_.remove(eventId);
        self->update();
    });
    co_await events_.setStatus(eventId, status);
    if (!self) co_return;
    const QString label = services_.editor.locale.text("event_status_" + eventStatusKey(status));
    tell("event_status_set", NoticeService::Success, {{"name", name}, {"status", label}});
}

void EventListModel::tell(const QString &key, NoticeService::Tone tone, const QVariantMap &values) {
    notices_.show(services_.editor.locale.text(key, values), tone, eventNoticeTime);
}
