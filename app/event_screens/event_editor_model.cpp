/*
 * Holds the draft behind the event editor and saves it. save() starts create() or update(); both
 * let prepare() do the disk work first, then hand the record to the event service and finish in
 * end(), which emits saved() or shows the problem. The editor may be destroyed while they wait, so
 * these coroutines work on copies and look at a QPointer before they touch the model again.
 */
#include "event_screens/event_editor_model.h"

#include "base/worker.h"
#include "events/event_paths.h"
#include "events/welcome_pictures.h"
#include "photographer/retouch_folders.h"
#include "ui/thumbnail_provider.h"

#include <QFileInfo>
#include <QPointer>

using namespace std::chrono_literals;

namespace {

QUrl page(const char *name) { return QUrl(QStringLiteral("qrc:/qt/qml/Kiosk/EventScreens/%1.qml").arg(name)); }

constexpr const char *badRetouchFolders = "bad_retouch_folders"; // what is wrong says all

QCoro::Task<> checkFolders(EventDraft draft, QString inbox) {
    // Holds copies, since the thread may still be busy with a slow disk after the wait for it was
    // given up.
    const auto check = [draft, inbox] {
        try {
            checkRetouchFolders(draft.toRetouchFolder, draft.retouchedFolder, inbox);
        } catch (const Problem &problem) {
            // The code lets save() show this text as it is, without a sentence around it.
            throw Problem(problem.text(), badRetouchFolders);
        }
    };
    auto checking = async::withTimeout(async::inOwnThread(check), 10s, "磁盘没有响应");
    co_await checking;
}

// Makes what the event needs on the disk. A folder or a picture that it had before is left alone: an event can be
// edited while its disk is away.
QCoro::Task<EventDraft> prepare(EventDraft draft, EventDraft opened, EventEditorModel::Services services) {
    // Comes first, so that bad folders stop the save before a folder is made or a picture is kept.
    // Unlike the two steps below, it runs at every save in this mode, changed or not.
    if (draft.retouchMode == "thirdParty") {
        auto checking = checkFolders(draft, services.photographer.watcher.inbox());
        co_await checking;
    }
    const QString folder = draft.folder.trimmed();
    if (!folder.isEmpty() && folder != opened.folder) {
        const auto make = [folder] { makeNegativeFolder(folder); };
        auto making = async::withTimeout(async::inOwnThread(make), 10s, "磁盘没有响应");
        co_await making;
    }
    if (!draft.picture.isEmpty() && draft.picture != opened.picture) {
        const auto keep = [picture = draft.picture, folder = services.dataFolder] {
            return keepWelcomeBackground(picture, folder);
        };
        auto keeping = async::inWorker(keep);
        // The record must hold what keepWelcomeBackground() returns, so callers go on with the
        // draft returned from here, not with their own.
        draft.picture = co_await keeping;
    }
    co_return draft;
}

// Where the next photos go.
QString told(const Event &created, const EventEditorModel::Services &services) {
    const Event *const current = services.today.event();
    // Without a current event the new one is only planned; if it is the current one itself, it is
    // reported as created; if another is current, it waits. create() asks this after today.take(),
    // which may change the answer.
    const char *const key = !current ? "event_planned" : current->id == created.id ? "event_created" : "event_waits";
    return services.locale.text(key, {{"name", created.name},
                                      {"day", scheduleTime(created).toString("M/d HH:mm")},
                                      {"current", current ? current->name : QString()}});
}

} // namespace

const QList<EditorTab> &EventEditorModel::tabs() {
    // canSave() asks isComplete of each tab, so a missing name or template on the first tab blocks
    // saving from the others too.
    static const QList<EditorTab> tabs{
        {"event_tab_facts", "information-outline", page("EventFactsTab"), &EventDraft::isComplete},
        {"event_tab_welcome", "television", page("AttractScreenTab")},
        {"event_tab_blessings", "filmstrip", page("BlessingVideoTab")},
        {"event_tab_photographer", "camera", page("PhotographerTab")},
    };
    return tabs;
}

EventEditorModel::EventEditorModel(const Services &services, const Event *event)
    : services_(services), templates_(services.templates), eventId_(event ? event->id : QString()),
      draft_(event ? EventDraft::of(*event) : EventDraft::newEvent(QDateTime::currentDateTime())), opened_(draft_),
      photographer_(services.photographer, eventId_, draft_) {
    connect(&templates_, &TemplateChoices::seriesChanged, this, &EventEditorModel::samplesChanged);
    // The codes belong to an event's id, which a new event does not have here; blessings_ then
    // stays null.
    if (event)
        blessings_ = std::make_unique<BlessingCodesModel>(
            BlessingCodesModel::Services{services.blessings, services.locale, services.notices},
            BlessingCodesModel::Subject{event->id, event->name, "祝福视频_总码_" + event->name});
}

void EventEditorModel::setDraft(const EventDraft &draft) {
    draft_ = draft;
    // Told before changed() goes out, so that whoever reads on that signal finds photographer_
    // with the same draft.
    photographer_.setDraft(draft_);
    emit changed();
}

EventDraft EventEditorModel::shown() const {
    // The way through a blank event gives the welcome texts back in a draft's shape: cleared ones
    // have their usual words, and fields outside the welcome part are those of a blank event.
    Event event;
    event.welcome = draft_.welcome();
    return EventDraft::of(event);
}

QUrl EventEditorModel::pictureUrl() const {
    const QFileInfo picture(draft_.picture);
    return picture.isFile() ? ThumbnailProvider::wholeUrlOf(draft_.picture, picture.lastModified().toMSecsSinceEpoch())
                            : QUrl();
}

// The event's own, or else the first ones of the booth.
QVariantList EventEditorModel::sampleTemplates() const {
    constexpr int most = 3;
    QVariantList samples;
    // Follows the booth's order, not the order of choosing. With five chosen, the first three of
    // them in the booth's list are shown; a chosen id that is not in that list is passed over.
    for (const Template &design : services_.templates.templates())
        if (samples.size() < most && (draft_.templateIds.isEmpty() || draft_.templateIds.contains(design.id)))
            samples << QVariant::fromValue(services_.templates.previewOf(design));
    return samples;
}

bool EventEditorModel::canSave() const {
    const auto isComplete = [this](const EditorTab &tab) { return tab.isComplete(draft_); };
    return !isSaving_ && !isReadingPicture_ && std::all_of(tabs().begin(), tabs().end(), isComplete);
}

void EventEditorModel::toggleTemplate(const QString &id) {
    draft_.toggleTemplate(id);
    emit changed();
    emit samplesChanged();
}

void EventEditorModel::togglePhotographerTemplate(const QString &id) {
    draft_.togglePhotographerTemplate(id);
    photographer_.setDraft(draft_);
    emit changed();
}

bool EventEditorModel::isAmount(const QString &text) {
    // Blank passes because it clears the amount on saving; other text that is no number would be
    // ignored there without a word.
    return text.trimmed().isEmpty() || amountFrom(text).has_value();
}

void EventEditorModel::choosePicture(const QString &path) {
    if (isReadingPicture_) return;
    pictureProblem_.clear();
    // Raised before the reading starts: it turns away a second choice and holds canSave() back
    // until the picture is in the draft or has failed.
    isReadingPicture_ = !path.isEmpty();
    if (path.isEmpty()) {
        pictureSize_ = {};
        draft_.picture.clear();
    } else {
        // draft_.picture keeps the old path until the new picture has been read, and so also when
        // reading fails.
        async::detach(this, readPicture(path), [this](const Problem &problem) {
            isReadingPicture_ = false;
            pictureProblem_ = problem.text();
            emit changed();
        });
    }
    emit changed();
}

QCoro::Task<> EventEditorModel::readPicture(QString path) {
    const QPointer self = this;
    auto reading = async::inWorker([path] { return readWelcomePicture(path).size; });
    const QSize size = co_await reading;
    if (!self) co_return;
    isReadingPicture_ = false;
    pictureSize_ = size;
    draft_.picture = path;
    emit changed();
}

void EventEditorModel::save() {
    if (!canSave()) return;
    // Set before the work starts, so that a second press finds canSave() false.
    isSaving_ = true;
    emit changed();
    async::detach(this, isNew() ? create() : update(), [this](const Problem &problem) {
        qWarning().noquote() << "[CreateEvent] 操作失败:" << problem.logged();
        const QString failure = isNew() ? "event_not_created" : "event_not_updated";
        end(problem.code() == badRetouchFolders ? problem.text()
                                                : services_.locale.text(failure, {{"reason", problem.text()}}));
    });
}

QCoro::Task<> EventEditorModel::create() {
    const QPointer self = this;
    const Services services = services_; // the page may close meanwhile
    // Worked out before the first co_await, while the model still exists: it tells whether the
    // operator changed the suggested start.
    const bool isDayGiven = draft_.start != opened_.start;
    // With a blank draft as the opened one, any folder or picture that is given counts as new.
    auto preparing = prepare(draft_, EventDraft(), services);
    const EventDraft draft = co_await preparing;
    auto creating = services.events.create(draft.newRecord());
    const Event event = co_await creating;
    QString problem;
    // The event exists by now. A failure here must not reach the handler in save(), which would
    // report that it was not created and leave the editor open, where another save would create it
    // a second time.
    try {
        auto taking = services.today.take(event.id, isDayGiven);
        co_await taking;
    } catch (const std::exception &error) { // it is in the list, from where it can be started
        problem = Problem::of(error).text();
    }
    // If the editor is gone, the event stays created, but no notice is shown.
    if (!self) co_return;
    if (problem.isEmpty())
        services.notices.show(told(event, services), NoticeService::Success, eventNoticeTime);
    else
        services.notices.show(services.locale.text("event_not_started", {{"reason", problem}}), NoticeService::Problem,
                              eventNoticeTime);
    end({});
}

QCoro::Task<> EventEditorModel::update() {
    const QPointer self = this;
    const Services services = services_; // the page may close meanwhile
    const QString eventId = eventId_;
    const EventDraft opened = opened_;
    auto preparing = prepare(draft_, opened, services);
    const EventDraft draft = co_await preparing;
    // Writes only the differences into the event that edit() hands over, so the editor needs no
    // copy of the whole record.
    const auto apply = [draft, opened](Event &event) { draft.applyTo(event, opened); };
    auto editing = services.events.edit(eventId, apply);
    co_await editing;
    if (!self) co_return;
    services.notices.show(services.locale.text("event_updated", {{"name", draft.name.trimmed()}}),
                          NoticeService::Success, eventNoticeTime);
    end({});
}

void EventEditorModel::end(const QString &problem) {
    // Lowered in both cases: after a problem the editor stays open with its draft and can save
    // again.
    isSaving_ = false;
    emit changed();
    // EventEditing closes the editor on saved(), so this comes last, after changed().
    if (problem.isEmpty()) return emit saved();
    services_.notices.show(problem, NoticeService::Problem, eventNoticeTime);
}
