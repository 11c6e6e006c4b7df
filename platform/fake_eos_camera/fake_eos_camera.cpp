/*
 * Plays the camera at the far end of a cable. What the computer asks is posted to the camera's
 * queue, where a scripted fault may delay, replace, halve or swallow the answer; otherwise the
 * body works it out. Each cable has its own flag for being pulled, looked at again after a delay,
 * so work begun on an old cable ends there. Faults and trace are shared between threads under one
 * mutex, while the body is left to the queue once the constructor is through. Opening and closing
 * are answered on the GUI thread, commands on the queue.
 */
#include "platform/fake_eos_camera/fake_eos_camera.h"

#include "platform/ptp_usb/ptp_container.h"

#include <QCoreApplication>
#include <QtEndian>

namespace {

void onGuiThread(std::function<void()> work) {
    // Without an application there is no thread to answer on, and the work is dropped.
    if (QCoreApplication *application = QCoreApplication::instance())
        QMetaObject::invokeMethod(application, std::move(work), Qt::QueuedConnection);
}

quint32 wordAt(const QByteArray &bytes, qsizetype offset) {
    // The caller must make sure that four bytes are there.
    return qFromLittleEndian<quint32>(bytes.constData() + offset);
}

QString describe(quint16 operation, const QList<quint32> &parameters, const QByteArray &dataOut) {
    // In a write of 12 bytes the property's code stands at byte 4 and its value at byte 8. Any
    // other size is described by the command's parameters.
    if (operation == 0x9110 && dataOut.size() == 12)
        return QString("%1 = %2").arg(QString::number(wordAt(dataOut, 4), 16).toUpper()).arg(wordAt(dataOut, 8));
    QStringList values;
    for (const quint32 parameter : parameters)
        values << QString::number(parameter);
    return QString::number(operation, 16).toUpper() + (values.isEmpty() ? "" : " [" + values.join(", ") + "]");
}

} // namespace

// What the computer sees of the camera until somebody pulls the plug.
class FakeEosCamera::Cable : public PtpCameraDevice, public std::enable_shared_from_this<Cable> {
public:
    // Holds the camera by reference only, so the camera must outlive every use of the cable, even
    // of one that has been pulled.
    explicit Cable(FakeEosCamera &camera) : camera_(camera) {}

    QString name() const override {
        const Setup &setup = camera_.setup_;
        // Once a session has opened, the second name stays, through unplugging too: wasOpened_
        // isn't set back.
        return camera_.wasOpened_ && !setup.nameOnceOpened.isEmpty() ? setup.nameOnceOpened : setup.name;
    }
    QString uuid() const override { return camera_.setup_.uuid; }
    PtpCameraIdentity identity() const override { return {0x04A9, 0x32F1, camera_.setup_.uuid, "1-1"}; }

    void openSession(Done done) override {
        // The work shares ownership of the cable, so its flag can still be read after the computer
        // has let go of the device.
        later([cable = shared_from_this(), done] { cable->camera_.openSession(cable, done); });
    }
    void closeSession(Done done) override {
        later([cable = shared_from_this(), done] { cable->camera_.closeSession(cable, done); });
    }
    void sendCommand(const QByteArray &command, const QByteArray &dataOut, Answered answered) override {
        later([cable = shared_from_this(), command, dataOut, answered] {
            cable->camera_.receive(cable, command, dataOut, answered);
        });
    }

    // Set by unplug() while the queue may be reading it, hence atomic. It doesn't go back:
    // plugging in again makes another cable.
    std::atomic<bool> pulled = false;

private:
    void later(SerialQueue::Work work) { camera_.queue_.post(std::move(work)); }

    FakeEosCamera &camera_;
};

FakeEosCamera::FakeEosCamera(Setup setup)
    : setup_(std::move(setup)), faults_(setup_.faults),
      body_(FakeEosPictures(setup_.photoFolder, setup_.firstNumber, setup_.film), setup_.pace) {
    // Nothing has been posted yet, so the body may still be touched from this thread.
    body_.setLight(setup_.light);
    queue_.post([this] { body_.switchOn(); });
}

PtpCamera FakeEosCamera::plug() {
    // Posts the power cycle, if there was a cable, ahead of whatever the new cable will send.
    unplug();
    const auto cable = std::make_shared<Cable>(*this);
    cable_ = cable;
    return cable;
}

void FakeEosCamera::unplug() {
    const auto cable = cable_.lock();
    // The exchange lets only one call per cable go on, so the body is power-cycled once for each
    // pull.
    if (!cable || cable->pulled.exchange(true)) return;
    cable_.reset();
    queue_.post([this] {
        sessionOpen_ = false;
        body_.powerCycle();
    });
}

void FakeEosCamera::addFault(const FakeEosFault &fault) {
    const std::lock_guard lock(mutex_);
    faults_ << fault;
}

void FakeEosCamera::clearFaults() {
    const std::lock_guard lock(mutex_);
    faults_.clear();
}

QStringList FakeEosCamera::trace() const {
    const std::lock_guard lock(mutex_);
    return trace_;
}

void FakeEosCamera::clearTrace() {
    const std::lock_guard lock(mutex_);
    trace_.clear();
}

std::optional<FakeEosFault> FakeEosCamera::nextFault(quint32 step) {
    const std::lock_guard lock(mutex_);
    // Finding a fault also counts it down, so each step may ask only once.
    return takeFault(faults_, step);
}

void FakeEosCamera::pull(int replugAfterMs) {
    if (onPulled) onPulled(replugAfterMs);
}

void FakeEosCamera::openSession(const std::shared_ptr<Cable> &cable, const PtpCameraDevice::Done &done) {
    const auto fault = nextFault(FakeEosFault::OpenSession);
    // This only asks for the pull, which may happen on another thread a moment later. The opening
    // goes on meanwhile, and the check after the delay stops it if the plug is out by then.
    if (fault && fault->action == FakeEosFault::Unplug) pull(fault->value);
    if (cable->pulled || (fault && fault->action == FakeEosFault::Silent)) return;
    const bool refused = fault && fault->action == FakeEosFault::Answer;
    // A scripted delay replaces the usual 100 ms, and the pace applies to both: at 0.5, 100
    // becomes 50.
    const auto delay = paced(fault && fault->action == FakeEosFault::Delay ? fault->value : 100);
    // Keeps closeSession() waiting and isFree() false until the delay is over.
    ++openings_;
    queue_.postAfter(delay, [this, cable, done, refused] {
        --openings_;
        if (cable->pulled) return;
        if (!refused) {
            sessionOpen_ = wasOpened_ = true;
            sessionForgotten_ = false;
        }
        onGuiThread([done, refused] { done(refused ? "相机拒绝打开会话" : ""); });
    });
}

void FakeEosCamera::closeSession(const std::shared_ptr<Cable> &cable, const PtpCameraDevice::Done &done) {
    // Tried again before a fault is looked up, so a close that waits several rounds uses up only
    // one.
    if (openings_ > 0) // one thing after another
        return queue_.postAfter(paced(10), [this, cable, done] { closeSession(cable, done); });
    const auto fault = nextFault(FakeEosFault::CloseSession);
    if (cable->pulled || (fault && fault->action == FakeEosFault::Silent)) return;
    const bool refused = fault && fault->action == FakeEosFault::Answer;
    // After a refusal the session stays open and commands are still obeyed.
    if (!refused) sessionOpen_ = false;
    onGuiThread([done, refused] { done(refused ? "相机拒绝关闭会话" : ""); });
}

void FakeEosCamera::receive(const std::shared_ptr<Cable> &cable, const QByteArray &command, const QByteArray &dataOut,
                            const PtpCameraDevice::Answered &answered) {
    // A PTP container starts with 12 bytes, the operation at byte 6, and parameters of four bytes
    // follow. A command of 20 bytes has two.
    const quint16 operation = qFromLittleEndian<quint16>(command.constData() + 6);
    QList<quint32> parameters;
    for (qsizetype offset = 12; offset + 4 <= command.size(); offset += 4)
        parameters << wordAt(command, offset);
    {
        // Held for this block only: nextFault() locks the same mutex, which can't be locked twice
        // by one thread.
        const std::lock_guard lock(mutex_);
        // The older half goes, so a long trace lacks its beginning.
        if (trace_.size() == 100'000) trace_.remove(0, 50'000); // live view adds thousands a minute
        trace_ << describe(operation, parameters, dataOut);
    }
    const bool writesProperty = operation == 0x9110 && dataOut.size() == 12;
    // A property write is looked up by the property's code instead of 0x9110, so a script can hit
    // one property and spare the others.
    const auto fault = nextFault(writesProperty ? wordAt(dataOut, 4) : operation);
    const auto action = fault ? fault->action : FakeEosFault::Delay;
    // Pulled or silent, the command gets no answer at all, and whoever sent it has to stop waiting
    // by itself.
    if (action == FakeEosFault::Unplug) return pull(fault->value);
    if (action == FakeEosFault::Silent) return;

    // The upper bound is excluded, so this is 5 to 30 ms; a scripted delay of 200 makes it 205 to
    // 230 at a pace of 1. The generator's seed is fixed, so its numbers come in the same order
    // each time.
    auto delay = paced(random_.bounded(5, 31));
    if (fault && action == FakeEosFault::Delay) delay += paced(fault->value);
    queue_.postAfter(delay, [=, this] {
        // The session may have ended during the delay. The command is answered then, but doesn't
        // reach the body.
        if (cable->pulled || !sessionOpen_) return answered(PtpReply::sessionEnded());
        // Before obey(), so that the step already meets the changed light or dial.
        if (fault) body_.undergo(*fault);
        auto answer = action == FakeEosFault::Answer ? FakeEosBody::Answer{quint16(fault->value)}
                                                     : obey(operation, parameters, dataOut);
        if (action == FakeEosFault::Short) answer.data.truncate(answer.data.size() / 2);
        // Built as a command that carries the answer's code, then turned into a response by the
        // type at byte 4.
        PtpBytes response = ptpCommand(answer.code, 1);
        response[4] = PtpContainer::Response;
        answered({answer.data, {reinterpret_cast<const char *>(response.data()), qsizetype(response.size())}, {}});
    });
}

FakeEosBody::Answer FakeEosCamera::obey(quint16 operation, const QList<quint32> &parameters,
                                        const QByteArray &dataOut) {
    // sessionOpen_ is still true here; only a successful new opening ends the refusals.
    if (sessionForgotten_) return {PtpCode::SessionNotOpen};
    // Parameter 1 presses halfway; any other, or none, counts as a full press.
    const bool fullPress = operation == 0x9128 && parameters.value(0) != 1;
    const bool focusStart = operation == 0x9154 || (operation == 0x9128 && !fullPress);
    if (fullPress)
        if (const auto fault = nextFault(FakeEosFault::Notice)) {
            // The fault is taken at the press, before there is a photo to announce, and left with
            // the body for the coming shot.
            body_.undergo(*fault);
            body_.setNextNotice(*fault);
        }
    if (focusStart)
        if (const auto fault = nextFault(FakeEosFault::Focus)) body_.setNextFocus(quint8(fault->value));
    return body_.handle(operation, parameters, dataOut);
}
