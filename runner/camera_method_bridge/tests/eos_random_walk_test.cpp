/*
 * Throws random calls, cable pulls and camera faults at the driver and then checks that no call
 * hangs and no photo is lost. A seed fixes the order of the steps, though not the timing between
 * them. Calls are started without waiting, so they overlap; running_ counts the open ones and
 * settle() waits until there are none. When the steps are done, end() removes the obstacles,
 * expects a working camera and compares what the two cameras photographed with what is on the
 * disk.
 */
#include "eos_booth.h"
#include "testing/wait.h"

#include <iostream>
#include <map>
#include <random>

// Everything that can happen to a camera, in any order. By hand: EOS_WALK_STEPS=2000 EOS_WALK_SEED=5.

namespace {

constexpr const char *faults[] = {
    "0x9153 silent",      "0x9153 times 80 code 0xA102", "0x9153 times 3 short", "0x9116 silent", "0x9116 delay 4000",
    "0x9128 code 0x2019", "0x9128 skip 1 silent",        "0x9129 silent",        "0x101B silent", "0x101B code 0x2002",
    "0x101B short",       "0x101B delay 2000",           "0x101B unplug 300",    "0x9117 silent", "0x9117 code 0x2002",
    "0x9114 code 0x2019", "0x9115 unplug 100",           "0xD1B0 code 0x2005",   "0xD11C silent", "0x1002 code 0x2002",
    "0x1003 silent",      "0x1003 code 0x2002",          "focus code 2",         "notice raw",    "notice bare",
    "notice silent",      "0x101B times 40 code 0x2019", "0xD11C code 0x2019",
};

class Walk {
public:
    // Adding the second camera also plugs it in, so it is pulled again here and the walk begins
    // with one.
    explicit Walk(unsigned seed) : random_(seed), booth_(0.05) { booth_.bus.unplug(other_); }

    void step() {
        // One number from 0 to 99, compared with rising limits, so the distance between two limits
        // is the chance in percent: 38 to 57 shoots, which is 20 of 100, and 95 to 99 falls
        // through to a fault. Changing a limit changes what every seed does.
        const int dice = int(random_() % 100);
        if (dice < 14) return start("iccConnectCamera", {{"deviceId", anyCamera()}});
        if (dice < 24) return start("iccStartLiveView");
        if (dice < 30) return start("iccStopLiveView");
        if (dice < 36) return start("iccPreFocus");
        if (dice < 38) return start("iccCancelPreFocus");
        if (dice < 58) return shoot();
        // One of the five values 0x48, 0x50, 0x58, 0x60 and 0x68.
        if (dice < 64) return start("iccSetProperty", {{"propCode", 0xD103}, {"value", 0x48 + 8 * int(random_() % 5)}});
        if (dice < 66) return start("iccGetProperty", {{"propCode", 0xD1FF}});
        if (dice < 69) return start("iccDisconnectCamera");
        if (dice < 71) return booth_.bus.unplug(booth_.camera);
        if (dice < 72) return booth_.bus.unplug(other_);
        if (dice < 75) return booth_.bus.plug(other_);
        if (dice < 82) return booth_.bus.plug(booth_.camera);
        if (dice < 83) return start("iccUsbPresence", {{"present", false}});
        if (dice < 89) return start("iccUsbPresence", {{"present", true}});
        if (dice < 90) return booth_.bus.raiseFalseAlarm(booth_.camera);
        if (dice < 91) return quit();
        if (dice < 92) return start("iccLeaveCameraAlone", {{"deviceId", anyCamera()}});
        if (dice < 94) return takeBack();
        if (dice < 95) return start("iccTakeBackPhoto");
        booth_.camera.addFault(readFakeEosScript(faults[random_() % std::size(faults)]).first());
    }

    // Sometimes at once, sometimes when all is quiet.
    void pause() {
        // Six times in ten a moment of up to 39 ms, three times a wait for all calls, and once no
        // pause at all. The moment has to process events, because the calls get no further while
        // this thread merely sleeps.
        const unsigned dice = random_() % 10;
        if (dice < 6) {
            QDeadlineTimer moment(int(random_() % 40));
            while (!moment.hasExpired())
                QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
        } else if (dice < 9) {
            settle();
        }
    }

    void settle() {
        // ASSERT ends only this function. The loop of the test stops by asking HasFatalFailure.
        ASSERT_TRUE(waitFor([this] { return running_ == 0; })) << "a call hangs";
    }

    // Obstacles go first: a camera left to others, a fault still pending or a pulled cable would
    // make the checks below fail for no fault of the driver.
    void end() {
        settle();
        takeBack();
        booth_.camera.clearFaults();
        booth_.bus.plug(other_);
        booth_.call("iccUsbPresence", {{"present", true}});
        booth_.bus.plug(booth_.camera);
        // The last one to give up may still be a recovery that a fault has struck.
        const auto isBack = [this] {
            return booth_.failureOf("iccConnectCamera", {{"deviceId", booth_.deviceId}}) == "none" &&
                   booth_.failureOf("iccStartLiveView") == "none";
        };
        EXPECT_TRUE(waitFor(isBack));
        EXPECT_TRUE(booth_.isLive());
        EXPECT_EQ(booth_.failureOf("iccCapturePhoto"), "none");
        // Photos that are still owed may arrive after the last call was answered, so this waits
        // for them instead of counting once.
        EXPECT_TRUE(waitFor([this] { return lostPhotos(booth_.camera) == 0; }))
            << lostPhotos(booth_.camera) << " photos lost";
        // The other one may owe a photo as well.
        booth_.failureOf("iccConnectCamera", {{"deviceId", "iccptp:SIMULATED-2"}});
        // It can hand over its photos only while it is the connected one, hence the connecting
        // just before. Whether that call succeeds is left open, as the photos decide.
        EXPECT_TRUE(waitFor([this] { return lostPhotos(other_) == 0; })) << lostPhotos(other_) << " photos lost";
        booth_.end();
        EXPECT_TRUE(other_.isFree());
        EXPECT_TRUE(other_.inspect([](const FakeEosBody &body) { return body.isFree(); }));
        std::cout << "photos: " << delivered_.size() << '\n';
        for (const auto &[failure, times] : failures_)
            std::cout << times << " × " << failure << '\n';
    }

private:
    void start(const QString &method, const QVariantMap &arguments = {}) { run(method, arguments); }

    // The arguments are taken by value, since the coroutine goes on after start() has returned and
    // references to the caller's temporaries would be dead by then. Refusals are expected on such
    // a walk and only printed; the code NO_ANSWER is not.
    QCoro::Task<> run(QString method, QVariantMap arguments) {
        ++running_;
        try {
            co_await booth_.channels.cameraMethods.call(method, arguments);
        } catch (const ChannelError &error) {
            std::cout << method.toStdString() << ": " << error.what() << std::endl;
            EXPECT_NE(error.code, "NO_ANSWER") << method.toStdString();
        }
        --running_;
    }

    void takeBack() {
        for (const QString &camera : {booth_.deviceId, QString("iccptp:SIMULATED-2")})
            start("iccTakeCameraBack", {{"deviceId", camera}});
    }
    // The task is dropped, but the coroutine has already begun and runs on by itself. Only
    // running_ still knows of it.
    void shoot() { capture(); }
    void quit() { reset(); }
    QCoro::Task<> reset() {
        ++running_;
        co_await booth_.cameras.resetCameraBeforeExit();
        --running_;
    }
    // Three times in four the first camera, otherwise the second, which may not be plugged in.
    QString anyCamera() { return random_() % 4 ? booth_.deviceId : "iccptp:SIMULATED-2"; }
    QList<QByteArray> photosTaken() { return EosBooth::photosOf(booth_.camera) + EosBooth::photosOf(other_); }

    // Connects to one of the cameras and shoots, while other calls may come between the two. The
    // photo must be one that a camera really took, taken after this call began, and not given out
    // before. Failures are counted by their text and printed at the end of the walk.
    QCoro::Task<> capture() {
        ++running_;
        // Has to be read before the first co_await. Later it could already contain the new photo,
        // which would then pass for an old one.
        const QList<QByteArray> before = photosTaken();
        const QString method = "iccCapturePhoto";
        const QString connect = "iccConnectCamera";
        const QVariant camera = QVariantMap{{"deviceId", anyCamera()}};
        const QVariant none;
        try {
            co_await booth_.channels.cameraMethods.call(connect, camera);
            const QVariant answer = co_await booth_.channels.cameraMethods.call(method, none);
            const QString path = answer.toMap()["rawPath"].toString();
            const QByteArray photo = readFile(path);
            EXPECT_TRUE(photosTaken().contains(photo));
            EXPECT_FALSE(before.contains(photo)) << "a photo of an earlier shot";
            EXPECT_FALSE(delivered_.contains(photo)) << "the same photo twice";
            delivered_ << photo;
        } catch (const ChannelError &error) {
            std::cout << "no photo: " << error.what() << std::endl;
            ++failures_[error.what()];
        }
        --running_;
    }

    // JPEGs that the camera announced, and still could have given us, but that are not on the disk.
    qsizetype lostPhotos(FakeEosCamera &camera) {
        // Compared by content, so the names of the files do not matter. A photo counts as missing
        // only if it was announced, is not marked as lost and is no RAW.
        const QList<QByteArray> saved = booth_.photosOnDisk();
        return camera.inspect([&](const FakeEosBody &body) {
            return std::ranges::count_if(body.photos(), [&](const FakeEosBody::Photo &photo) {
                return photo.announced && !photo.lost && !photo.raw && !saved.contains(photo.bytes);
            });
        });
    }

    std::mt19937 random_;
    EosBooth booth_;
    // Declared after booth_, because its initialiser adds it to the bus of that booth.
    FakeEosCamera &other_ =
        booth_.bus.add({.name = "Canon EOS R50 模拟", .uuid = "SIMULATED-2", .firstNumber = 1001, .pace = 0.05});
    int running_ = 0;
    QList<QByteArray> delivered_;
    std::map<std::string, int> failures_;
};

class EosRandomWalk : public testing::TestWithParam<unsigned> {};

} // namespace

TEST_P(EosRandomWalk, NeitherHangsNorLosesAPhoto) {
    // Zero when the variable is not set, which means 60 steps. The seed is asked for with
    // qEnvironmentVariableIsSet instead, so that 0 can be a seed; once set, it replaces the seeds
    // of all four walks.
    const int steps = qEnvironmentVariableIntValue("EOS_WALK_STEPS");
    const unsigned seed = qEnvironmentVariableIsSet("EOS_WALK_SEED")
                              ? unsigned(qEnvironmentVariableIntValue("EOS_WALK_SEED"))
                              : GetParam();
    Walk walk(seed);
    for (int step = 0; step < (steps ? steps : 60) && !HasFatalFailure(); ++step) {
        walk.step();
        walk.pause();
    }
    walk.end();
}

// Short walks. Whoever changes the driver takes a few long ones by hand: they find what nobody thought of.
INSTANTIATE_TEST_SUITE_P(Seeds, EosRandomWalk, testing::Values(1, 2, 12, 14));
