#include "event_screens/event_editor_model.h"

#include "base/worker.h"
#include "events/event_paths.h"

#include <QPointer>

using namespace std::chrono_literals;

EventEditorModel::EventEditorModel(EventService &events, NoticeService &notices, const Event *event)
    : events_(events), notices_(notices) {
    if (!event) {
        start_ = QDateTime::currentDateTime().addDays(1);
        return;
    }
    eventId_ = event->id;
    name_ = event->name;
    location_ = event->location;
    folder_ = folderBefore_ = event->negativeFolder;
    start_ = event->start.value_or(event->date);
    end_ = event->end.value_or(QDateTime());
}

void EventEditorModel::save() {
    if (!canSave()) return;
    isSaving_ = true;
    emit changed();
    async::detach(this, isNew() ? create() : update(), [this](const Problem &problem) { end(problem.text()); });
}

QCoro::Task<> EventEditorModel::create() {
    const QPointer<EventEditorModel> self = this;
    EventService &events = events_; // the page may close meanwhile
    Event wish;
    applyTo(wish);
    auto preparing = makeFolder();
    co_await preparing;
    auto creating = events.create(wish);
    const Event event = co_await creating;
    QString problem;
    try {
        co_await events.activate(event.id);
    } catch (const std::exception &error) { // it is in the list, from where it can be started
        problem = Problem::of(error).text();
    }
    if (!self) co_return;
    if (problem.isEmpty())
        notices_.success("事件「" + event.name + "」已创建并激活 📸");
    else
        notices_.problem("活动启动失败：" + problem);
    end({});
}

QCoro::Task<> EventEditorModel::update() {
    const QPointer<EventEditorModel> self = this;
    Event wish;
    applyTo(wish);
    EventService &events = events_; // the page may close meanwhile
    const QString eventId = eventId_;
    auto preparing = makeFolder();
    co_await preparing;
    const auto apply = [wish](Event &event) {
        event.name = wish.name;
        event.location = wish.location;
        event.date = wish.date;
        event.start = wish.start;
        event.end = wish.end;
        if (!wish.negativeFolder.isEmpty()) event.negativeFolder = wish.negativeFolder;
    };
    auto editing = events.edit(eventId, apply);
    co_await editing;
    if (!self) co_return;
    notices_.success("事件「" + wish.name + "」已更新");
    end({});
}

// Only a new one: an event can be edited while its disk is away.
QCoro::Task<> EventEditorModel::makeFolder() {
    const QString folder = folder_.trimmed();
    if (folder.isEmpty() || folder == folderBefore_) co_return;
    const auto make = [folder] { makeNegativeFolder(folder); };
    auto making = async::withTimeout(async::inOwnThread(make), 10s, "磁盘没有响应");
    co_await making;
}

void EventEditorModel::applyTo(Event &event) const {
    event.name = name_.trimmed();
    event.location = location_.trimmed();
    event.negativeFolder = folder_.trimmed();
    event.date = start_;
    event.start = start_;
    if (end_.isValid()) event.end = end_;
}

void EventEditorModel::end(const QString &problem) {
    isSaving_ = false;
    emit changed();
    if (problem.isEmpty())
        emit saved();
    else
        notices_.problem((isNew() ? QStringLiteral("创建失败: ") : QStringLiteral("更新失败: ")) + problem);
}
