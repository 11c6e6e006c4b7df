/*
 * Connects the gallery's pages with the list, the viewer, the import, reprinting and the editors.
 * Calls from a page come with a row number or a path; rows are checked against the list before
 * they are used. Slow work runs as coroutines through work(), which logs a failure and shows it as
 * a notice. Those coroutines may outlast the page, so they take what they need before they wait or
 * check that the model still exists.
 */
#include "gallery/gallery_page_model.h"

using namespace std::chrono_literals;

// list_ is declared before import_ and so exists when the latter gets its callback, which asks for
// the chosen event at the time of use. The callback of reprint_ captures the event service itself
// and not the passed struct, which need not live on.
GalleryPageModel::GalleryPageModel(const Services &services)
    : services_(services), list_(services.gallery, services.events, services.import.templates),
      reprint_(services.printing.desk(),
               [&events = services.events](const QString &eventId) { return events.isDeleted(eventId); }),
      import_(services.import, [this] { return list_.event(); }), edit_(services.edit), styles_(services.styles) {
    connect(&services_.events, &EventService::changed, this, &GalleryPageModel::eventsChanged);
    // The entries of events() carry an active mark, so they change with the active event too.
    connect(&services_.events, &EventService::activeEventChanged, this, &GalleryPageModel::eventsChanged);
    connect(&list_, &GalleryList::filterChanged, this, [this] {
        reprint_.setEvent(list_.event());
        emit eventChosen();
    });
    // The first reading is a quiet one: with false, isRefreshing_ stays off.
    work(refreshNow(false));
}

void GalleryPageModel::work(QCoro::Task<> task) {
    // The answer is taken when the work begins, not when it fails.
    async::detach(this, std::move(task), [answer = services_.notices.answer()](const Problem &problem) {
        qWarning().noquote() << "[Gallery]" << problem.logged();
        answer.problem(problem.text());
    });
}

QList<GalleryEvent> GalleryPageModel::events() const {
    const Event *const active = services_.events.activeEvent();
    // The entry without an id stands first and means no filter.
    QList<GalleryEvent> events{GalleryEvent()}; // all of them
    for (const Event &event : services_.events.events()) {
        GalleryEvent shown;
        shown.id = event.id;
        shown.name = event.name;
        shown.isActive = active && active->id == event.id;
        events << shown;
    }
    return events;
}

QString GalleryPageModel::eventName() const {
    const Event *const event = services_.events.find(list_.event());
    return event ? event->name : QString();
}

void GalleryPageModel::refresh() {
    // Holds back a second full reading while one runs; the quiet first one doesn't set the flag
    // and so doesn't block it.
    if (!isRefreshing_) work(refreshNow(true));
}

QCoro::Task<> GalleryPageModel::refreshNow(bool everything) {
    // The model may be destroyed while the gallery reads. The guard runs at the end in any case,
    // also after an exception, and must not touch a model that is gone.
    const QPointer self = this;
    isRefreshing_ = everything;
    emit refreshingChanged();
    const auto end = qScopeGuard([self] {
        if (!self) return;
        self->isRefreshing_ = false;
        emit self->refreshingChanged();
    });
    if (everything)
        co_await services_.gallery.readAnew();
    else
        co_await services_.gallery.refresh();
}

void GalleryPageModel::open(int row) {
    if (row < 0 || row >= list_.count()) return;
    if (list_.rows()[size_t(row)]->isImported)
        openGroup(row);
    else
        view(row);
}

void GalleryPageModel::openGroup(int row) {
    if (row < 0 || row >= list_.count()) return;
    services_.navigator.openRoute("/photo-group", {{"print", list_.rows()[size_t(row)]->path()}});
}

void GalleryPageModel::view(int row) {
    if (viewer_ || row < 0 || row >= list_.count()) return; // a second finger, while the first one's photo opens
    const auto isStyleable = [this](const GalleryItem &print) { return styles_.canEdit(print); };
    viewer_ = std::make_unique<PhotoViewerModel>(list_.rows(), PhotoViewerModel::Prints, row, services_.printing,
                                                 isStyleable);
    connect(viewer_.get(), &PhotoViewerModel::styleAsked, this,
            [this](const GalleryItem &print) { styles_.start(print, print.path()); });
    // The result of a style edit joins the open viewer; the connection ends with the viewer.
    connect(&styles_, &StyleEditModel::kept, viewer_.get(), &PhotoViewerModel::add);
    connect(viewer_.get(), &PhotoViewerModel::codeAsked, &services_.gallery, &GalleryService::codeAsked);
    emit viewerChanged();
}

void GalleryPageModel::editAgain(int row) {
    if (row >= 0 && row < list_.count()) edit_.start(list_.rows()[size_t(row)]);
}

void GalleryPageModel::closeViewer() {
    if (!viewer_) return;
    // release() empties viewer_ at once, so pages that hear viewerChanged already read null, while
    // the object itself lives until the event loop deletes it.
    viewer_.release()->deleteLater(); // it may be the one that asks
    emit viewerChanged();
}

void GalleryPageModel::setPrintCount(const QString &path, const QString &typed) {
    // A text that is no number counts as 0: " 12 " gives 12, "abc" gives 0 and "-3" is raised to
    // 0.
    work(setPrintCountNow(path, std::max(0, typed.trimmed().toInt())));
}

QCoro::Task<> GalleryPageModel::setPrintCountNow(QString path, int count) {
    // Desk and answer are taken before the wait, so nothing after it reaches into this model.
    const PrintDesk desk = services_.printing.desk();
    const NoticeService::Answer answer = desk.notices.answer();
    auto setting = services_.gallery.setPrintCount(path, count);
    const bool isSet = co_await setting;
    if (!isSet) answer.show(desk.text("gallery_count_refused"), NoticeService::Problem, 10s);
}

void GalleryPageModel::backfill() {
    if (!list_.event().isEmpty()) work(backfillNow(list_.event()));
}

QCoro::Task<> GalleryPageModel::backfillNow(QString eventId) {
    const PrintDesk desk = services_.printing.desk();
    const NoticeService::Answer answer = desk.notices.answer();
    const Event *const event = services_.events.find(eventId);
    if (!event) co_return;
    if (event->printedCount <= 0) {
        answer.info(desk.text("gallery_no_print_records"));
        co_return;
    }
    // The event pointer is not used after this call, as the events may change during the wait.
    auto marking = services_.gallery.markPrinted(eventId, event->printedCount);
    const GalleryService::Marked marked = co_await marking;
    const QVariantMap counts{{"count", marked.written}, {"total", marked.wanted}};
    // With 12 wanted and 9 written the refusal is shown with both numbers, with 12 of 12 the
    // success; 0 wanted means that there was nothing left to mark.
    if (marked.wanted == 0)
        answer.info(desk.text("gallery_all_marked"));
    else if (marked.written < marked.wanted)
        answer.show(desk.text("gallery_backfill_refused", counts), NoticeService::Problem, 10s);
    else
        answer.success(desk.text("gallery_backfill_success", counts));
}

void GalleryPageModel::share(int row) {
    if (row < 0 || row >= list_.count()) return;
    const GalleryItem &print = *list_.rows()[size_t(row)];
    // The same signal that the viewer passes on, so both ways of asking for a code end in one
    // place.
    emit services_.gallery.codeAsked(print.eventId, print.batch);
}

void GalleryPageModel::leave() { services_.navigator.replaceRoute(Navigator::startPage); }
