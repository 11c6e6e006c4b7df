#include "base/wait.h"
#include "cameras/camera_command_actor.h"

#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;
using camera::LinkState;

namespace {

// A camera that does what the test says: each operation takes `delay`, or fails once.
class PlayedHost : public CameraHost {
public:
    struct Script {
        std::map<QString, std::chrono::milliseconds> delays;
        std::map<QString, QString> failures; // once each
        QStringList calls;
        int running = 0, mostRunning = 0, photos = 0;
        bool present = true;
        bool sendsFrames = true;
        PlayedHost *host = nullptr;
    };
    explicit PlayedHost(Script &script) : script_(script) { script.host = this; }

    QString kind() const override { return "played"; }
    QCoro::Task<> open() override { return play("open"); }
    QCoro::Task<> close() override { return play("close"); }
    QCoro::Task<> rebuild() override { return play("rebuild"); }
    QCoro::Task<> prepare(CommandContext) override { return play("prepare"); }
    QCoro::Task<> stopPreview() override { return play("stop"); }
    bool isPresent() const override { return script_.present; }
    std::unique_ptr<LiveFrames> startPreview() override {
        auto frames = std::make_unique<LiveFrames>();
        script_.calls << "preview";
        if (script_.sendsFrames) QTimer::singleShot(0, frames.get(), [f = frames.get()] { emit f->frame("jpeg"); });
        return frames;
    }
    QCoro::Task<QByteArray> capture(CommandContext) override {
        auto shot = play("capture");
        co_await shot;
        co_return QByteArray::number(++script_.photos);
    }
    void setPresent(bool present) {
        script_.present = present;
        if (present)
            emit found();
        else
            emit lost(CameraError("DEVICE_LOST", camera::ErrorKind::connectionLost, "runtime", true, "相机已断开"));
    }

private:
    QCoro::Task<> play(QString name) {
        script_.calls << name;
        script_.mostRunning = std::max(script_.mostRunning, ++script_.running);
        const auto end = qScopeGuard([this] { --script_.running; });
        const auto delay = script_.delays[name];
        co_await QCoro::sleepFor(delay);
        if (!script_.present) throw Problem("相机不在");
        if (const auto failure = script_.failures.extract(name))
            throw std::runtime_error(failure.mapped().toStdString());
    }
    Script &script_;
};

class Actor : public testing::Test {
protected:
    void TearDown() override { EXPECT_TRUE(async::finishAll(10s)); }

    bool reaches(LinkState state) {
        return QTest::qWaitFor([&] { return actor.state() == state; }, 10000);
    }
    template <class T>
    QString codeOf(QCoro::Task<T> task) {
        try {
            async::wait(std::move(task));
        } catch (const CameraError &error) {
            return error.code;
        }
        return "ok";
    }

    PlayedHost::Script script;
    HostLease leases;
    const CameraTimeouts quick{.open = 200ms,
                               .close = 200ms,
                               .previewStart = 200ms,
                               .previewStop = 200ms,
                               .prepare = 50ms,
                               .capture = 50ms,
                               .rebuild = 200ms,
                               .retry = 5ms};
    CameraCommandActor actor{"played:1", std::make_unique<PlayedHost>(script), leases, quick};
};

} // namespace

TEST_F(Actor, CommandsRunOneAfterAnotherAndPressesShareAPhoto) {
    EXPECT_EQ(codeOf(actor.startPreview()), "INVALID_STATE");
    async::wait(actor.ensureConnected());
    async::wait(actor.startPreview());
    EXPECT_EQ(actor.state(), LinkState::liveView);
    script.delays["capture"] = 5ms;

    const async::Shared<void> warmUp(actor.prepareCapture());
    const async::Shared<QByteArray> one(actor.capture());
    EXPECT_EQ(async::wait(actor.capture()), "1");
    EXPECT_EQ(one.future().result(), "1");
    EXPECT_EQ(actor.state(), LinkState::liveView);
    EXPECT_EQ(script.mostRunning, 1);
    EXPECT_EQ(script.photos, 1);

    const async::Shared<QByteArray> named(actor.capture("press 1"));
    EXPECT_EQ(codeOf(actor.capture("press 2")), "CAPTURE_BUSY");
    EXPECT_EQ(async::wait(actor.capture("press 1")), "2");
}

TEST_F(Actor, ASilentCameraIsConnectedAnewWithoutOverlap) {
    async::wait(actor.ensureConnected());
    script.delays["capture"] = 150ms; // three times its limit
    EXPECT_EQ(codeOf(actor.capture()), "TIMEOUT");
    EXPECT_EQ(script.running, 1); // it still works on it
    EXPECT_EQ(actor.state(), LinkState::reconnecting);
    ASSERT_TRUE(reaches(LinkState::connected));
    EXPECT_EQ(script.mostRunning, 1);
    EXPECT_EQ(script.calls, (QStringList{"open", "capture", "close", "rebuild", "open"}));

    script.delays.clear();
    EXPECT_EQ(async::wait(actor.capture()), "2"); // the late photo was refused
}

TEST_F(Actor, ACameraPulledDuringItsPictureShowsItAgainWhenItIsBack) {
    async::wait(actor.ensureConnected());
    async::wait(actor.startPreview());
    script.host->setPresent(false);
    ASSERT_TRUE(reaches(LinkState::reconnecting));
    EXPECT_NE(codeOf(actor.ensureConnected()), "ok"); // tells at once, and goes on waiting for the camera
    script.host->setPresent(true);
    EXPECT_TRUE(reaches(LinkState::liveView));
}

TEST_F(Actor, ACableThatSlipsCostsNoShot) {
    async::wait(actor.ensureConnected());
    script.delays["close"] = 20ms;
    script.host->setPresent(false);
    script.host->setPresent(true);
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
    EXPECT_EQ(codeOf(actor.capture()), "ok");
}

// Guests may use another camera by then, whose place it would take.
TEST_F(Actor, ACameraWithoutAPictureWaitsUntilSomebodyNeedsIt) {
    async::wait(actor.ensureConnected());
    script.host->setPresent(false);
    ASSERT_TRUE(reaches(LinkState::reconnecting));
    script.host->setPresent(true);
    EXPECT_TRUE(reaches(LinkState::disconnected));
    EXPECT_EQ(script.calls.count("open"), 1);

    script.delays["open"] = 20ms;
    script.failures["open"] = "相机没有回答";
    const async::Shared<void> opening(actor.ensureConnected());
    script.host->setPresent(false);
    script.host->setPresent(true); // before the opening has failed
    ASSERT_TRUE(reaches(LinkState::reconnecting));
    EXPECT_TRUE(reaches(LinkState::disconnected));
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
}

TEST_F(Actor, ACameraPulledDuringItsRecoveryIsFreeWhenItIsBack) {
    async::wait(actor.ensureConnected());
    script.delays["rebuild"] = 20ms;
    const async::Shared<void> recovery(actor.recover());
    script.host->setPresent(false);
    ASSERT_TRUE(reaches(LinkState::error));
    script.host->setPresent(true);
    EXPECT_TRUE(reaches(LinkState::disconnected));
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
}

TEST_F(Actor, GivesUpAfterThreeAttemptsUntilSomebodyAsks) {
    async::wait(actor.ensureConnected());
    script.present = false;
    EXPECT_EQ(codeOf(actor.recover()), "CLOSE_UNCONFIRMED"); // nobody else may take it
    EXPECT_THROW(leases.checkHeld("played:1", "another"), HostLeaseConflict);
    EXPECT_EQ(actor.state(), LinkState::error);
    script.present = true;
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
}

TEST_F(Actor, APreviewWithoutAPictureFails) {
    async::wait(actor.ensureConnected());
    script.sendsFrames = false;
    EXPECT_EQ(codeOf(actor.startPreview()), "TIMEOUT");
    script.sendsFrames = true;
    ASSERT_TRUE(reaches(LinkState::connected));
    EXPECT_EQ(codeOf(actor.startPreview()), "ok");
}

// Whatever happens to the camera in whatever order: one command at a time, no photo twice, and a working camera after.
TEST_F(Actor, SurvivesAnythingInAnyOrder) {
    std::mt19937 random(7);
    const auto chance = [&](int percent) { return int(random() % 100) < percent; };
    const QStringList operations{"open", "close", "prepare", "capture", "stop"};
    const int rounds = qEnvironmentVariableIntValue("CAMERA_WALK_ROUNDS") ?: 60;
    QSet<QByteArray> photos;
    for (int round = 0; round < rounds; ++round) {
        const QString operation = operations[random() % operations.size()];
        if (chance(20)) script.failures[operation] = chance(50) ? "busy" : "rc=-1";
        script.delays[operation] = std::chrono::milliseconds(chance(20) ? 80 : random() % 4);
        if (chance(10)) script.host->setPresent(!script.present);
        script.sendsFrames = chance(90);
        if (chance(90)) codeOf(actor.ensureConnected());
        const async::Shared<void> preview(chance(50) ? actor.startPreview() : actor.stopPreview());
        if (chance(50)) codeOf(actor.prepareCapture());
        try {
            const QByteArray photo = async::wait(actor.capture());
            EXPECT_FALSE(photos.contains(photo)) << photo.constData();
            photos << photo;
        } catch (const CameraError &) {
        }
        ASSERT_LE(script.mostRunning, 1);
    }
    EXPECT_GT(photos.size(), rounds / 8);
    script.delays.clear();
    script.failures.clear();
    script.sendsFrames = true;
    if (!script.present) script.host->setPresent(true);
    EXPECT_TRUE(QTest::qWaitFor([&] { return codeOf(actor.ensureConnected()) == "ok"; }, 10000));
    EXPECT_TRUE(QTest::qWaitFor([&] { return codeOf(actor.capture()) == "ok"; }, 10000));
}
