/*
 * Answers the HTTP requests with which phones and camera programs fetch the configuration, reserve
 * photo numbers and deliver photos. A request with a photo is first offered to receive(), whose
 * Upload writes the body to the incoming folder piece by piece; answer() handles the rest. Both
 * run on the request's thread and hand work on events, templates and jobs to this object's thread
 * through inBooth(), then wait for its result. The token and the inbox path are read on both sides
 * and so are kept under a mutex. Nobody gets in before token() has been awaited, as an empty token
 * matches nothing.
 */
#include "photographer/upload_api.h"

#include "base/files.h"
#include "base/json.h"

#include <QDir>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <future>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// 20 × 1024 × 1024. A photo of exactly this size is still taken, as the checks ask for more than
// it.
constexpr qint64 mostBytes = 20'971'520;
const QString tokenKey = "cfg.photographerToken";

WebAnswer reply(const QJsonObject &object, int status = 200) {
    return {.status = status,
            .headers = {{"Content-Type", "application/json; charset=utf-8"}, {"Access-Control-Allow-Origin", "*"}},
            .body = json::compact(object)};
}

WebAnswer refuse(int status, const QString &reason) { return reply({{"ok", false}, {"error", reason}}, status); }

WebAnswer tooLarge() { return refuse(413, "photo too large (max 20MB)"); }

QString value(const WebRequest &request, const char *name) { return QString::fromUtf8(request.query.value(name)); }

QByteArray givenToken(const WebRequest &request) {
    return request.token.isEmpty() ? request.query.value("token") : request.token;
}

bool isTaskId(const QString &text) {
    static const QRegularExpression form("\\A[A-Za-z0-9_-]{6,64}\\z");
    return form.match(text).hasMatch();
}

// Makes an id from whatever the sender gave, without refusing: odd characters go, and what is
// longer than 64 is cut. With fewer than 6 left the time stands in, so "a/b" becomes "ab" and then
// "lan_" with milliseconds. Such a delivery can't be recognised when it is sent again.
QString deliveryId(QString text) {
    static const QRegularExpression odd("[^A-Za-z0-9_-]");
    text = text.remove(odd).first(std::min<qsizetype>(64, text.size()));
    return text.size() < 6 ? "lan_" + QString::number(QDateTime::currentMSecsSinceEpoch()) : text;
}

QJsonObject summaryOf(const Event &event) {
    return {{"id", event.id},
            {"name", event.name},
            {"subtitle", event.subtitle},
            {"status", eventStatusKey(event.status)},
            {"templateIds", QJsonArray::fromStringList(event.templateIds)},
            {"photographerTemplateIds", QJsonArray::fromStringList(event.photographerTemplateIds)}};
}

QJsonObject numbersOf(const JobDocument &job) {
    QJsonObject numbers{{"photoId", job.photoId},
                        {"photoNumber", job.photoNumber},
                        {"sourceNumber", job.sourceNumber},
                        {"compositeNumber", job.compositeNumber},
                        {"processingState", jobPhaseKey(job.phase)}};
    if (!job.error.isEmpty()) numbers["processingError"] = job.error;
    return numbers;
}

// Only reads the request and judges nothing; accept() does that with the finished job.
PhotographerJob jobOf(const WebRequest &request, const QString &photo) {
    const QByteArray copies = request.query.value("printCount", "1");
    bool isNumber = false;
    PhotographerJob job;
    job.id = deliveryId(value(request, "id"));
    job.eventId = value(request, "eventId");
    job.source = PhotographerSource::Lan;
    job.photos = {photo};
    job.printCount = copies.toInt(&isNumber);
    // Text such as "abc" must not pass as 0, which is a valid count. With -1 it fails the range
    // check in accept(). A request that doesn't name the count gets 1.
    if (!isNumber) job.printCount = -1;
    job.templateId = value(request, "templateId");
    job.orientation = value(request, "orientation");
    job.reprintOf = value(request, "reprintOf");
    job.originalName = value(request, request.query.contains("originalName") ? "originalName" : "filename");
    job.photoId = value(request, "photoId");
    job.photoNumber = value(request, "photoNumber");
    job.sourceNumber = value(request, "sourceNumber");
    // Also serves as a mark: accept() tells a new job from a known one by this time.
    job.receivedAt = QDateTime::currentDateTime();
    return job;
}

// Whether a job that is known was sent with these wishes.
bool hasSameWishes(PhotographerJob known, const PhotographerJob &job) {
    known.receivedAt = job.receivedAt;
    known.photos = job.photos;
    known.settings = job.settings;
    known.originalName = job.originalName;
    return known == job;
}

} // namespace

// A photo on its way from the line to the disk. What breaks off leaves nothing.
class PhotographerUploadApi::Upload : public WebUpload {
public:
    Upload(PhotographerUploadApi &api, const WebRequest &request, const QString &path)
        : api_(api), request_(request), file_(path) {
        QDir().mkpath(QFileInfo(path).path());
        // Unbuffered, so a write that fails for want of room is noticed in the piece that fails,
        // and Qt holds nothing back when answer() calls fsync.
        isWritten_ = file_.open(QFile::WriteOnly | QFile::Unbuffered);
        if (!isWritten_) reason_ = fileProblem(errno);
    }
    // Runs after a success, too, so the path that was put into the job is good only until the
    // answer has been given.
    ~Upload() override { file_.remove(); }

    // The rest of a photo that the disk doesn't take is read, too: only then the phone hears why. One that is too large
    // may have no end.
    void take(const char *bytes, qint64 size) override {
        // Counts on after a failed write, so a photo that is also too large is still noticed as
        // such.
        size_ += size;
        if (!isWritten_ || (size_ <= mostBytes && file_.write(bytes, size) == size)) return;
        isWritten_ = false;
        reason_ = fileProblem(errno);
        file_.resize(0); // others need the room
    }
    bool isRefused() const override { return size_ > mostBytes; }
    WebAnswer answer() override {
        // The order decides which reason the phone reads. A photo over the limit has isWritten_
        // false as well, but must hear 413 and not a problem of the disk.
        if (size_ == 0) return refuse(400, "empty body");
        if (size_ > mostBytes) return tooLarge();
        // Success must not be reported for bytes that only the system's cache holds. It needs the
        // open handle and so comes before close().
        if (isWritten_ && ::fsync(file_.handle()) != 0) {
            isWritten_ = false;
            reason_ = fileProblem(errno);
        }
        file_.close();
        if (!isWritten_) return refuse(500, reason_);
        // A chunked request doesn't state its length, so the counted one takes its place and is
        // what accept() reports as the size.
        request_.bodySize = size_;
        return api_.inBooth(
            [&api = api_, request = request_, photo = file_.fileName()] { return api.accept(request, photo); });
    }

private:
    PhotographerUploadApi &api_;
    WebRequest request_;
    QFile file_;
    qint64 size_ = 0;
    bool isWritten_ = false;
    QString reason_;
};

PhotographerUploadApi::PhotographerUploadApi(const Services &services) : services_(services) {
    // Keeps a copy of the path, so that a ping can read it on its own thread without touching the
    // watcher.
    connect(&services_.watcher, &PhotographerWatcher::inboxChanged, this, [this] {
        const std::scoped_lock lock(mutex_);
        inbox_ = services_.watcher.inbox();
    });
}

QCoro::Task<QString> PhotographerUploadApi::token() {
    auto making = making_.run([this] { return readToken(); });
    co_await making;
    const std::scoped_lock lock(mutex_);
    co_return QString::fromUtf8(token_);
}

// Takes the stored token or makes one of six signs out of 32. A new one is saved before it becomes
// valid: if saving fails, token_ stays as it was, and no phone is given a token that the next
// start wouldn't know.
QCoro::Task<> PhotographerUploadApi::readToken() {
    co_await services_.preferences.load();
    QString token = services_.preferences.readText(tokenKey).value_or(QString());
    if (token.isEmpty()) {
        constexpr std::string_view signs = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789"; // none looks like another
        for (int i = 0; i < 6; ++i)
            token += QLatin1Char(signs[QRandomGenerator::system()->bounded(quint32(signs.size()))]);
        auto saving = services_.preferences.writeText(tokenKey, token);
        co_await saving;
    }
    // Locked only after the last co_await. A lock held while the coroutine is suspended would
    // block the threads that check tokens.
    const std::scoped_lock lock(mutex_);
    token_ = token.toUtf8();
}

bool PhotographerUploadApi::hasToken(const WebRequest &request) {
    const std::scoped_lock lock(mutex_);
    return !token_.isEmpty() && givenToken(request) == token_;
}

// Whoever guesses waits a moment after each try. Nobody is locked out: one router may stand for all phones.
bool PhotographerUploadApi::isAllowed(const WebRequest &request) {
    if (hasToken(request)) return true;
    if (!givenToken(request).isEmpty()) std::this_thread::sleep_for(1s);
    return false;
}

WebAnswer PhotographerUploadApi::answer(const WebRequest &request) {
    const QByteArray route = request.path.mid(qstrlen(path));
    if (route == "ping") {
        QJsonObject greeting{{"ok", true}, {"app", "qinglan-snapkiosk"}, {"tokenRequired", true}};
        // A ping is answered to anyone, so a phone can find the booth before it has the token.
        // Just the inbox path is kept for those who have it.
        if (isAllowed(request)) {
            const std::scoped_lock lock(mutex_);
            greeting["inboxPath"] = inbox_;
        }
        return reply(greeting);
    }
    // Unknown routes and wrong methods are settled before the token is looked at, so they cost no
    // waiting time.
    if (route != "config" && route != "number" && route != "upload") return refuse(404, "not found");
    if ((route == "number" && request.method != "GET") || (route == "upload" && request.method != "POST"))
        return refuse(405, "method not allowed");
    if (!isAllowed(request)) return refuse(401, "unauthorized");
    if (route == "config") return inBooth([this, request] { return configuration(value(request, "eventId")); });
    if (route == "number") return inBooth([this, request] { return reserveNumber(request); });
    // An upload with the right token gets here only if receive() didn't want it, which leaves two
    // reasons: the stated size is too large or it is zero.
    return request.bodySize > mostBytes ? tooLarge() : refuse(400, "empty body");
}

// Gives nothing for a request that answer() shall refuse, before any of its body reaches the disk.
// It asks hasToken() and not isAllowed(), so a wrong token costs its second once, in answer(). A
// body of unknown length passes here and is measured by Upload while it arrives.
std::unique_ptr<WebUpload> PhotographerUploadApi::receive(const WebRequest &request) {
    const bool isPhoto = request.path == QByteArray(path) + "upload" && request.method == "POST";
    if (!isPhoto || request.bodySize == 0 || request.bodySize > mostBytes || !hasToken(request)) return {};
    // The counter keeps two uploads apart that arrive together under the same filename.
    const QString name = QStringLiteral("upload-%1%2").arg(++uploads_).arg(copyExtension(value(request, "filename")));
    return std::make_unique<Upload>(*this, request, services_.jobs.incomingFolder() + "/" + name);
}

// The request's thread waits for what the booth's own one says. At the program's end it leaves, and the work may still
// begin: it must own what it needs.
WebAnswer PhotographerUploadApi::inBooth(const Work &work) {
    // Shared between the waiting thread and the queued work, as either may be the last to need it:
    // after a 503 the work can still set an answer that nobody reads.
    const auto promise = std::make_shared<std::promise<WebAnswer>>();
    std::future<WebAnswer> answer = promise->get_future();
    // Queued to this object's thread. A call from that same thread would wait for work that can't
    // start until the wait is over. The handler for problems is empty because run() turns them
    // into answers itself.
    QMetaObject::invokeMethod(
        this, [this, work, promise] { async::detach(this, run(work, promise), [](const Problem &) {}); },
        Qt::QueuedConnection);
    // Wakes every 100 ms to look at isStopped_, so a closing booth keeps a request only about that
    // long.
    while (answer.wait_for(100ms) != std::future_status::ready)
        if (isStopped_) return refuse(503, "booth is closing");
    return answer.get();
}

// Takes both arguments by value, so they live in the coroutine for as long as it is suspended.
// Every std::exception ends as a 500, as a promise left without a value would keep the request's
// thread waiting.
QCoro::Task<> PhotographerUploadApi::run(Work work, std::shared_ptr<std::promise<WebAnswer>> answer) {
    QString problem;
    try {
        auto working = work();
        const WebAnswer given = co_await working;
        answer->set_value(given);
        co_return;
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
        qWarning().noquote() << "[CloudAlbum] 摄影师上传落盘失败:" << error.what();
    }
    answer->set_value(refuse(500, problem));
}

QCoro::Task<WebAnswer> PhotographerUploadApi::configuration(QString eventId) {
    co_await services_.events.load();
    co_await services_.templates.ensureLoaded();
    // Looked up after both loads, so no pointer into the events is held while the coroutine is
    // suspended. An unknown or empty id falls back to the event that cards go to. If there is none
    // either, "event" is null and the templates stay empty, which also turns printing off.
    const Event *event = services_.events.find(eventId);
    if (!event) event = services_.today.eventOfCards();
    QJsonArray events, templates;
    for (const Event &known : services_.events.events())
        events << summaryOf(known);
    for (const QString &id : event ? event->photographerTemplateIds : QStringList()) {
        const Template *const design = services_.templates.findTemplate(id);
        // Skips ids whose template is gone and designs with more or fewer than one photo slot, as
        // a delivery brings a single photo. A square canvas counts as portrait.
        if (!design || photoSlotCount(design->elements) != 1) continue;
        const bool isLandscape = canvasAspect(*design) > 1;
        templates << QJsonObject{
            {"id", id}, {"name", design->name}, {"orientation", isLandscape ? "landscape" : "portrait"}};
    }
    QJsonValue chosen;
    if (event) chosen = QJsonObject{{"id", event->id}, {"name", event->name}, {"subtitle", event->subtitle}};
    co_return reply({{"ok", true},
                     {"inboxPath", services_.watcher.inbox()},
                     {"maxPrintCount", 99},
                     {"event", chosen},
                     {"events", events},
                     {"templates", templates},
                     {"printingEnabled", !templates.isEmpty()}});
}

// So the photographer can tell a guest the number before the photo has been sent.
QCoro::Task<WebAnswer> PhotographerUploadApi::reserveNumber(WebRequest request) {
    JobDocument document;
    document.job.id = value(request, "id").trimmed();
    document.job.originalName = value(request, "originalName").trimmed();
    document.job.source = PhotographerSource::Lan;
    const QString eventId = value(request, "eventId").trimmed();
    // Stricter than deliveryId(): an id that had to be changed or replaced would get a number that
    // the later upload, under its own id, might not find again.
    if (!isTaskId(document.job.id) || eventId.isEmpty() || document.job.originalName.size() >= 512)
        co_return refuse(400, "活动或照片任务号无效");
    co_await services_.events.load();
    const Event *const event = services_.events.find(eventId);
    if (!event) co_return refuse(404, "指定活动不存在或已删除");
    QString problem;
    try {
        // Copies the id and the name, so the event itself isn't needed once the numbering is
        // awaited.
        const EventManifest manifest{event->id, event->name};
        auto numbering = services_.numbers.assign(document, manifest);
        const JobDocument numbered = co_await numbering;
        QJsonObject answer = numbersOf(numbered);
        // There is no job yet whose state could be told.
        answer.remove("processingState");
        answer["ok"] = true;
        co_return reply(answer);
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
    }
    co_return refuse(500, "照片编号分配失败：" + problem);
}

// Gives the reason, or an empty text when the job may be printed. The event must exist, as it is
// used unchecked; accept() makes sure of that first. An event without templates of its own for
// photographers allows all of its templates.
QString PhotographerUploadApi::refusalOf(const PhotographerJob &job) const {
    if (job.templateId.isEmpty()) return {};
    const Event &event = *services_.events.find(job.eventId);
    const QStringList &allowed =
        event.photographerTemplateIds.isEmpty() ? event.templateIds : event.photographerTemplateIds;
    const Template *const design = services_.templates.findTemplate(job.templateId);
    const bool isFitting = design && photoSlotCount(design->elements) == 1 && allowed.contains(job.templateId);
    return isFitting ? QString() : "模板不属于此活动或不是单拍模板";
}

// Checks the event, the count and the template before the photo is taken in, so a refused delivery
// leaves no job. Runs on the booth's thread through inBooth(). Its parameters are copies because
// the caller may have left by the time it goes on.
QCoro::Task<WebAnswer> PhotographerUploadApi::accept(WebRequest request, QString photo) {
    const PhotographerJob job = jobOf(request, photo);
    co_await services_.events.load();
    co_await services_.templates.ensureLoaded();
    if (job.eventId.isEmpty() || !services_.events.find(job.eventId))
        co_return refuse(404, "指定活动不存在或已删除，请重新选择");
    if (job.printCount < 0 || job.printCount > 99) co_return refuse(400, "打印份数须为0–99");
    if (const QString refusal = refusalOf(job); !refusal.isEmpty()) co_return refuse(400, refusal);
    JobDocument taken;
    try {
        auto taking = services_.ingest.take(job);
        taken = co_await taking;
    } catch (const Problem &problem) {
        // Another photo under a known id leaves the document empty, which gives the 409 below.
        // Other problems go on to run() and become a 500.
        if (problem.code() != PhotographerIngest::otherPhoto) throw;
    }
    // If task-1 was taken with two copies, the same photo with three comes back with the known
    // job, whose wishes differ, so it is refused and the first order stays as it was.
    if (taken.key.isEmpty() || !hasSameWishes(taken.delivered, job))
        co_return refuse(409, "同一任务内容已改变，请创建新任务");
    QJsonObject answer = numbersOf(taken);
    answer["ok"] = true;
    answer["id"] = job.id;
    answer["printCount"] = job.printCount;
    // For a known job the document holds the time of its first delivery, so a differing time means
    // a repeat. The phone then learns that its photo had already arrived.
    if (taken.delivered.receivedAt == job.receivedAt)
        answer["size"] = request.bodySize;
    else
        answer["duplicate"] = true;
    co_return reply(answer);
}
