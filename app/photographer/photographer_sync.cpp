/*
 * Polls the cloud for photographers' deliveries and hands their photos to the ingest as jobs. A
 * timer starts a look, which lists the keys, picks the open deliveries and tries a few of them;
 * each one is read, checked against this booth, its event and its template, and then downloaded.
 * Finished ids are kept in the preferences, while foreign, failed and resting ones are remembered
 * in memory only. Events and the sign-in can change during any wait, so they are checked again
 * after downloads and before a delivery is marked as done.
 */
#include "photographer/photographer_sync.h"

#include "base/background.h"
#include "base/file_names.h"
#include "base/json.h"
#include "photographer/whole_photo.h"
#include "pictures/photo_codec.h"

#include <QDir>
#include <QRegularExpression>

using namespace std::chrono_literals;

namespace {

// The second list mixes two kinds of entry: "s1/" says that store s1 has been joined, "s1/pho_7"
// that this delivery was there already.
const QString doneKey = "pho_processed_stamps", beforeKey = "pho_stamps_before";
const QString badPhoto = "bad_photo"; // the code of a Problem with a photo, not with the line to it
constexpr int mostAtOnce = 3;         // deliveries with photos; the next ones follow soon

void log(const QString &line) { qInfo().noquote() << "[PhotographerSync]" << line; }

QString shortened(const QString &text) { return text.size() > 80 ? text.first(80) + "…" : text; }

QCoro::Task<QJsonObject> readObject(ObjectStorage &storage, QString key) {
    auto reading = storage.read(key);
    const auto object = json::parseObject(co_await reading);
    if (!object) throw Problem("云端记录无法读取", "unreadable_record", key);
    co_return *object;
}

// A store's summary of an event that this booth has never had.
Event eventFrom(const QJsonObject &summary) {
    const QDateTime created = QDateTime::fromString(json::text(summary, u"createdAt"), Qt::ISODateWithMs);
    Event event;
    event.id = json::text(summary, u"eventId");
    event.name = json::text(summary, u"eventName", "云端摄影师活动");
    event.date = event.createdAt = created.isValid() ? created : QDateTime::currentDateTime();
    event.status = eventStatusFromKey(json::text(summary, u"status")).value_or(EventStatus::Upcoming);
    event.templateIds = json::texts(summary, u"templateIds");
    event.activeTemplateId = json::text(summary, u"activeTemplateId");
    event.shotCount = json::integer(summary, u"shotCount");
    event.printedCount = json::integer(summary, u"printedCount");
    return event;
}

} // namespace

PhotographerSync::PhotographerSync(const Services &services) : services_(services) {
    // Single shot, because lookNow() sets the next time itself once a look has ended; a slow look
    // is thus not overtaken by the timer.
    timer_.setSingleShot(true);
    connect(&timer_, &QTimer::timeout, this, [this] { async::detach(this, look(), [](const Problem &) {}); });
    // Deliveries of a deleted event are put among others_, which openOf() leaves out. Without this
    // they would stay unseen after the event's return.
    connect(&services_.events, &EventService::eventReturned, this, [this] { others_.clear(); });
}

QCoro::Task<> PhotographerSync::start() {
    co_await loadDone();
    timer_.start(0);
}

QCoro::Task<> PhotographerSync::loadDone() {
    return loading_.run([this] { return readDone(); });
}

QCoro::Task<> PhotographerSync::readDone() {
    co_await services_.preferences.load();
    const QStringList done = services_.preferences.readTextList(doneKey).value_or(QStringList());
    done_ = QSet<QString>(done.begin(), done.end());
    const QStringList before = services_.preferences.readTextList(beforeKey).value_or(QStringList());
    before_ = QSet<QString>(before.begin(), before.end());
    log(QStringLiteral("✅ 已加载 %1 个历史已处理 stamp").arg(done.size()));
}

QCoro::Task<> PhotographerSync::look() {
    return looking_.run([this] { return lookNow(); });
}

QCoro::Task<> PhotographerSync::retry() {
    // Only the pauses end: a default deadline has already expired. The numbers of tries stay, and
    // with them the order in openOf() and the length of the next pause.
    for (Failure &failure : failures_)
        failure.next = {};
    for (Rest &rest : resting_)
        rest.next = {};
    fetched_.clear();
    return look();
}

QCoro::Task<> PhotographerSync::lookNow() {
    // Stays true if the look throws, so that a failed look is repeated after 30 seconds and not
    // after 60.
    bool isBusy = true;
    try {
        isBusy = co_await lookInCloud();
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        log("❌ poll 错误: " + problem.logged());
        setStatus("轮询失败: " + shortened(problem.text()));
    }
    if (!isStopped_) timer_.start(isBusy ? 30s : 60s);
}

QCoro::Task<bool> PhotographerSync::lookInCloud() {
    if (!services_.config.settings().vendorCloudEnabled || !services_.api.isCloudReady()) co_return false;
    // exchange() returns the connection of the last look while storing the present one. If they
    // differ, what was learnt under the old one is dropped; done_ remains, as it doesn't depend on
    // the sign-in.
    if (std::exchange(connection_, services_.api.connection()) != services_.api.connection()) {
        others_.clear();
        resting_.clear();
        failures_.clear();
        fetched_.clear();
        isListedWhole_ = false;
    }
    co_await loadDone(); // the operator may look before start()
    co_await services_.events.load();
    co_await services_.templates.ensureLoaded();
    auto listing = keysInCloud();
    const QSet<QString> keys = co_await listing;
    auto picking = openOf(keys);
    const QStringList open = co_await picking;
    auto joining = joinStore(open);
    co_await joining;
    // Has to come before the count of resting_ below, or deliveries that have left the list would
    // still be reported as waiting.
    resting_.removeIf([&](const auto &rest) { return !open.contains(rest.key()); });
    found_ = int(open.size());
    if (open.isEmpty()) {
        setStatus("空闲");
        co_return false;
    }
    setStatus(QStringLiteral("发现 %1 组摄影师待处理照片").arg(found_));
    const qsizetype known = done_.size();
    int taken = 0;
    for (const QString &id : open) {
        if (taken == mostAtOnce || isStopped_) break;
        auto trying = tryOne(id);
        // A failed try counts as well as a successful one, so three failures use up a look.
        // Deliveries that rest, pause or are set aside cost nothing.
        taken += co_await trying;
    }
    // takePhotos() saves for itself; this is for the ids that takeOne() marks as done without
    // taking photos.
    if (done_.size() > known) co_await saveDone();
    if (!resting_.isEmpty())
        setStatus(QStringLiteral("%1 组照片等待活动配置或模板同步，请在活动设置中确认摄影师修图与打印配置后保存")
                      .arg(resting_.size()));
    co_return true;
}

// What the store's other booths have printed before this one came counts as done, and only they know what that was.
QCoro::Task<> PhotographerSync::joinStore(QStringList open) {
    const QString store = services_.api.storeId() + "/";
    if (before_.contains(store)) co_return;
    // Must be worked out before the store's mark goes in, which would make before_ non-empty. With
    // before_ empty but done_ filled, only the mark is written and the open deliveries are still
    // taken.
    const bool isNew = !before_.isEmpty() || done_.isEmpty(); // an earlier release only kept what was done
    before_ << store;
    for (const QString &id : isNew ? open : QStringList())
        before_ << store + id;
    auto saving = services_.preferences.writeTextList(beforeKey, QStringList(before_.begin(), before_.end()));
    co_await saving;
}

// Once the party is over: with the booth's day, also if nobody has ended it.
bool PhotographerSync::isDoneElsewhere(const QString &id, const CloudDelivery &delivery) const {
    const Event *const event = services_.events.find(delivery.eventId);
    // A delivery addressed to one machine is not covered by this rule, nor is one whose event is
    // unknown here.
    if (!event || !delivery.machineId.isEmpty() || !before_.contains(delivery.storeId + "/" + id)) return false;
    // An event that is still open counts as over from the booth day after its end, or after its
    // scheduled time if it has no end.
    return !isOpen(event->status) || boothDay(scheduleEnd(*event).value_or(scheduleTime(*event))) < boothDay();
}

// After a season the store's guests have left tens of thousands of photos beside those for printing.
QCoro::Task<QSet<QString>> PhotographerSync::keysInCloud() {
    if (!isListedWhole_) {
        auto listing = services_.storage.keys("events/pho_");
        try {
            co_return co_await listing;
        } catch (const Problem &problem) {
            // Status 0 means that the cloud hasn't refused anything, so the error goes on to
            // lookNow(). After a refusal of the narrow prefix the whole folder is listed below,
            // outside the handler, where co_await isn't allowed.
            if (VendorApi::refusalStatus(problem) == 0) throw;
        }
    }
    auto listing = services_.storage.keys("events/");
    const QSet<QString> keys = co_await listing;
    // Set only after the wide listing has worked. From then on the narrow one isn't tried again
    // until the connection changes.
    isListedWhole_ = true;
    co_return QSet<QString>(keys);
}

// Those that have failed come last, or three of them would hold up all others.
QCoro::Task<QStringList> PhotographerSync::openOf(QSet<QString> keys) const {
    // The sets are captured as copies, since the lambda runs in the background while this object
    // may change its own.
    const auto pick = [keys, known = done_ + others_] {
        // A delivery is found by its record alone: "events/pho_7/event.json" gives pho_7, while a
        // photo beside it doesn't match.
        static const QRegularExpression form("\\Aevents/(pho_[^/]+)/event\\.json\\z");
        QStringList deliveries;
        for (const QString &key : keys) {
            const QString id = form.match(key).captured(1);
            if (isPlainFileName(id) && !known.contains(id)) deliveries << id;
        }
        return deliveries;
    };
    auto picking = async::inBackground(pick);
    QStringList open = co_await picking;
    open.removeIf([this](const QString &id) { return services_.isOwn(id); });
    // Fewest tries first, then by id: pho_b without a failure comes before pho_a with one.
    std::sort(open.begin(), open.end(), [this](const QString &one, const QString &other) {
        return std::pair(failures_.value(one).tries, one) < std::pair(failures_.value(other).tries, other);
    });
    co_return open;
}

QCoro::Task<bool> PhotographerSync::tryOne(QString id) {
    // The pause holds only while its reason lasts. Once the event and the template are there, the
    // delivery is tried at the next look, even if its time isn't up.
    if (resting_.contains(id) && isWaiting(resting_[id]) && !resting_[id].next.hasExpired()) co_return false;
    if (failures_.contains(id) && !failures_[id].next.hasExpired()) co_return false;
    auto taking = takeOne(id);
    try {
        co_return co_await taking;
    } catch (const std::exception &error) {
        noteFailure(id, Problem::of(error));
    }
    co_return true;
}

// A photo that is damaged or gone stays so, and isn't fetched for ever. Anything else passes, as a weak line does.
void PhotographerSync::noteFailure(const QString &id, const Problem &problem) {
    Failure &failure = failures_[id];
    ++failure.tries;
    log("❌ 处理 " + id + " 失败: " + problem.logged());
    setStatus("❌ " + id + ": " + shortened(problem.text()));
    const QStringList ofPhotos{badPhoto, incompletePhoto, VendorApi::refusalCode(404)};
    if (!ofPhotos.contains(problem.code())) return;
    // The count goes up first, so the pauses are 1, 2, 4, 8, 16 and 32 minutes; the seventh would
    // be 64 and is cut to an hour. The inner limit keeps the shift from overflowing.
    failure.next.setRemainingTime(std::min<std::chrono::seconds>(30s * (1 << std::min(++failure.ofPhotos, 7)), 1h));
    // Equality, not "at least", so that the operator isn't told again at each later try.
    if (failure.ofPhotos == 2) emit failed(problem.text()); // the first may pass by itself
}

bool PhotographerSync::isForUs(const CloudDelivery &delivery) const {
    const VendorApi &api = services_.api;
    return api.isCloudReady() && delivery.storeId == api.storeId() &&
           (delivery.machineId.isEmpty() || delivery.machineId == api.machineId());
}

// An empty template id marks a rest that waits for the event alone.
bool PhotographerSync::isWaiting(const Rest &rest) const {
    return !services_.events.find(rest.eventId) || services_.events.isSetupPending(rest.eventId) ||
           (!rest.templateId.isEmpty() && !services_.templates.findTemplate(rest.templateId));
}

QCoro::Task<bool> PhotographerSync::takeOne(QString id) {
    auto reading = readObject(services_.storage, "events/" + id + "/event.json");
    const QJsonObject written = co_await reading;
    const CloudDelivery delivery = cloudDeliveryFromJson(written);
    const QString &eventId = delivery.eventId;
    EventService &events = services_.events;
    // Put in no list, so the record is read afresh at the next look.
    if (delivery.isUnderWay()) co_return false;
    if (!delivery.isToPrint()) { // another booth's photos
        done_ << id;
        co_return false;
    }
    // Has to precede isForUs(), which is also false without the cloud and would file the delivery
    // under others_.
    if (!services_.api.isCloudReady()) co_return false; // it was switched off meanwhile
    if (!isForUs(delivery) || eventId.isEmpty() || events.isDeleted(eventId)) {
        others_ << id;
        co_return false;
    }
    if (!events.find(eventId)) {
        auto fetching = fetchEvent(eventId);
        co_await fetching;
    }
    if (isDoneElsewhere(id, delivery)) {
        done_ << id;
        co_return false;
    }
    // Asked again because fetchEvent() returns normally even if it got nothing. Guests' deliveries
    // don't wait for the event's setup.
    if (!events.find(eventId) || (!delivery.isGuestQueue && events.isSetupPending(eventId))) {
        rest(id, {.reason = "等待活动配置", .eventId = eventId});
        co_return false;
    }
    if (!delivery.templateId.isEmpty() && !services_.templates.findTemplate(delivery.templateId)) {
        rest(id, {.reason = "等待模板同步", .eventId = eventId, .templateId = delivery.templateId});
        co_return false;
    }
    resting_.remove(id);
    log(QStringLiteral("📸 %1 event=%2 tpl=%3 %4张")
            .arg(id, eventId, delivery.templateId)
            .arg(delivery.photos.size()));
    auto taking = takePhotos(id, delivery);
    co_await taking;
    co_return true;
}

QCoro::Task<> PhotographerSync::takePhotos(QString id, CloudDelivery delivery) {
    const int connection = services_.api.connection();
    if (delivery.photos.isEmpty()) throw Problem("任务没有照片，未标记完成");
    // The closing slash matters: without it a key in the folder of pho_12 would pass for pho_1.
    for (const QString &key : std::as_const(delivery.photos))
        if (!key.startsWith("events/" + id + "/")) throw Problem("照片路径不属于此任务");
    const Template *const design = services_.templates.findTemplate(delivery.templateId);
    // A template with any number of photo slots but one, even none, makes one job of the whole
    // delivery. Otherwise each photo becomes its own job.
    const bool isGroup = design && photoSlotCount(design->elements) != 1;
    PhotographerJob job;
    job.id = id;
    job.eventId = delivery.eventId;
    job.source = PhotographerSource::Cloud;
    // Guests find the code on their print at home, too: what they send then isn't for the next party's.
    const bool isForNobody = delivery.isGuestQueue && !services_.today.isOn(delivery.eventId);
    job.printCount = isForNobody ? 0 : std::clamp(delivery.printCount, 0, 99);
    job.templateId = delivery.templateId;
    job.originalName = delivery.originalName;
    if (!isGroup) job.reprintOf = delivery.reprintOf;
    QStringList problems;
    if (isGroup) {
        auto taking = takeGroup(job, delivery.photos);
        co_await taking;
    } else {
        auto taking = takeEach(job, delivery.photos);
        problems = co_await taking;
    }
    const bool hasBrokenOff = services_.events.isDeleted(delivery.eventId) || connection != services_.api.connection();
    if (hasBrokenOff) co_return; // the next look takes the rest, if it is still for this booth
    // Keeps the delivery open although its good photos have been taken; takeEach() finds their
    // jobs next time and skips them.
    if (!problems.isEmpty()) throw Problem(problems.join("；"), badPhoto);
    // Only after the ingest has the photos, and saved at once. If the program ends before that,
    // the delivery is still open at the next start.
    done_ << id;
    failures_.remove(id);
    co_await saveDone();
    setStatus("✅ " + id +
              (isGroup ? QStringLiteral(" 组图已接收，按活动修图设置后台处理")
                       : QStringLiteral(" → %1 张已接收，后台继续修图与入册").arg(delivery.photos.size())));
}

// Another store's people may sign in meanwhile, or the event may be deleted.
QCoro::Task<> PhotographerSync::takeGroup(PhotographerJob job, QStringList keys) {
    const int connection = services_.api.connection();
    // Runs on every way out, also when a download throws. It holds the job by reference and so
    // sees photos added later; take() must be done with the files when it returns.
    const auto clear = qScopeGuard([&job] {
        for (const QString &photo : std::as_const(job.photos))
            QFile::remove(photo);
    });
    for (const QString &key : keys) {
        // Numbered by the photos already here, as cloud-0, cloud-1 and so on, because a group
        // needs all its files at the same time.
        auto downloading = download(key, "cloud-" + QString::number(job.photos.size()));
        const QString photo = co_await downloading;
        job.photos << photo;
        if (services_.events.isDeleted(job.eventId) || connection != services_.api.connection()) co_return;
    }
    job.receivedAt = QDateTime::currentDateTime();
    auto taking = services_.ingest.take(job);
    co_await taking;
}

// A damaged photo holds up no other one, and those that are here aren't fetched again for its sake. What is wrong with
// which.
QCoro::Task<QStringList> PhotographerSync::takeEach(PhotographerJob job, QStringList keys) {
    const int connection = services_.api.connection();
    const QString id = job.id;
    QStringList problems;
    for (int i = 0; i < keys.size(); ++i) {
        // Three photos of pho_7 become the jobs pho_7, pho_7_1 and pho_7_2. The number is the
        // place in the delivery, so a later try finds the same jobs.
        job.id = i == 0 ? id : id + "_" + QString::number(i);
        auto reading = services_.jobs.read(jobKey(job.eventId, job.id));
        const std::optional<JobDocument> known = co_await reading;
        if (known) continue;
        // Emptied before each download, so that the handler can tell a failed download from a
        // failed ingest.
        job.photos.clear();
        try {
            auto downloading = download(keys[i], "cloud");
            const QString photo = co_await downloading;
            job.photos << photo;
            const auto clear = qScopeGuard([&job] { QFile::remove(job.photos.first()); });
            // Problems gathered so far don't matter then: takePhotos() makes the same check before
            // it reads them.
            if (services_.events.isDeleted(job.eventId) || connection != services_.api.connection()) break;
            job.receivedAt = QDateTime::currentDateTime();
            auto taking = services_.ingest.take(job);
            co_await taking;
        } catch (const std::exception &error) {
            const Problem problem = Problem::of(error);
            // Ends the whole delivery for now. A photo that is gone, or one that arrived but
            // wasn't taken, is only noted, and the loop goes on.
            if (job.photos.isEmpty() && VendorApi::refusalStatus(problem) != 404) throw; // the line is down
            const bool isNamed = keys.size() == 1 && !job.originalName.isEmpty();
            problems << (isNamed ? job.originalName : keys[i].section('/', -1)) + "：" + problem.text();
        }
    }
    co_return problems;
}

QCoro::Task<QString> PhotographerSync::download(QString key, QString name) {
    auto reading = services_.storage.read(key);
    const QByteArray photo = co_await reading;
    // The extension comes from the photo's bytes, not from its key.
    const QString path = services_.jobs.incomingFolder() + "/" + name + photoExtension(photo);
    const auto write = [path, photo] {
        QDir().mkpath(QFileInfo(path).path());
        replaceFile(path, photo);
    };
    auto writing = async::inBackground(write);
    co_await writing;
    co_return path;
}

QCoro::Task<> PhotographerSync::fetchEvent(QString eventId) {
    static const QRegularExpression form("\\A[A-Za-z0-9_-]{1,96}\\z");
    // An event asked for the first time gets an expired deadline here and passes. The id becomes
    // part of a storage key below, so slashes and dots are refused.
    if (!fetched_[eventId].hasExpired() || !form.match(eventId).hasMatch()) co_return;
    // Set before the first wait, so that a failed attempt also holds off the next for a minute.
    fetched_[eventId].setRemainingTime(60s);
    try {
        co_await services_.syncEvents();
        if (services_.events.find(eventId)) co_return;
        auto reading = readObject(services_.storage, "counters/" + eventId + ".json");
        const QJsonObject summary = co_await reading;
        // The summary must name the very event and store that were asked for, or a foreign event
        // would be adopted.
        if (json::text(summary, u"eventId") != eventId || json::text(summary, u"storeId") != services_.api.storeId())
            co_return;
        auto adopting = services_.events.adopt(eventFrom(summary));
        co_await adopting;
    } catch (const std::exception &error) {
        log("活动 " + eventId + " 尚不能同步，任务已保留: " + shortened(Problem::of(error).text()));
    }
}

void PhotographerSync::rest(const QString &id, Rest rest) {
    const Rest before = resting_.value(id);
    rest.tries = before.tries + 1;
    // With tries from 1 on, the pauses are 60, 120 and 240 seconds; the fourth would be 480 and is
    // cut to 300, as are all later ones.
    rest.next.setRemainingTime(std::clamp(30s * (1 << std::min(rest.tries, 4)), 60s, 300s));
    // Logged when the reason changes, not at each renewed pause.
    if (rest.reason != before.reason) log(id + ": " + rest.reason + "；任务已保留，配置就绪后继续");
    resting_[id] = rest;
}

QCoro::Task<> PhotographerSync::saveDone() {
    auto saving = services_.preferences.writeTextList(doneKey, QStringList(done_.begin(), done_.end()));
    const bool isSaved = co_await saving;
    // The ids still count as done in this run, since done_ keeps them.
    if (!isSaved) log("保存已处理记录失败");
}

void PhotographerSync::setStatus(const QString &status) {
    // Setting the same text again emits nothing.
    if (std::exchange(status_, status) != status) emit changed();
}
