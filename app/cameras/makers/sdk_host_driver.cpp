/*
 * Looks at the bus every 3 s, asks the maker's host for its cameras when there is reason to, and
 * opens one of them when an operation needs it. Searches and openings take turns in turns_,
 * because both change the lists and what the host has open. Operations pass through
 * connectCamera() and then ask(), where any failure but a refusal clears what was known of the
 * host, so that the next opening begins with a new "discover". Beside this, shot_ holds searches
 * back while a photo is awaited, and blocks further shots after one whose outcome is unknown.
 */
#include "cameras/makers/sdk_host_driver.h"

#include "base/json.h"
#include "base/worker.h"
#include "cameras/makers/hosted_bodies.h"

#include <QDebug>

using namespace std::chrono_literals;

namespace {

constexpr auto afterFailure = 10s, afterNone = 30s; // until the maker's software is started for nothing again

// Where the system tells nothing about its devices, there may be a camera.
std::vector<UsbDevice> bodiesOf(quint16 vendor, const SdkHostDriver::UsbDevices &devices) try {
    std::vector<UsbDevice> bodies = devices();
    std::erase_if(bodies, [=](const UsbDevice &device) { return device.vendorId != vendor || !isPtpCamera(device); });
    return bodies;
} catch (const std::runtime_error &) {
    // A body with nothing but the vendor keeps the list from being empty, so searchNow() goes on
    // to ask the host.
    return {{.vendorId = vendor}};
}

bool has(const std::vector<UsbDevice> &bodies, const UsbDevice &body) {
    return std::ranges::find(bodies, body) != bodies.end();
}

BrandParam readParam(const QJsonObject &fields) {
    BrandParam param{json::text(fields, u"name"), json::integer(fields, u"current"), json::flag(fields, u"writable")};
    for (const QJsonValue &option : json::array(fields, u"options"))
        param.options << BrandParam::Option{json::integer(option.toObject(), u"value"),
                                            json::text(option.toObject(), u"label")};
    return param;
}

} // namespace

SdkHostDriver::SdkHostDriver(const SdkHostPackage &package, MakerClaims &claims, UsbDevices usbDevices,
                             SdkHostLimits limits)
    : package_(package), claims_(claims), usbDevices_(std::move(usbDevices)), limits_(limits), host_(package.program()),
      live_([this](QString deviceKey) { return fetchFrame(deviceKey); }) {
    // A failed search is dropped here, since a later tick tries again once asksAgain_ allows it.
    connect(&searching_, &QTimer::timeout, this, [this] { async::detach(this, search(), [](const Problem &) {}); });
    searching_.start(3s);
    connect(&live_, &HostLiveView::failed, this, [this] {
        if (knowsCameras_)
            async::detach(this, leaveHost(), [](const Problem &) {}); // it runs on, and yet sends nothing
    });
}

void SdkHostDriver::note(const QString &line) const { qInfo().noquote() << "[SdkHostDriver]" << id() + ":" << line; }

// Each operation may have to wait for the host's end, or open the camera first.
CameraTimeouts SdkHostDriver::timeouts() const {
    // With the default limits a capture gets 45 + 15 = 60 s.
    return {.open = 40s, .prepare = 20s, .capture = limits_.photo + 15s, .listing = 40s};
}

// Talking to the host

QCoro::Task<SdkHostProcess::Answer> SdkHostDriver::ask(QString command, QJsonObject parameters) {
    const auto limit = command == "capture" ? limits_.photo : limits_.usual;
    // Only "discover" may start the program. A fresh host has no camera open, so other commands
    // fail with notSent when the program has ended.
    const auto start = command == "discover" ? SdkHostProcess::IfNeeded : SdkHostProcess::Never;
    try {
        auto asking = host_.request(command, parameters, limit, start);
        co_return co_await asking;
    } catch (const Problem &problem) {
        note(command + ": " + problem.logged());
        // A refusal comes from a host that still works. After anything else, such as a timeout or
        // the end of the process, its cameras and its open device no longer hold.
        if (problem.code() != SdkHostProcess::refused) forgetHost();
        throw;
    }
}

QCoro::Task<SdkHostProcess::Answer> SdkHostDriver::askAbout(QString deviceKey, QString command,
                                                            QJsonObject parameters) {
    auto opening = connectCamera(deviceKey);
    co_await opening;
    auto asking = ask(command, parameters);
    co_return co_await asking;
}

void SdkHostDriver::forgetHost() {
    claim_.reset();
    knowsCameras_ = sendsFrames_ = false;
    openDevice_.clear();
    openBody_.reset();
}

QCoro::Task<> SdkHostDriver::leaveHost() {
    // forgetHost() drops claim_, but the program may keep the camera until resetSession() is
    // through. This copy keeps the maker claimed until then.
    const MakerClaims::Claim untilItHasEnded = claim_;
    forgetHost();
    auto ending = host_.resetSession();
    co_await ending;
}

QCoro::Task<> SdkHostDriver::validated() {
    if (!validation_) {
        // Stored before it is awaited, so callers that come meanwhile share this one check, and
        // only the first of them reports a refusal.
        validation_.emplace(async::inWorker([package = package_] { package.validate(); }));
        const QFuture<void> outcome = validation_->future();
        try {
            co_await outcome;
        } catch (const std::exception &error) {
            // mayHave() reads the stopped timer as a refusal: from here on it leaves all devices
            // to others.
            searching_.stop();
            emit packageRefused(Problem::of(error).text());
        }
    }
    // The first caller awaits the outcome a second time, which throws the refusal for it just as
    // for later callers.
    const QFuture<void> outcome = validation_->future();
    co_await outcome;
}

// The list

bool SdkHostDriver::mayHave(const UsbDevice &device) const {
    const bool isRefused = !searching_.isActive();
    if (device.vendorId != maker().usbVendor || isRefused) return false;
    // A body that the host was asked about counts only if it turned out to be the host's. One that
    // it was not asked about yet may still be, unless the maker is taken.
    return has(asked_, device) ? has(own_, device) : !claims_.isTaken(maker().name, id());
}

QCoro::Task<CameraList> SdkHostDriver::listDevices() {
    auto searching = search();
    co_await searching;
    co_return CameraList(devices_);
}

QCoro::Task<CameraList> SdkHostDriver::discover() {
    auto leaving = leaveHost();
    co_await leaving;
    shot_ = Shot::None;
    // With asked_ empty, the bodies on the bus look new to searchNow(), so the host is asked at
    // once, even shortly after an attempt in vain. It needs shot_ back at None too, or a shot
    // still marked as Sent would end the search early.
    asked_.clear();
    own_.clear();
    setList({});
    auto listing = listDevices();
    co_return co_await listing;
}

QCoro::Task<> SdkHostDriver::search() {
    auto turn = turns_.run([this] { return searchNow(); });
    co_await turn;
}

QCoro::Task<> SdkHostDriver::searchNow() {
    // The worker gets copies, so it touches no member while the driver goes on.
    auto looking =
        async::inWorker([devices = usbDevices_, vendor = maker().usbVendor] { return bodiesOf(vendor, devices); });
    bodies_ = co_await looking;
    if (shot_ == Shot::Sent) co_return; // the host itself tells how it ends
    std::erase_if(own_, [this](const UsbDevice &body) { return !has(bodies_, body); });
    // Where the open body is known, its loss ends the session even if other bodies remain. Where
    // it is not, only the loss of all of them does.
    const bool isGone = own_.empty() || (openBody_ && !has(own_, *openBody_));
    if (isGone && knowsCameras_) {
        auto leaving = leaveHost();
        co_await leaving;
        live_.end();
    }
    if (own_.empty()) setList({});
    // If one body was asked about without success, bodies_ equals asked_ and the ticks do nothing
    // for 30 s, or 10 s after a failure. Plugging in a second one makes the two differ, and the
    // host is asked at the next tick. Bodies that the host does have are asked about again at each
    // tick while no camera is open.
    const bool isInVain = own_.empty() && bodies_ == asked_ && !asksAgain_.hasExpired();
    const bool isBusy = !openDevice_.isEmpty() || claims_.isTaken(maker().name, id()); // one thing at a time
    if (bodies_.empty() || isInVain || isBusy) co_return;
    auto asking = askForCameras();
    co_await asking;
}

QCoro::Task<> SdkHostDriver::askForCameras() {
    // This claim ends with the call. openNow() takes the one that lasts as long as the camera is
    // open.
    const MakerClaims::Claim claim = claims_.claim(maker().name, id());
    const Bodies asked = bodies_;
    CameraList found;
    std::exception_ptr failure;
    try {
        auto validating = validated();
        co_await validating;
        auto asking = ask("discover");
        const Answer answer = co_await asking;
        found = readCameras(answer.result);
        knowsCameras_ = true;
    } catch (const std::exception &) {
        // A catch block can't contain co_await, so the failure is kept, the host is left first,
        // and the exception goes on at the end, when the lists are in order.
        failure = std::current_exception();
    }
    asksAgain_.setRemainingTime(failure ? afterFailure : afterNone);
    if (found.empty()) {
        auto leaving = leaveHost();
        co_await leaving;
    }
    asked_ = asked;
    // Without cameras, as after a failure, own_ becomes empty and mayHave() gives the bodies to
    // others. After an unconfirmed shot it stays as it was, and so does the list.
    if (!found.empty() || shot_ != Shot::Unconfirmed) { // nobody else may shoot in its place then
        own_ = hostedBodies(found, asked);
        // Only with one camera and one body is it certain whose serial number and port these are.
        if (found.size() == 1 && own_.size() == 1) // the host tells no serial numbers
            found[0].body =
                bodyOf(maker().name, QString::fromStdString(own_[0].serial), QString::fromStdString(own_[0].port));
        setList(found);
    }
    emit bodiesDecided();
    if (failure) std::rethrow_exception(failure);
}

CameraList SdkHostDriver::readCameras(const QJsonObject &answer) const {
    CameraList cameras;
    for (const QJsonValue &entry : json::array(answer, u"devices")) {
        const QJsonObject fields = entry.toObject();
        const QString model = json::text(fields, u"model");
        if (!json::flag(fields, u"available") || (maker().name == "Nikon" && isNikonDModel(model))) continue;
        CameraDescriptor camera;
        // The host's number 3 becomes "nikon_sdk:3", and openNow() takes it back from behind the
        // colon.
        camera.id = id() + ':' + QString::number(json::integer(fields, u"id"));
        camera.name = camera.model = model;
        camera.manufacturer = maker().name;
        cameras.push_back(camera);
    }
    return cameras;
}

void SdkHostDriver::setList(const CameraList &cameras) {
    // The new list is in place before the signal, so a receiver that asks for it gets the same
    // one. An equal list causes no signal.
    if (std::exchange(devices_, cameras) != cameras) emit devicesChanged(cameras);
}

// The session

QCoro::Task<> SdkHostDriver::connectCamera(QString deviceKey) {
    if (!serves(deviceKey)) throw Problem("设备不属于此SDK驱动");
    if (openDevice_ == deviceKey) co_return;
    auto turn = turns_.run([this, deviceKey] { return openNow(deviceKey); });
    co_await turn;
}

QCoro::Task<> SdkHostDriver::openNow(QString deviceKey) {
    // Asked again in its turn, because an earlier one may have opened this camera while this call
    // waited.
    if (openDevice_ == deviceKey) co_return;
    // After the host was left, the list may still show cameras that a new host doesn't know.
    // "open" doesn't start the program either, so "discover" has to come first.
    if (!knowsCameras_ && !bodies_.empty()) {
        auto asking = askForCameras();
        co_await asking;
    }
    if (!findCamera(devices_, deviceKey)) throw Problem("相机没有连接，请检查电源和数据线", "DEVICE_LOST", deviceKey);
    claim_ = claims_.claim(maker().name, id());
    std::exception_ptr failure;
    try {
        if (!openDevice_.isEmpty()) {
            // Cleared before "close" is asked, so the old camera doesn't count as open whatever
            // comes of it. A failure here ends the host like one of "open".
            openDevice_.clear();
            sendsFrames_ = false;
            auto closing = ask("close");
            co_await closing;
        }
        auto opening = ask("open", {{"device", deviceKey.section(':', 1).toInt()}});
        co_await opening;
        openDevice_ = deviceKey;
        if (own_.size() == 1) openBody_ = own_[0];
    } catch (const std::exception &) {
        failure = std::current_exception();
    }
    if (!failure) co_return;
    auto leaving = leaveHost();
    co_await leaving;
    std::rethrow_exception(failure);
}

QCoro::Task<> SdkHostDriver::disconnectCamera(QString deviceKey) {
    if (openDevice_ != deviceKey) co_return;
    auto leaving = leaveHost();
    co_await leaving;
    live_.end();
}

QCoro::Task<> SdkHostDriver::rebuild(QString) { return leaveHost(); }

// The live picture

std::unique_ptr<LiveFrames> SdkHostDriver::liveViewFrames(const QString &deviceKey) { return live_.listen(deviceKey); }

QCoro::Task<QByteArray> SdkHostDriver::fetchFrame(QString deviceKey) {
    auto opening = connectCamera(deviceKey);
    co_await opening;
    // The first picture after an opening or a shot comes from "startPreview", later ones from
    // "frame".
    auto asking = ask(std::exchange(sendsFrames_, true) ? "frame" : "startPreview");
    const Answer answer = co_await asking;
    co_return QByteArray(answer.picture());
}

// The shot

QCoro::Task<> SdkHostDriver::prepareCapture(QString deviceKey) { return discarded(askAbout(deviceKey, "prepare")); }

QCoro::Task<QByteArray> SdkHostDriver::capture(QString deviceKey, ShotWish) {
    if (shot_ != Shot::None)
        throw Problem("上一张照片尚未确认完成，请核对照片后手动刷新设备；未重复触发快门", "PHOTO_UNCONFIRMED");
    // A failure in this state can't have fired the shutter, so it leads back to None and the
    // person may try again.
    shot_ = Shot::Opening;
    live_.pause();
    const auto end = qScopeGuard([this] {
        sendsFrames_ = false; // the shot has ended its live view
        live_.resume();
    });
    try {
        auto opening = connectCamera(deviceKey);
        co_await opening;
        // Set before the command goes out: from here on an exception may mean that the shutter has
        // fired.
        shot_ = Shot::Sent;
        auto shooting = ask("capture");
        const Answer answer = co_await shooting;
        // Throws if the picture is missing or cut off, while shot_ is still Sent, so such a shot
        // ends as unconfirmed.
        QByteArray photo = answer.picture();
        shot_ = Shot::None;
        co_return std::move(photo);
    } catch (const std::exception &error) {
        // Even a refusal may come after the shutter. Only notSent tells that the command never
        // reached the host.
        const bool mayHaveFired = shot_ == Shot::Sent && Problem::of(error).code() != SdkHostProcess::notSent;
        shot_ = mayHaveFired ? Shot::Unconfirmed : Shot::None;
        throw;
    }
}

// The settings

QCoro::Task<QList<BrandParam>> SdkHostDriver::parameters(QString deviceKey) {
    auto asking = askAbout(deviceKey, "parameters");
    const Answer answer = co_await asking;
    QList<BrandParam> params;
    for (const QJsonValue &param : json::array(answer.result, u"parameters"))
        params << readParam(param.toObject());
    co_return std::move(params);
}

QCoro::Task<BrandParam> SdkHostDriver::setParameter(QString deviceKey, QString name, qint64 value) {
    auto reading = parameters(deviceKey);
    const QList<BrandParam> params = co_await reading;
    // A name that the camera doesn't list is turned down before anything is written to it.
    if (std::ranges::find(params, name, &BrandParam::name) == params.end()) throw Problem("相机未提供此参数");
    auto writing = askAbout(deviceKey, "setParameter", {{"name", name}, {"value", value}});
    const Answer answer = co_await writing;
    BrandParam now = readParam(answer.result);
    // Goes by the value in the host's answer: if 400 was wished and it reports 200, the change
    // counts as not applied.
    if (now.current != value) throw Problem("相机参数写入未通过读回确认", notApplied);
    co_return std::move(now);
}
