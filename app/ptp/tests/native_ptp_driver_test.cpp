/*
 * Runs the native driver against scripted cameras of several makers, mostly through the NativePtp
 * fixture, which plugs them into scripted ports. One test drives NativePtpWorker directly over a
 * pipe, to swap cards and bodies beneath it. Faults are queued on a camera before the step they
 * should disturb, and a photo is then compared byte by byte with what the camera took last. The
 * rule behind most tests is that a shot yields its own photo or a reason, while a photo that
 * belongs to no shot stays on the card or is reported as late.
 */
#include "ptp/native_ptp_driver.h"

#include "base/wait.h"
#include "platform/scripted_cameras/scripted_pipe.h"
#include "platform/scripted_cameras/scripted_ports.h"
#include "ptp/libusb_transport.h"
#include "testing/wait.h"

#include <QImage>
#include <QSignalSpy>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;

namespace {

// Milliseconds for QSignalSpy::wait, which returns as soon as the signal comes, so only a failing
// test takes this long.
constexpr int patience = 30'000;

class NativePtp : public testing::Test {
protected:
    // The body runs before the members go, so pending work ends while the driver and its ports
    // still exist.
    ~NativePtp() override { async::finishAll(30s); }

    std::shared_ptr<ScriptedCamera> plug(const std::string &maker, ScriptedCamera::Setup setup = {}) {
        // Overrides the pace of any setup that is passed in. The driver is started with each
        // camera, so tests with several makers start it repeatedly.
        setup.pace = 0.1;
        auto camera = makeScriptedCamera(maker, setup);
        ports_.add(camera);
        driver_.start();
        return camera;
    }
    // Takes the first camera in the list, so it suits tests with a single one. Tests with several
    // look for the serial number at the end of the id.
    QString listed() {
        EXPECT_TRUE(waitFor([this] { return !cameras().empty(); }));
        return cameras().empty() ? QString() : cameras().front().id;
    }
    CameraList cameras() { return async::wait(driver_.listDevices()); }
    QByteArray shoot(const QString &key, const QString &shotId = "shot") {
        return async::wait(driver_.capture(key, {.id = shotId}));
    }
    bool givesItsPhoto(ScriptedCamera &camera, const QString &key, const QString &shotId = "shot") {
        // The shot has to be over before the camera is asked for its latest photo, or the
        // comparison would be with the one before.
        const QByteArray photo = shoot(key, shotId);
        return photo == camera.latestPhoto();
    }
    // Gives the code of a Problem, or an empty string when the work succeeds. Other exceptions
    // pass through and fail the test.
    std::string problemOf(const std::function<void()> &work) {
        try {
            work();
            return "";
        } catch (const Problem &problem) {
            return problem.code().toStdString();
        }
    }
    ScriptedPorts ports_;
    NativePtpDriver driver_{ports_, [](QString) -> QCoro::Task<std::optional<bool>> { co_return false; }};
};

} // namespace

TEST_F(NativePtp, ShowsACameraLiveBeforeAndAfterAPhoto) {
    const auto nikon = plug("nikon");
    const QString key = listed();
    EXPECT_EQ(cameras().front().name, "Nikon Z 6 模拟");
    auto frames = driver_.liveViewFrames(key);
    QSignalSpy shown(frames.get(), &LiveFrames::frame);
    ASSERT_TRUE(shown.wait(patience));
    EXPECT_EQ(QImage::fromData(shown[0][0].toByteArray()).width(), 1024);
    async::wait(driver_.prepareCapture(key));
    EXPECT_TRUE(givesItsPhoto(*nikon, key));
    // Frames from before the photo must not count as proof that the live view came back.
    shown.clear();
    EXPECT_TRUE(shown.wait(patience));
    // The viewer goes first, then the connection; after both the camera must be free for others.
    frames.reset();
    async::wait(driver_.disconnectCamera(key));
    EXPECT_TRUE(nikon->isFree());
}

// Its port was reset, and its cable stays in.
TEST_F(NativePtp, ConnectsACameraAnewThatHasForgottenItsSession) {
    const auto nikon = plug("nikon");
    const QString key = listed();
    async::wait(driver_.connectCamera(key));
    nikon->plugOut();
    // The first shot after the reset finds out that the session is gone and fails. The second one
    // has to connect by itself and succeed.
    EXPECT_EQ(problemOf([&] { shoot(key); }), PtpProblem::silent);
    EXPECT_TRUE(givesItsPhoto(*nikon, key));

    const auto frames = driver_.liveViewFrames(key);
    QSignalSpy shown(frames.get(), &LiveFrames::frame), failed(frames.get(), &LiveFrames::failed);
    ASSERT_TRUE(shown.wait(patience));
    nikon->plugOut();
    // With a live view running, its failure reveals the loss, so here the very next shot must
    // succeed without another failing first.
    ASSERT_TRUE(failed.wait(patience));
    EXPECT_TRUE(givesItsPhoto(*nikon, key));
}

TEST_F(NativePtp, OffersTheSettingsInWordsOfPhotographers) {
    struct {
        const char *maker, *settings;
    } const cameras[] = {{"nikon", "iso 200, av f/4, tv 1/125, wb param_wb_0"}, {"sony", "iso 200"}};
    for (const auto &[maker, settings] : cameras) {
        const auto camera = plug(maker, {.serial = maker});
        // The serial is the maker's name and ends the id. Cameras of earlier rounds stay plugged
        // in, so the first in the list may be the wrong one.
        const auto key = [&] {
            for (const CameraDescriptor &known : this->cameras())
                if (known.id.endsWith(maker)) return known.id;
            return QString();
        };
        ASSERT_TRUE(waitFor([&] { return !key().isEmpty(); }));
        QStringList told;
        // Collects just the option that is set now, by its key or, without one, by its label. A
        // parameter wb whose current option has the key param_wb_0 becomes "wb param_wb_0".
        for (const BrandParam &param : async::wait(driver_.parameters(key())))
            for (const auto &option : param.options)
                if (option.value == param.current)
                    told << param.name + ' ' + (option.key.isEmpty() ? option.label : option.key);
        EXPECT_EQ(told.join(", ").toStdString(), settings);
        // The answer must already carry the new value, without a second reading.
        EXPECT_EQ(async::wait(driver_.setParameter(key(), "iso", 400)).current, 400);
    }
}

TEST_F(NativePtp, TellsTheOperatorWhatKeepsACameraFromShooting) {
    QSignalSpy obstacles(&driver_, &NativePtpDriver::obstacleFound);
    // Such a camera can't be used for shooting: it must lead to advice for the operator and must
    // not appear in the list.
    plug("sony", {.isCardReader = true});
    ASSERT_TRUE(obstacles.wait(patience));
    EXPECT_TRUE(obstacles[0][0].toString().contains("电脑遥控"));
    EXPECT_TRUE(cameras().empty());
}

TEST_F(NativePtp, FindsThePhotoThatAPulledCableHeldUp) {
    const auto nikon = plug("nikon");
    const QString key = listed();
    QSignalSpy late(&driver_, &CameraDriver::photoCameLate);
    nikon->addFault({.step = 0x1008, .action = FakeEosFault::Unplug, .value = 100});
    EXPECT_NE(problemOf([&] { shoot(key, "first"); }), "");
    listed();
    // The camera may not be back yet, so connecting is tried until it raises no Problem.
    ASSERT_TRUE(waitFor([&] { return problemOf([&] { async::wait(driver_.connectCamera(key)); }).empty(); }));
    // The photo may have been reported while connecting. Waiting alone would then look for a
    // second signal that never comes.
    ASSERT_TRUE(late.count() || late.wait(patience));
    const auto photo = late[0][0].value<LatePhoto>();
    EXPECT_EQ(photo.shotId, "first");
    EXPECT_TRUE(photo.jpeg == nikon->latestPhoto());
    // The late photo was told under "first" and must not be handed to the following shot as well.
    EXPECT_TRUE(givesItsPhoto(*nikon, key, "second"));
}

// Before the guests, between them, and after the last one.
TEST_F(NativePtp, KeepsWhatSomebodyTakesAtTheCamera) {
    QSignalSpy late(&driver_, &CameraDriver::photoCameLate);
    for (const char *maker : {"nikon", "sony", "fujifilm", "panasonic", "powershot"}) {
        // Late photos of the previous maker would otherwise be searched for this one's.
        late.clear();
        const auto camera = plug(maker, {.serial = maker});
        const auto key = [&] {
            for (const CameraDescriptor &known : cameras())
                if (known.id.endsWith(maker)) return known.id;
            return QString();
        };
        ASSERT_TRUE(waitFor([&] { return !key().isEmpty(); }));
        QList<QByteArray> byHand;
        constexpr int guests = 3;
        // Runs from 0 to 3: four photos by hand around three guests. In the last round nobody
        // shoots after the press.
        for (int guest = 0; guest <= guests; ++guest) {
            camera->pressByHand();
            byHand << camera->latestPhoto();
            // The photo must be complete on the camera before the guest's shot, so that the driver
            // really has a stranger's photo to tell apart.
            ASSERT_TRUE(waitFor([&] { return !camera->isWriting(); }));
            EXPECT_TRUE(guest == guests || givesItsPhoto(*camera, key())) << maker << ' ' << guest;
        }
        // Either place will do, but a reported photo must have an empty shot id, since no guest
        // ordered it.
        const auto isKept = [&](const QByteArray &photo) {
            return camera->hasOnCard(photo) || std::ranges::any_of(late, [&](const QVariantList &told) {
                       const auto found = told[0].value<LatePhoto>();
                       return found.shotId.isEmpty() && found.jpeg == photo;
                   });
        };
        for (const QByteArray &photo : byHand)
            EXPECT_TRUE(waitFor([&] { return isKept(photo); })) << maker << ' ' << byHand.indexOf(photo);
    }
}

// A Sony has a RAW file no longer once it was fetched. Beside its JPEG nobody needs it.
TEST_F(NativePtp, KeepsARawFileThatASonyLetsGoOfWithoutAJpeg) {
    // The driver may hand over files from another thread, so the list is written and read under
    // this lock.
    std::mutex mutex;
    QStringList files;
    driver_.setKeepFile([&](const QString &name, const QByteArray &file) {
        const std::lock_guard lock(mutex);
        files << name + ' ' + QString::number(file.size());
    });
    const auto kept = [&] {
        const std::lock_guard lock(mutex);
        return files.join(", ").toStdString();
    };
    const auto sony = plug("sony");
    const QString key = listed();
    // By default the RAW comes beside a JPEG; with -1 it comes alone.
    const FakeEosFault both{.step = FakeEosFault::Notice, .action = FakeEosFault::Raw},
        rawOnly{.step = FakeEosFault::Notice, .action = FakeEosFault::Raw, .value = -1};
    sony->addFault(both);
    // This RAW has its JPEG, so it isn't kept: the first name in the list below is 1002, not 1001.
    EXPECT_TRUE(givesItsPhoto(*sony, key));
    sony->addFault(rawOnly);
    sony->pressByHand();
    EXPECT_TRUE(waitFor([&] { return kept() == "DSC_1002.RAW 100000"; })) << kept();
    sony->addFault(rawOnly);
    EXPECT_EQ(problemOf([&] { shoot(key, "first"); }), PtpProblem::rawOnly);
    // Checked without waiting: when the shot reports its failure, the file must already be saved.
    EXPECT_EQ(kept(), "DSC_1002.RAW 100000, DSC_1003.RAW 100000");
    sony->addFault(rawOnly);
    sony->pressByHand();
    // Meant for the guest's shot that follows. The photo by hand before it is RAW alone and is
    // still to be dealt with.
    sony->addFault(both);
    ASSERT_TRUE(waitFor([&] { return !sony->isWriting(); }));
    EXPECT_TRUE(givesItsPhoto(*sony, key, "next"));
    // Disconnecting comes before the last check, which doesn't wait. 1004 was taken by hand
    // without a JPEG and is kept, while the RAW of "next" is not.
    async::wait(driver_.disconnectCamera(key));
    EXPECT_EQ(kept(), "DSC_1002.RAW 100000, DSC_1003.RAW 100000, DSC_1004.RAW 100000");
}

TEST_F(NativePtp, GivesNoGuestWhatSomebodyTakesAfterAShotWithoutFocus) {
    QSignalSpy late(&driver_, &CameraDriver::photoCameLate);
    const auto sony = plug("sony");
    const QString key = listed();
    // The two faults together make a shot without focus and without any notice of a photo, so
    // nothing is owed for it afterwards.
    sony->addFault({.step = FakeEosFault::Focus, .action = FakeEosFault::Answer});
    sony->addFault({.step = FakeEosFault::Notice, .action = FakeEosFault::Silent});
    EXPECT_EQ(problemOf([&] { shoot(key, "without focus"); }), PtpProblem::noFocus);
    // This is the next photo the camera has, and neither the failed shot nor "next" may claim it.
    sony->pressByHand();
    const QByteArray byHand = sony->latestPhoto();
    ASSERT_TRUE(waitFor([&] { return !sony->isWriting(); }));
    EXPECT_TRUE(givesItsPhoto(*sony, key, "next"));
    ASSERT_TRUE(waitFor([&] { return late.size() == 1; }));
    const auto found = late[0][0].value<LatePhoto>();
    EXPECT_EQ(found.shotId, "");
    EXPECT_TRUE(found.jpeg == byHand);
}

// A photo hasn't come, so the camera gets another card, or a spare body gets its cable: with photos of strangers.
TEST(NativePtpWorker, TakesNoEarlierPhotoOfAnotherCardOrBodyForALateOne) {
    // Gives a way to open the camera rather than an open one: each call builds a fresh pipe and
    // transport.
    const auto roadTo = [](const std::shared_ptr<ScriptedCamera> &camera) {
        return [camera](const std::stop_token &) {
            auto pipe = std::make_unique<ScriptedPipe>(camera, std::make_shared<std::atomic<bool>>(true));
            return std::make_unique<LibusbTransport>(std::move(pipe));
        };
    };
    for (const char *maker : {"nikon", "fujifilm", "panasonic"})
        for (const bool isSpare : {false, true}) {
            QStringList late;
            NativePtpWorker worker({.frame = {},
                                    .liveViewFailed = {},
                                    .photoCameLate = [&](auto &, const QString &shotId, auto &) { late << shotId; }});
            // Work is passed to the worker and waited for. The lambdas capture by value, so they
            // don't depend on these arguments staying alive.
            const auto shoot = [&](const QString &shotId, std::chrono::milliseconds limit) {
                return async::wait(worker.run([=](NativePtpWorker &here) { return here.capture(shotId, limit); }));
            };
            const auto plug = [&](const std::shared_ptr<ScriptedCamera> &camera) {
                async::wait(worker.run([=](NativePtpWorker &here) { here.open("the cable", roadTo(camera)); }));
            };
            auto camera = makeScriptedCamera(maker, {.serial = "1", .pace = 0.1});
            plug(camera);
            const QByteArray earlier = shoot("earlier", 30s);
            // No notice comes, so the shot gives up after 200 ms and the worker still has a photo
            // outstanding for "owed".
            camera->addFault({.step = FakeEosFault::Notice, .action = FakeEosFault::Silent});
            EXPECT_THROW(shoot("owed", 200ms), Problem);
            if (isSpare) camera = makeScriptedCamera(maker, {.serial = "2", .pace = 0.1});
            // The card now holds photos that "owed" never took. A spare body has them before it is
            // plugged in, the same body gets them while connected.
            camera->changeCard({earlier, earlier});
            // The same name for the cable as before, so the name doesn't tell the worker that the
            // body is another one; the serial does, 2 instead of 1.
            if (isSpare) plug(camera);
            const QByteArray next = shoot("next", 30s);
            EXPECT_TRUE(next == camera->latestPhoto()) << maker << isSpare;
            // Had one of the strangers' photos been taken for the outstanding one, "owed" would
            // stand here.
            EXPECT_EQ(late, QStringList()) << maker << isSpare;
        }
}

// Whatever goes wrong with whichever camera: each shot ends, with its own photo or with a reason, and the next may go
// well.
TEST_F(NativePtp, NeverTakesOnePhotoForAnother) {
    // A fixed seed, so the same faults come in each run and a failure can be repeated. An
    // additional draw anywhere shifts all that follow.
    std::mt19937 random(7);
    for (const char *maker : {"nikon", "sony", "fujifilm", "panasonic", "powershot"}) {
        const auto camera = plug(maker, {.serial = maker});
        const auto isListed = [&] {
            for (const CameraDescriptor &known : cameras())
                if (known.id.endsWith(maker)) return true;
            return false;
        };
        int taken = 0;
        for (int round = 0; round < 6; ++round) {
            // A fault in the round before may have unplugged the camera, so wait until it is back.
            ASSERT_TRUE(waitFor(isListed)) << maker;
            QString key;
            for (const CameraDescriptor &known : cameras())
                if (known.id.endsWith(maker)) key = known.id;
            constexpr quint32 steps[] = {
                0x1004, 0x1007, 0x1008, 0x1009, 0x100E, 0x9207, 0x9209, 0x9404, 0x9116, 0x9128, FakeEosFault::Focus};
            constexpr FakeEosFault::Action actions[] = {FakeEosFault::Answer, FakeEosFault::Short,
                                                        FakeEosFault::Unplug};
            const auto action = actions[random() % std::size(actions)];
            const bool isBusy = random() % 2;
            const int code = isBusy ? PtpCode::DeviceBusy : PtpCode::GeneralError;
            // For an unplugging the value is 50; for the other actions it is the response code.
            const int value = action == FakeEosFault::Unplug ? 50 : code;
            // Rounds 1, 3 and 5 add a fault, rounds 0, 2 and 4 don't. Because of `skip`, a fault
            // may strike later than the first time its step is reached.
            if (round % 2)
                camera->addFault({.step = steps[random() % std::size(steps)],
                                  .action = action,
                                  .value = value,
                                  .skip = int(random() % 3),
                                  .times = isBusy && action == FakeEosFault::Answer ? 5 : 1});
            const std::string problem = problemOf([&] {
                EXPECT_TRUE(givesItsPhoto(*camera, key, QString::number(round))) << maker << ' ' << round;
                // Reached only when the shot threw nothing; a wrong photo is caught by the
                // expectation above, not by this count.
                ++taken;
            });
            // After a failure the next round starts with a new connection.
            if (!problem.empty()) async::wait(driver_.disconnectCamera(key));
        }
        // Three of the six rounds have no fault of their own, so at least that many shots are
        // expected to succeed.
        EXPECT_GE(taken, 3) << maker;
    }
}
