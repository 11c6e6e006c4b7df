/*
 * Speaks PTP with one USB camera, doing the slow transfers on a queue so that the GUI thread never
 * waits for them. The public requests post tasks, and only these touch pipe_ and rule_, so those
 * need no lock; name and identity are read from outside and have nameMutex_. Commands work only
 * between a successful openSession and the next closeSession. Running transfers look at gone_ and
 * latestRequest_ to learn that they are no longer wanted.
 */
#include "platform/ptp_cameras/usb_ptp_camera.h"

#include "platform/ptp_usb/ptp_device_info.h"

#include <QCoreApplication>
#include <QRegularExpression>

using namespace std::chrono_literals;

namespace {

constexpr uint16_t getDeviceInfo = 0x1001;
constexpr uint16_t openSessionOperation = 0x1002;
constexpr uint16_t closeSessionOperation = 0x1003;

// How often a silent transfer looks whether it is still wanted.
constexpr auto slice = 200ms;

void onGuiThread(std::function<void()> work) {
    // Queued even when called on the GUI thread, so a callback never runs inside the request that
    // caused it.
    QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(work), Qt::QueuedConnection);
}

QByteArray toByteArray(const PtpBytes &bytes) {
    return {reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size())};
}

PtpView view(const QByteArray &bytes) {
    return {reinterpret_cast<const uint8_t *>(bytes.constData()), size_t(bytes.size())};
}

// A name without a model, or one that EOS cameras have in other countries.
bool mayBeEos(const QString &usbName) {
    // "Canon Digital Camera" matches by its end and "Canon EOS R100" by EOS, but "Canon PowerShot
    // A520" doesn't match.
    static const QRegularExpression eos("Camera$|EOS|Rebel|Kiss", QRegularExpression::CaseInsensitiveOption);
    return usbName.contains(eos);
}

} // namespace

UsbPtpCamera::UsbPtpCamera(QString uuid, PtpCameraIdentity identity, Claim claim)
    : uuid_(std::move(uuid)), claim_(std::move(claim)), identity_(std::move(identity)) {}

// Ends the wait of a running transfer at its next look, and lets waiting tasks pass without
// talking to the camera.
UsbPtpCamera::~UsbPtpCamera() { gone_ = true; }

void UsbPtpCamera::identify(const QString &usbName, std::function<void()> done) {
    queue_.post([this, usbName, done = std::move(done)] {
        std::optional<QString> model;
        // The system may still be giving out the right to open it.
        for (int attempt = 0; attempt < 5 && !model && !gone_; ++attempt) {
            if (attempt) std::this_thread::sleep_for(300ms);
            model = askModel();
        }
        QString name = model.value_or(QString());
        // As an EOS camera it can be chosen, and the operator reads what is wrong.
        if (isUnidentified_ && !usbName.contains("EOS") && mayBeEos(usbName)) name = "Canon EOS 相机";
        setName(name.isEmpty() ? usbName : name);
        onGuiThread(done);
    });
}

PtpCameraIdentity UsbPtpCamera::identity() const {
    const std::lock_guard lock(nameMutex_);
    return identity_;
}

QString UsbPtpCamera::name() const {
    const std::lock_guard lock(nameMutex_);
    return name_;
}

void UsbPtpCamera::setName(const QString &name) {
    const std::lock_guard lock(nameMutex_);
    name_ = name;
}

// Gives the model, an empty string if the device has no PTP interface, or nothing if asking again
// may help. The pipe is held only for the question, so that other programs can use the camera
// afterwards.
std::optional<QString> UsbPtpCamera::askModel() try {
    isUnidentified_ = false;
    claimAnew();
    const auto model = readModel();
    // Needs the pipe, so it comes before the reset. A still-image device that stays silent is
    // remembered, and open() asks it again.
    isUnidentified_ = !model && pipe_->endpoints().isStillImage;
    pipe_.reset();
    return model;
} catch (const NoPtpInterface &) {
    return QString();
} catch (const PtpCameraTaken &) {
    isUnidentified_ = true;
    return {};
} catch (const std::exception &error) {
    qWarning("[ptp_cameras] can't ask the camera for its name: %s", error.what());
    return {};
}

// PTP allows this question without a session, so it serves both before and after opening one.
std::optional<QString> UsbPtpCamera::readModel() {
    const auto answer = transactWithin(1s, getDeviceInfo, {});
    if (!answer.completed) return {};
    const PtpDeviceInfo info = PtpDeviceInfo::parse(answer.data);
    // An empty serial number doesn't replace one that is already known.
    if (!info.serial.empty()) {
        const std::lock_guard lock(nameMutex_);
        identity_.serialNumber = QString::fromStdString(info.serial);
    }
    return QString::fromStdString(info.model);
}

void UsbPtpCamera::openSession(Done done) {
    // Counted here and not in the task: a hanging command ahead in the queue must see the new
    // number to give up, or this task would wait behind it.
    ++latestRequest_;
    queue_.post([this, done = std::move(done)] {
        QString error;
        try {
            open();
        } catch (const std::exception &failure) {
            // Without a pipe, later commands are answered with sessionEnded.
            pipe_.reset();
            error = QString::fromUtf8(failure.what());
        }
        onGuiThread([done, error] { done(error); });
    });
}

void UsbPtpCamera::claimAnew() {
    // Lets go of the old pipe first, so that our own hold can't stand in the way of the new claim.
    pipe_.reset();
    pipe_ = claim_();
    rule_ = pipe_->sessionRule();
}

void UsbPtpCamera::open() {
    claimAnew();
    const uint32_t session = 1;
    const auto answer = transactWithin(10s, openSessionOperation, {&session, 1});
    if (!answer.completed) throw std::runtime_error("相机没有响应");
    // An earlier user, such as a killed program, may have left its session open; it is taken over
    // instead of failing.
    if (answer.code == PtpCode::SessionAlreadyOpen)
        rule_.takeOver();
    else if (!rule_.opens(answer.code))
        throw std::runtime_error("相机拒绝打开会话 (0x" + QByteArray::number(answer.code, 16).toStdString() + ")");
    // Asks for the model only if identify() couldn't get it, and only once, since the flag is
    // cleared here.
    if (!std::exchange(isUnidentified_, false)) return;
    const QString model = readModel().value_or(QString());
    if (!model.isEmpty()) setName(model);
}

void UsbPtpCamera::closeSession(Done done) {
    ++latestRequest_;
    queue_.post([this, done = std::move(done)] {
        // Whatever the camera answers: once released, it is free.
        if (pipe_ && !gone_ && rule_.mayBeClosed()) transactWithin(3s, closeSessionOperation, {});
        pipe_.reset();
        onGuiThread([done] { done({}); });
    });
}

void UsbPtpCamera::sendCommand(const QByteArray &command, const QByteArray &dataOut, Answered answered) {
    // If command 7 hangs and command 8 comes, 7 no longer equals latestRequest_. Its transfer ends
    // at the next look, after about 200 ms, and 8 gets its turn.
    const uint64_t request = ++latestRequest_;
    queue_.post([this, command, dataOut, answered = std::move(answered), request] {
        if (!pipe_ || gone_) return answered(PtpReply::sessionEnded());
        const auto answer =
            transact(PtpContainer::parse(view(command)).code, ptpParameters(view(command)), view(dataOut), request);
        if (answer.completed) return answered({toByteArray(answer.data), toByteArray(answer.response), {}});
        if (gone_) return answered(PtpReply::sessionEnded());
        pipe_->cancelTransaction(rule_.latestTransaction());
        // A command that was replaced gets no answer at all; one that failed by itself is told so.
        if (latestRequest_ == request) answered(PtpReply::noAnswer());
    });
}

PtpAnswer UsbPtpCamera::transact(uint16_t operation, std::span<const uint32_t> parameters, PtpView dataOut,
                                 uint64_t request) {
    return ptpTransact(*pipe_, operation, rule_.nextTransaction(), parameters, dataOut, slice,
                       [this, request] { return !gone_ && latestRequest_ == request; });
}

// Bounded by time and not by latestRequest_, so a command queued behind it can't break off the
// opening or closing of a session. The limit is checked between slices and may be passed by about
// one.
PtpAnswer UsbPtpCamera::transactWithin(std::chrono::seconds limit, uint16_t operation,
                                       std::span<const uint32_t> parameters) {
    const auto deadline = std::chrono::steady_clock::now() + limit;
    auto answer = ptpTransact(*pipe_, operation, rule_.nextTransaction(), parameters, {}, slice,
                              [this, deadline] { return !gone_ && std::chrono::steady_clock::now() < deadline; });
    // It may still be busy with what a killed program had begun.
    if (!answer.completed && !gone_) pipe_->cancelTransaction(rule_.latestTransaction());
    return answer;
}
