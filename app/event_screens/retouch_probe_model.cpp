/*
 * Tests the way of a photo to the retouching program and back, in steps. test() has the folders
 * checked and then emits photoWanted; the page answers with send(), which runs the probe and keeps
 * small pictures of both photos. No step runs while the photo is being chosen. Each step remembers
 * test_ at its start, and cancel() or another configuration raises it, so that a step which finds
 * another number after a wait drops its result and ends with the message already set.
 */
#include "event_screens/retouch_probe_model.h"

#include "photographer/retouch_folders.h"
#include "photos/shared_file.h"
#include "pictures/photo_codec.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPointer>

using namespace std::chrono_literals;

namespace {

// An unreadable photo gives a null image, so a failing preview doesn't fail the test.
QImage smallPicture(const QByteArray &photo) {
    try {
        return decodePhoto(photo, 480);
    } catch (const Problem &) { // the probe says what is wrong with it
        return {};
    }
}

} // namespace

RetouchProbeModel::RetouchProbeModel(PhotographerWatcher &watcher, NoticeService &notices, const LocaleService &locale)
    : watcher_(watcher), notices_(notices), locale_(locale) {}

void RetouchProbeModel::setConfiguration(const EventDraft &draft) {
    const Configuration configuration{draft.retouchProgram, draft.toRetouchFolder, draft.retouchedFolder};
    // Stores the new configuration and compares the former one with it, so a draft changed
    // elsewhere doesn't disturb a running test.
    if (std::exchange(configuration_, configuration) == configuration) return;
    ++test_;
    probe_.cancel();
    // Clearing returned_ also makes hasResult false: pictures from the former folders prove
    // nothing about the new ones.
    sent_ = returned_ = {};
    message_ = isTesting_ ? locale_.text("probe_other_configuration") : QString();
    emit changed();
}

void RetouchProbeModel::test() {
    if (isTesting_) return;
    isTesting_ = true;
    sent_ = returned_ = {};
    message_ = locale_.text("probe_checking");
    emit changed();
    run(check());
}

// Whoever leaves the page takes its question for a photo along.
void RetouchProbeModel::cancel() {
    if (!isTesting_) return;
    ++test_;
    probe_.cancel();
    message_ = locale_.text("probe_cancelled");
    // While a photo is being asked for, no step runs that could end the test, so it ends here.
    // Otherwise the running step does it when it sees the new test_.
    if (std::exchange(isAsking_, false)) end(message_);
}

void RetouchProbeModel::send(const QString &photo) {
    isAsking_ = false;
    if (photo.isEmpty())
        end(locale_.text("probe_no_photo"));
    else
        run(sendPhoto(photo));
}

// Ends the test when its step fails.
void RetouchProbeModel::run(QCoro::Task<> step) {
    async::detach(this, std::move(step), [this, test = test_](const Problem &problem) {
        const QString text = problem.code() == RetouchProbe::cancelled ? locale_.text("probe_cancelled")
                             : problem.code() == RetouchProbe::noAnswer
                                 ? locale_.text("probe_timed_out")
                                 : locale_.text("probe_failed", {{"reason", problem.text()}});
        // After cancel() or another configuration, message_ already holds the reason and must not
        // give way to the failure that this caused.
        end(test == test_ ? text : message_);
    });
}

void RetouchProbeModel::end(const QString &message) {
    isTesting_ = false;
    message_ = message;
    emit changed();
}

QCoro::Task<> RetouchProbeModel::check() {
    const QPointer self = this;
    const int test = test_;
    // The folders are copied into the lambda because it runs in another thread, which must not
    // read the model's fields.
    const auto look = [now = configuration_, inbox = watcher_.inbox()] {
        checkRetouchFolders(now.toRetouch, now.retouched, inbox);
    };
    auto looking = async::withTimeout(async::inOwnThread(look), 10s, "磁盘没有响应");
    co_await looking;
    if (!self) co_return;
    if (test != test_) co_return end(message_);
    isAsking_ = true;
    emit photoWanted();
}

QCoro::Task<> RetouchProbeModel::sendPhoto(QString path) {
    const QPointer self = this;
    const int test = test_;
    const auto read = [path] {
        const QByteArray photo = readPhoto(path);
        return std::pair(photo, smallPicture(photo));
    };
    auto reading = async::inWorker(read);
    const auto [photo, picture] = co_await reading;
    if (!self) co_return;
    if (test != test_) co_return end(message_);
    sent_ = picture;
    // Called by the probe, perhaps after the model has gone or the test is out of date, hence both
    // checks.
    const auto sent = [self, test] {
        if (!self || test != self->test_) return;
        self->message_ = self->locale_.text("probe_waiting");
        emit self->changed();
    };
    auto probing = probe_.run(photo, configuration_.toRetouch, configuration_.retouched, sent);
    // Comes after the probe was started, so that views read isWaiting again together with the sent
    // picture.
    emit changed();
    const RetouchProbe::Result result = co_await probing;
    // Only locals are used between the two waits, so self and test_ are checked once, after the
    // second.
    auto shrinking = async::inWorker([back = result.photo] { return smallPicture(back); });
    const QImage back = co_await shrinking;
    if (!self) co_return;
    if (test != test_) co_return end(message_);
    returned_ = back;
    // Compares the photos' full contents, not the small pictures. The flag keeps its value from an
    // earlier test until here, so it counts only together with hasResult.
    isUnchanged_ = result.photo == photo;
    // The time is divided into seconds with one decimal: a count of 2340 gives "2.3".
    end(locale_.text("probe_passed", {{"seconds", QString::number(result.time.count() / 1000.0, 'f', 1)}}));
}

QString RetouchProbeModel::steps() const {
    // Every program other than pixelCake, an empty one too, gets the second text.
    return locale_.text(configuration_.program == "pixelCake" ? "probe_steps_pixelCake" : "probe_steps_magicMirror");
}

void RetouchProbeModel::copySteps() {
    const QVariantMap folders{{"out", configuration_.toRetouch}, {"back", configuration_.retouched}};
    QGuiApplication::clipboard()->setText(locale_.text("probe_folders", folders) + "\n" + steps());
    notices_.show(locale_.text("probe_steps_copied"), NoticeService::Success, 4s);
}
