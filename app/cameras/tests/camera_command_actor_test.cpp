/*
 * Tests the actor that puts a camera's commands in a row and brings its link back after failures.
 * A played driver carries out the operations with delays, holds and failures that a test sets, and
 * records what was called and how many ran at once. The fixture changes the camera's listing and
 * its answers, then compares error codes, link states, leases and photos. Nearly all of it runs on
 * real time, so short delays serve to place an event in the middle of an operation.
 */
#include "base/wait.h"
#include "cameras/camera_command_actor.h"
#include "cameras/core/camera_op_log.h"
#include "testing/wait.h"

#include <QSignalSpy>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;
using camera::LinkState;

namespace {

// A camera that does what the test says: each operation takes its delay, is held until the test lets go, or fails once.
class PlayedDriver : public CameraDriver {
public:
    // Long enough that no operation runs out of time unless a test lowers its limit, while retries
    // follow almost at once.
    CameraTimeouts limits{.open = 20s, .close = 20s, .prepare = 20s, .capture = 20s, .rebuild = 20s, .retry = 5ms};
    std::map<QString, std::chrono::milliseconds> delays;
    QString held;
    std::map<QString, QString> failures; // once each
    QStringList calls;
    int running = 0, mostRunning = 0, photos = 0;
    bool present = true;

    QString id() const override { return "played"; }
    QString displayName() const override { return "Played"; }
    CameraTimeouts timeouts() const override { return limits; }
    QCoro::Task<CameraList> listDevices() override { co_return CameraList(); }
    QCoro::Task<CameraList> discover() override { co_return CameraList(); }
    QCoro::Task<> connectCamera(QString) override { return play("open"); }
    QCoro::Task<> disconnectCamera(QString) override { return play("close"); }
    QCoro::Task<> rebuild(QString) override { return play("rebuild"); }
    QCoro::Task<> prepareCapture(QString) override { return play("prepare"); }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &) override { return std::make_unique<LiveFrames>(); }
    QCoro::Task<QByteArray> capture(QString, ShotWish) override {
        auto shot = play("capture");
        co_await shot;
        co_return QByteArray::number(++photos);
    }

private:
    QCoro::Task<> play(QString name) {
        calls << name;
        // mostRunning above 1 means that the actor let two operations overlap.
        mostRunning = std::max(mostRunning, ++running);
        // The guard lives as long as the coroutine, so a throw lowers the count too.
        const auto end = qScopeGuard([this] { --running; });
        const auto delay = delays[name];
        co_await QCoro::sleepFor(delay);
        while (held == name) {
            const auto moment = 1ms;
            co_await QCoro::sleepFor(moment);
        }
        // Looked at after the delay and the hold, so a camera pulled in the middle fails the
        // operation already running. A planned failure is not used up by this and waits for a
        // later call.
        if (!present) throw Problem("相机不在");
        // extract() takes the entry out, which is why the next call succeeds.
        if (const auto failure = failures.extract(name)) throw Problem("相机拒绝", failure.mapped());
    }
};

class Actor : public testing::Test {
protected:
    Actor() { setPresent(true); }
    // Work still running refers to the members, so it has to end before they are destroyed.
    void TearDown() override { EXPECT_TRUE(async::finishAll(30s)); }

    bool reaches(LinkState state) {
        return waitFor([&] { return actor.state() == state; });
    }
    // Only a CameraError becomes a code; anything else passes through and fails the test.
    template <class T>
    QString codeOf(QCoro::Task<T> task) {
        try {
            async::wait(std::move(task));
        } catch (const CameraError &error) {
            return error.code();
        }
        return "ok";
    }
    // Changes the listing and the answers together. Tests that need just one of them set
    // camera.present by hand.
    void setPresent(bool present) {
        camera.present = present;
        const CameraDescriptor listed{.id = "played:1", .body = "maker 7"};
        actor.setListed(present ? &listed : nullptr);
    }

    PlayedDriver camera;
    HostLease leases;
    // Declared after the camera and the leases it refers to, so it is destroyed before them.
    CameraCommandActor actor{"played:1", camera, leases};
    QSignalSpy late{&camera, &CameraDriver::photoCameLate};
};

} // namespace

TEST_F(Actor, CommandsRunOneAfterAnotherAndPressesShareAPhoto) {
    EXPECT_EQ(codeOf(actor.capture()), "INVALID_STATE");
    async::wait(actor.ensureConnected());
    camera.delays["capture"] = 5ms;

    // Shared lets these tasks go on while the test queues more behind them.
    const async::Shared<void> warmUp(actor.prepareCapture());
    const async::Shared<QByteArray> one(actor.capture());
    const auto calibrate = [this]() -> QCoro::Task<> {
        auto testShot = camera.capture("played:1", {});
        co_await testShot;
    };
    const async::Shared<void> calibration(actor.perform("calibrate", 20s, calibrate));
    // Pressed after the calibration was queued, yet it gets photo 1, as it joins the waiting shot
    // instead of lining up for a new one.
    EXPECT_EQ(async::wait(actor.capture()), "1");
    EXPECT_EQ(one.future().result(), "1");
    ASSERT_TRUE(waitFor([&] { return calibration.future().isFinished(); }));
    EXPECT_EQ(actor.state(), LinkState::connected);
    EXPECT_EQ(camera.mostRunning, 1);
    // One shared photo and the calibration's own, which also counts up; the next is therefore
    // number 3.
    EXPECT_EQ(camera.photos, 2);

    const async::Shared<QByteArray> named(actor.capture({"press 1"}));
    // A press with another id is refused while the first is under way, but the same id joins it
    // and gets the same photo.
    EXPECT_EQ(codeOf(actor.capture({"press 2"})), "CAPTURE_BUSY");
    EXPECT_EQ(async::wait(actor.capture({"press 1"})), "3");
}

TEST_F(Actor, ASilentCameraIsConnectedAnewWithoutOverlap) {
    async::wait(actor.ensureConnected());
    // The shot hangs in the driver beyond its limit of 50 ms. The actor gives up waiting, but the
    // operation itself goes on.
    camera.held = "capture";
    camera.limits.capture = 50ms;
    EXPECT_EQ(codeOf(actor.capture({"press 1"})), "TIMEOUT");
    EXPECT_EQ(camera.running, 1); // it still works on it
    EXPECT_EQ(actor.state(), LinkState::reconnecting);
    EXPECT_EQ(codeOf(actor.ensureConnected()), "CAPTURE_BUSY"); // nobody waits for that
    camera.held.clear();
    ASSERT_TRUE(reaches(LinkState::connected));
    EXPECT_EQ(camera.mostRunning, 1);
    // Closing starts only after the held shot has let go, and the rebuild comes before the new
    // opening.
    EXPECT_EQ(camera.calls, (QStringList{"open", "capture", "close", "rebuild", "open"}));
    ASSERT_EQ(late.size(), 1);
    const auto photo = late[0][0].value<LatePhoto>();
    EXPECT_EQ(photo.shotId, "press 1");
    // The shot did produce a picture after its time was up. It arrives by the signal, with the id
    // of the press it belongs to.
    EXPECT_EQ(photo.jpeg, "1");

    camera.limits.capture = 20s;
    EXPECT_EQ(async::wait(actor.capture()), "2");
}

TEST_F(Actor, ACableThatSlipsCostsNoShot) {
    async::wait(actor.ensureConnected());
    // At 20 ms, a close cannot end before the camera is listed again, since both changes follow at
    // once.
    camera.delays["close"] = 20ms;
    setPresent(false);
    setPresent(true);
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
    EXPECT_EQ(codeOf(actor.capture()), "ok");
}

// Guests may use another camera by then, whose place it would take.
TEST_F(Actor, ACameraThatIsBackWaitsUntilSomebodyNeedsIt) {
    async::wait(actor.ensureConnected());
    setPresent(false);
    ASSERT_TRUE(reaches(LinkState::reconnecting));
    setPresent(true);
    EXPECT_TRUE(reaches(LinkState::disconnected));
    // Being listed again has not opened it; the single opening is the one from the start.
    EXPECT_EQ(camera.calls.count("open"), 1);

    // The delay keeps the opening under way while the camera goes and comes back. It is present
    // again at the end, so the opening fails by the planned failure, not by absence.
    camera.delays["open"] = 20ms;
    camera.failures["open"] = "相机没有回答";
    const async::Shared<void> opening(actor.ensureConnected());
    setPresent(false);
    setPresent(true); // before the opening has failed
    ASSERT_TRUE(reaches(LinkState::reconnecting));
    EXPECT_TRUE(reaches(LinkState::disconnected));
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
}

TEST_F(Actor, ACameraPulledDuringItsRecoveryIsFreeWhenItIsBack) {
    async::wait(actor.ensureConnected());
    // Leaves time to pull the camera while the rebuild is running.
    camera.delays["rebuild"] = 20ms;
    const async::Shared<void> recovery(actor.recover());
    setPresent(false);
    ASSERT_TRUE(reaches(LinkState::error));
    setPresent(true);
    EXPECT_TRUE(reaches(LinkState::disconnected));
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
}

// Its body may come back at another port, and a spare one on its cable.
TEST_F(Actor, ACameraThatHasGoneKeepsNobodyFromItsBody) {
    // Asks as another holder of the same body, which throws as long as the actor keeps its lease.
    const auto isFree = [this] {
        try {
            leases.checkHeld("maker 7", "another");
            return true;
        } catch (const HostLeaseConflict &) {
            return false;
        }
    };
    camera.failures["open"] = "SILENT";
    EXPECT_NE(codeOf(actor.ensureConnected()), "ok");
    // A failed opening alone doesn't free the body, as the camera is still listed. Its leaving the
    // list does.
    EXPECT_FALSE(isFree());
    setPresent(false); // as an operator does then
    EXPECT_TRUE(isFree());
    // The driver is asked in vain, and the attempt must not leave a lease behind.
    EXPECT_NE(codeOf(actor.ensureConnected()), "ok"); // somebody asks for it nevertheless
    EXPECT_TRUE(isFree());

    setPresent(true);
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
    camera.delays["rebuild"] = 20ms;
    const async::Shared<void> recovery(actor.recover());
    setPresent(false);
    EXPECT_TRUE(waitFor([&] { return recovery.future().isFinished(); }));
    EXPECT_TRUE(isFree());

    camera.delays["open"] = 20ms;
    // The camera leaves the list during the opening, which fails in the first round and succeeds
    // in the second. Either way the body must be free in the end.
    for (const bool answers : {false, true}) { // by its other road it may still do so
        setPresent(true);
        ASSERT_TRUE(reaches(LinkState::disconnected));
        const async::Shared<void> opening(actor.ensureConnected());
        setPresent(false);
        // Set before the 20 ms are over, so the opening sees this value and not the one from
        // setPresent().
        camera.present = answers;
        EXPECT_TRUE(waitFor([&] { return opening.future().isFinished(); }));
        EXPECT_TRUE(waitFor(isFree));
    }
}

TEST_F(Actor, GivesUpAfterThreeAttemptsUntilSomebodyAsks) {
    async::wait(actor.ensureConnected());
    // Still listed, but no longer answering. The actor can't confirm that the camera is closed, so
    // it keeps the lease.
    camera.present = false;
    EXPECT_EQ(codeOf(actor.recover()), "CLOSE_UNCONFIRMED");                 // nobody else may take it
    EXPECT_THROW(leases.checkHeld("maker 7", "another"), HostLeaseConflict); // on no other road either
    EXPECT_EQ(actor.state(), LinkState::error);
    camera.present = true;
    EXPECT_EQ(codeOf(actor.ensureConnected()), "ok");
}

// Whatever happens to the camera in whatever order: one command at a time, no photo lost or given twice, and a working
// camera after.
TEST_F(Actor, SurvivesAnythingInAnyOrder) {
    // A delay of 80 ms outlasts the limits of prepare and capture, but not the 200 ms of the
    // others.
    camera.limits = {.open = 200ms, .close = 200ms, .prepare = 50ms, .capture = 50ms, .rebuild = 200ms, .retry = 5ms};
    // The fixed seed gives the same draws in each run.
    std::mt19937 random(7);
    const auto chance = [&](int percent) { return int(random() % 100) < percent; };
    const QStringList operations{"open", "close", "rebuild", "prepare", "capture"};
    // Unset or zero means 60 rounds; a larger number makes a longer walk.
    const int rounds = qEnvironmentVariableIntValue("CAMERA_WALK_ROUNDS") ?: 60;
    QSet<QByteArray> photos;
    for (int round = 0; round < rounds; ++round) {
        const QString operation = operations[random() % operations.size()];
        // A planned failure stays until its operation is next called, perhaps some rounds later.
        if (chance(20)) camera.failures[operation] = chance(50) ? deviceBusy : "SILENT";
        camera.delays[operation] = std::chrono::milliseconds(chance(20) ? 80 : random() % 4);
        if (chance(10)) setPresent(!camera.present);
        if (chance(90)) codeOf(actor.ensureConnected());
        if (chance(50)) codeOf(actor.prepareCapture());
        try {
            photos << async::wait(actor.capture());
        } catch (const CameraError &) {
        }
        ASSERT_LE(camera.mostRunning, 1);
    }
    // Guards against a walk in which hardly a shot succeeds: 60 rounds need at least 8 different
    // photos.
    EXPECT_GT(photos.size(), rounds / 8);
    // Delays, failures and limits go back to normal, so that whatever still fails now is the
    // actor's own state.
    camera.delays.clear();
    camera.failures.clear();
    camera.limits = {};
    if (!camera.present) setPresent(true);
    EXPECT_TRUE(waitFor([&] { return codeOf(actor.ensureConnected()) == "ok"; }));
    photos << async::wait(actor.capture());
    for (const auto &signal : late)
        photos << signal[0].value<LatePhoto>().jpeg;
    // Each picture holds its own number, so the set is as large as the driver's count only if
    // every photo taken came back, from capture() or as a late one.
    EXPECT_EQ(photos.size(), camera.photos);
}
