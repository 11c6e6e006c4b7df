/*
 * Drives one camera at a time through the runner: methods_ carries the calls out, events_ brings
 * frames and notices in. Discovery keeps devices_ current and emits devicesChanged() when the list
 * differs. Capture, focus and live view go through connectCamera() first. endSession() raises
 * generation_, and work that remembered the older number compares it after waiting and drops or
 * refuses its result. Live view follows audience_: it starts when someone wants to watch and stops
 * when nobody does.
 */
#include "ptp/icc_ptp_driver.h"

#include "base/files.h"
#include "base/worker.h"
#include "cameras/core/camera_op_log.h"

#include <QDebug>

using namespace std::chrono_literals;

namespace {

void note(const QString &line) { qInfo().noquote() << "[IccPtpDriver]" << line; }
void noteProblem(const Problem &problem) { note(problem.logged()); }
// These two bytes open every JPEG, so they tell it from a RAW file whatever the file is called.
bool isJpeg(const QByteArray &photo) { return photo.startsWith("\xFF\xD8"); }

constexpr auto connecting = 65s;

} // namespace

CameraTimeouts IccPtpDriver::timeouts() const { return {.open = connecting, .close = 30s}; }

IccPtpDriver::IccPtpDriver(MethodChannel &methods, EventChannel &events) : methods_(methods), events_(events) {
    discovering_.setInterval(2s);
    connect(&discovering_, &QTimer::timeout, this, [this] { async::detach(this, discarded(discover()), noteProblem); });
    connect(&audience_, &LiveAudience::wanted, this, &IccPtpDriver::requestLiveView);
    connect(&audience_, &LiveAudience::abandoned, this,
            [this] { async::detach(this, endLiveView(), [](const Problem &) {}); });
    restarting_.setSingleShot(true);
    // Asks for the viewer's camera when the timer fires, since the audience may have left or
    // changed in those 2 s.
    connect(&restarting_, &QTimer::timeout, this, [this] {
        if (!audience_.deviceKey().isEmpty()) requestLiveView(audience_.deviceKey());
    });
}

// The listener holds a bare pointer to this object, so no event may arrive after it.
IccPtpDriver::~IccPtpDriver() { events_.cancel(); }

void IccPtpDriver::listen() {
    // Both startPolling() and attachNow() come here, and only the first call may register the
    // listener.
    if (std::exchange(listening_, true)) return;
    events_.listen([this](const QVariant &event) { onEvent(event); });
}

void IccPtpDriver::startPolling() {
    if (discovering_.isActive()) return;
    listen();
    discovering_.start();
    // The timer fires for the first time after 2 s, so the first search is started by hand.
    async::detach(this, discarded(discover()), noteProblem);
}

// Turns a ChannelError into a Problem that keeps its message and code and adds the method's name.
// Other exceptions pass through unchanged.
QCoro::Task<QVariant> IccPtpDriver::call(QString method, QVariantMap arguments, std::chrono::milliseconds limit) {
    auto answer = async::withTimeout(methods_.call(method, arguments), limit, "相机没有响应，请稍候再试");
    std::optional<Problem> problem;
    try {
        co_return co_await answer;
    } catch (const ChannelError &error) {
        problem.emplace(QString::fromUtf8(error.what()), error.code, method);
    }
    throw Problem(*problem);
}

QCoro::Task<CameraList> IccPtpDriver::listDevices() {
    auto listing = call("iccListDevices", {}, lostAnswer);
    CameraList cameras;
    try {
        const QVariantList entries = (co_await listing).toList();
        for (const QVariant &entry : entries) {
            const QVariantMap fields = entry.toMap();
            CameraDescriptor camera;
            camera.id = fields.value("deviceId").toString();
            // Connecting and capturing name a camera by this id, so an entry without one is of no
            // use.
            if (camera.id.isEmpty()) continue;
            camera.name = fields.value("name", "PTP Camera").toString();
            camera.model = fields.value("modelID").toString();
            camera.manufacturer = fields.value("manufacturer", "PTP").toString();
            camera.body = bodyOf(camera.manufacturer, fields.value("serialNumber").toString(),
                                 fields.value("usbPort").toString());
            describe(camera);
            cameras.push_back(camera);
        }
    } catch (const Problem &problem) {
        note("listDevices 失败: " + problem.logged());
    }
    co_return std::move(cameras);
}

QCoro::Task<CameraList> IccPtpDriver::discover() {
    auto search = discovery_.run([this] { return discoverNow(); });
    co_return co_await search;
}

QCoro::Task<CameraList> IccPtpDriver::discoverNow() {
    const int generation = generation_;
    auto listing = listDevices();
    CameraList found;
    QString problem;
    try {
        found = co_await listing;
    } catch (const std::exception &error) {
        problem = error.what();
    }
    // The session ended during the search, so the answer may still list a camera that is gone. The
    // caller gets what is known now.
    if (generation != generation_) co_return CameraList(devices_);
    if (!problem.isEmpty()) {
        note("discovery failed: " + problem);
    } else if (found != devices_) {
        // Stored before the signal, so that a receiver who asks again finds the new list. An
        // unchanged list causes no signal.
        devices_ = found;
        emit devicesChanged(found);
    }
    co_return CameraList(devices_);
}

QCoro::Task<std::optional<bool>> IccPtpDriver::isEos(QString usbPort) {
    auto question = call("iccIsEos", {{"usbPort", usbPort}}, lostAnswer);
    const QVariant answer = co_await question;
    // No answer yet must stay distinct from a plain no.
    co_return answer.isNull() ? std::nullopt : std::optional(answer.toBool());
}

QCoro::Task<> IccPtpDriver::connectCamera(QString deviceKey) {
    if (connectedDevice_ == deviceKey) co_return;
    // A second request for the camera being connected may go on to connecting_, but one for
    // another camera is refused at once: while A connects, B gets deviceBusy.
    if (connecting_.isRunning() && connectingDevice_ != deviceKey)
        throw Problem("另一台相机正在连接，请稍候再试", deviceBusy, deviceKey);
    connectingDevice_ = deviceKey;
    auto connection = connecting_.run([this, deviceKey] { return connectNow(deviceKey); });
    co_await connection;
}

QCoro::Task<> IccPtpDriver::connectNow(QString deviceKey) {
    const int generation = generation_;
    auto settling = leaving_.settled();
    // A disconnect still under way has to end first, or it could cut the connection made here.
    co_await settling;
    if (!audience_.deviceKey().isEmpty() && audience_.deviceKey() != deviceKey)
        audience_.fail(Problem("预览已切换到另一台相机"));
    // Cleared before the call, so that after a failure no camera counts as connected.
    connectedDevice_.clear();
    // Changing from camera A to B makes the runner let go of A. Its notice is expected then; taken
    // for a pulled cable, it would raise generation_ and the check below would refuse B.
    isLeaving_ = !frameSource_.isEmpty() && frameSource_ != deviceKey;
    const auto end = qScopeGuard([this] { isLeaving_ = false; });
    auto connection = call("iccConnectCamera", {{"deviceId", deviceKey}}, connecting);
    co_await connection;
    if (generation != generation_) throw Problem("相机连接已变化，请再试一次", "CONNECTION_SUPERSEDED");
    connectedDevice_ = frameSource_ = deviceKey;
}

QCoro::Task<> IccPtpDriver::disconnectCamera(QString deviceKey) {
    if (connectedDevice_ != deviceKey) co_return;
    // Comes before the call to the runner, so that frames and results still on their way are
    // already refused while the camera is being released.
    endSession();
    auto leaving = leaving_.run([this] { return leaveNow(); });
    co_await leaving;
}

QCoro::Task<> IccPtpDriver::leaveNow() {
    // Keeps the notice of our own disconnect from emptying devices_: the camera is still on the
    // cable and can be connected again.
    isLeaving_ = true;
    const auto end = qScopeGuard([this] { isLeaving_ = false; });
    auto closing = call("iccDisconnectCamera", {}, lostAnswer);
    co_await closing;
}

void IccPtpDriver::requestLiveView(const QString &deviceKey) {
    starting_.forget(); // that was for another camera, or has failed
    async::detach(this, starting_.run([this, deviceKey] { return startLiveView(deviceKey); }), noteProblem);
}

QCoro::Task<> IccPtpDriver::startLiveView(QString deviceKey) {
    const int generation = generation_;
    // Checked after each wait. The viewer may have gone or chosen another camera meanwhile, and
    // then neither a start nor an error message is due.
    const auto isWanted = [this, generation, deviceKey] {
        return generation == generation_ && audience_.deviceKey() == deviceKey;
    };
    std::optional<Problem> problem;
    try {
        auto connection = connectCamera(deviceKey);
        co_await connection;
        if (!isWanted()) co_return;
        auto start = call("iccStartLiveView", {{"deviceId", deviceKey}}, 20s);
        co_await start;
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    if (!problem || !isWanted()) co_return;
    note("startLiveView 失败: " + problem->logged());
    audience_.fail(*problem);
}

QCoro::Task<> IccPtpDriver::endLiveView() {
    const int generation = generation_;
    // Lets a start under way finish, so that the stop doesn't overtake it. After 5 s the stop is
    // sent all the same.
    auto settling = async::withTimeout(starting_.settled(), 5s);
    try {
        co_await settling;
    } catch (const async::TimedOut &) {
    }
    // Someone may have begun to watch during the wait, and their live view must not be stopped.
    if (generation != generation_ || !audience_.deviceKey().isEmpty()) co_return;
    auto stop = call("iccStopLiveView", {}, lostAnswer);
    co_await stop;
}

void IccPtpDriver::onFrame(const QByteArray &jpeg) {
    // Any frame shows that the runner is sending again, so the planned restart is dropped.
    restarting_.stop();
    if (!frameSource_.isEmpty() && frameSource_ == audience_.deviceKey()) audience_.show(jpeg); // else another camera's
}

void IccPtpDriver::onEvent(const QVariant &event) {
    // Frames come as bare bytes, all other events as a map with a name.
    if (event.typeId() == QMetaType::QByteArray) return onFrame(event.toByteArray());
    const QVariantMap fields = event.toMap();
    const QString name = fields.value("event").toString();
    if (name == "iccDeviceListChanged") {
        async::detach(this, discarded(discover()), noteProblem);
    } else if (name == "iccDeviceConnected") {
        frameSource_ = fields.value("deviceId").toString();
    } else if (name == "iccDeviceDisconnected") {
        // The flag is used up by one notice. The next one counts as a camera that was unplugged.
        if (!std::exchange(isLeaving_, false)) handleDisconnect();
    } else if (name == "iccPropertiesChanged") {
        keepReport(fields);
    } else if (name == "iccPhotoRescued") {
        keepLatePhoto({fields.value("path").toString(), fields.value("inMemory").toBool()},
                      fields.value("deviceId", frameSource_).toString(), fields.value("shotId").toString());
    } else if (name == "iccPreviewFailed") {
        const Problem problem(fields.value("message").toString(), fields.value("code").toString());
        note("native preview failure: " + problem.logged());
        if (connectedDevice_.isEmpty()) return audience_.fail(problem);
        // Each further failure starts the 2 s again: with failures at 0 and 1.5 s and no frame,
        // the restart comes at 3.5 s.
        restarting_.start(2s); // the runner repairs it by itself; a frame ends this
    }
}

// The old session's work ends by itself and finds another generation.
void IccPtpDriver::endSession() {
    // leaving_ is not forgotten below, because connectNow() still has to wait for it. devices_
    // stays too, since a session can end with the camera still plugged in.
    ++generation_;
    connectedDevice_.clear();
    frameSource_.clear();
    restarting_.stop();
    connecting_.forget();
    discovery_.forget();
    attaching_.forget();
    starting_.forget();
    audience_.end();
}

void IccPtpDriver::handleDisconnect() {
    const bool hadDevices = !std::exchange(devices_, {}).empty();
    endSession();
    if (hadDevices) emit devicesChanged({});
}

QCoro::Task<> IccPtpDriver::handleUsbAttach() {
    auto search = attaching_.run([this] { return attachNow(); });
    co_await search;
}

QCoro::Task<> IccPtpDriver::attachNow() {
    listen();
    const int generation = generation_;
    try {
        auto notice = call("iccUsbPresence", {{"present", true}}, lostAnswer);
        co_await notice;
        // A camera may not be listed right after it is plugged in. Up to ten searches, 100 ms
        // apart, give it about a second plus the time of the searches; a found camera or a new
        // generation ends them early.
        for (int round = 0; round < 10 && generation == generation_; ++round) {
            auto search = discover();
            co_await search;
            if (!devices_.empty()) co_return;
            const auto moment = 100ms;
            co_await QCoro::sleepFor(moment);
        }
    } catch (const std::exception &error) {
        note("USB attach discovery: " + QString::fromUtf8(error.what()));
    }
}

void IccPtpDriver::handleUsbDetach() {
    // Listeners learn of the loss at once, without waiting for the runner's answer.
    handleDisconnect();
    async::detach(this, discarded(call("iccUsbPresence", {{"present", false}}, lostAnswer)),
                  [](const Problem &problem) { note("USB detach notification: " + problem.logged()); });
}

QCoro::Task<QByteArray> IccPtpDriver::capture(QString deviceKey, ShotWish wish) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    // Read after connecting, so that it stands for the session in which the photo is taken.
    const int generation = generation_;
    constexpr auto slowestPhoto = 10min; // nobody would hear of one that comes after this
    const QVariantMap arguments{{"deviceId", deviceKey},
                                {"shotId", wish.id},
                                {"saveToCard", wish.copyOnCard},
                                {"stopLiveView", wish.stopsLiveView}};
    auto shot = call("iccCapturePhoto", arguments, slowestPhoto);
    const QVariantMap answer = (co_await shot).toMap();
    // Told before the checks below, so it is known even if the photo itself turns out to be
    // missing.
    if (wish.copyOnCard) emit copyOnCardTold(deviceKey, answer.value("onCard").toBool());
    const PhotoFile file{answer.value("rawPath").toString(), answer.value("inMemory").toBool()};
    if (!answer.value("success").toBool() || file.path.isEmpty()) throw Problem("相机没有交出照片", "NO_PHOTO");
    // The photo exists but its session is over: the caller gets an error, and the picture goes out
    // through photoCameLate() with its shot id.
    if (generation != generation_) {
        keepLatePhoto(file, deviceKey, wish.id);
        throw Problem("相机会话已变化，本次拍摄结果已作废", "SESSION_CHANGED");
    }
    auto reading = async::inWorker([file] { return file.read(); });
    QByteArray photo = co_await reading;
    if (photo.isEmpty()) throw Problem("照片无法读取", "NO_PHOTO", file.path);
    if (!isJpeg(photo)) throw Problem("相机只拍了 RAW，没有 JPEG：请在相机上把图像画质改为 JPEG", "RAW_ONLY");
    note("📸 拍照成功 → " + file.path);
    co_return std::move(photo);
}

QCoro::Task<> IccPtpDriver::takeBack(QString, QString shotId) {
    auto takingBack = call("iccTakeBackPhoto", {{"shotId", shotId}}, lostAnswer);
    co_await takingBack;
}

QByteArray IccPtpDriver::PhotoFile::read() const {
    QByteArray photo = readFile(path);
    // A second read would find nothing, so such a file may be read only once.
    if (isInMemory) QFile::remove(path);
    return photo;
}

void IccPtpDriver::keepLatePhoto(const PhotoFile &file, const QString &deviceKey, const QString &shotId) {
    note("late photo: " + file.path);
    // Captures nothing and takes all it needs as parameters by value. These live on in the
    // coroutine, while captures would be gone with the lambda when this method returns.
    const auto read = [](IccPtpDriver *driver, PhotoFile file, LatePhoto photo) -> QCoro::Task<> {
        auto reading = async::inWorker([file] { return file.read(); });
        photo.jpeg = co_await reading;
        if (isJpeg(photo.jpeg)) emit driver->photoCameLate(photo); // beside a RAW file comes its JPEG
    };
    async::detach(this, read(this, file, {deviceKey, shotId, {}}), noteProblem);
}

QCoro::Task<> IccPtpDriver::prepareCapture(QString deviceKey) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    auto focus = call("iccPreFocus", {{"deviceId", deviceKey}}, 3s);
    co_await focus;
}

QCoro::Task<> IccPtpDriver::cancelPrepare(QString deviceKey) {
    // Doesn't connect first, unlike prepareCapture(): giving up a focus is no reason to open a
    // connection.
    auto cancelling = call("iccCancelPreFocus", {{"deviceId", deviceKey}}, lostAnswer);
    co_await cancelling;
}
