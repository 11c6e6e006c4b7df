/*
 * Drives whole PTP sessions against scripted cameras, from opening and live view to the finished
 * photo. A PtpSession talks through a LibusbTransport to a ScriptedPipe with the scripted camera
 * behind it, so a test can order faults or pull the cable, and then compare what came through the
 * session with what the camera holds. A shot takes the order settle(), fire(), awaitPhoto(). The
 * parameterised tests run once for each of five makers, and the plain ones after them build
 * cameras with special habits.
 */
#include "ptp/ptp_session.h"

#include "platform/scripted_cameras/scripted_pipe.h"
#include "ptp/libusb_transport.h"

#include <QImage>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

// Handed to settle() as the receiver of photos that the session didn't fire; being called at all
// fails the test.
static void nobodys(const PtpBytes &) { ADD_FAILURE() << "nobody has taken a photo at the camera"; }

// No photo becomes an empty array, so a comparison with latestPhoto() fails instead of reading an
// empty optional.
static QByteArray bytesOf(const std::optional<PtpBytes> &photo) {
    return photo ? QByteArray(reinterpret_cast<const char *>(photo->data()), qsizetype(photo->size())) : QByteArray();
}

// One camera of each maker, as its session sees it.
class PtpSessions : public testing::TestWithParam<const char *> {
protected:
    // The session takes over the transport and the pipe in it, while camera_ and isPlugged_ are
    // shared, so the test can still change and inspect them afterwards. The token ties the session
    // to stop_, which a test can use to end its waits.
    PtpSession::Opened open() {
        auto pipe = std::make_unique<ScriptedPipe>(camera_, isPlugged_);
        return PtpSession::open(std::make_unique<LibusbTransport>(std::move(pipe)), stop_.get_token());
    }
    static QImage imageOf(const std::optional<PtpBytes> &jpeg) {
        return jpeg ? QImage::fromData(jpeg->data(), int(jpeg->size())) : QImage();
    }
    // liveFrame() gives nothing while no picture is ready, so it is asked again until one comes.
    // After 20 seconds the result is a null image, whose width of 0 fails the comparison.
    static QImage nextFrame(PtpSession &session) {
        const auto deadline = std::chrono::steady_clock::now() + 20s;
        while (std::chrono::steady_clock::now() < deadline)
            if (const auto frame = session.liveFrame()) return imageOf(frame);
        return {};
    }
    // Gives the code of the Problem rather than its text, and an empty string if nothing was
    // thrown. An exception of another type passes through and fails the test.
    static std::string problemOf(const std::function<void()> &work) {
        try {
            work();
            return "";
        } catch (const Problem &problem) {
            return problem.code().toStdString();
        }
    }

    std::stop_source stop_;
    std::shared_ptr<std::atomic<bool>> isPlugged_ = std::make_shared<std::atomic<bool>>(true);
    std::shared_ptr<ScriptedCamera> camera_ = makeScriptedCamera(GetParam(), {.pace = 0.2});
};

TEST_P(PtpSessions, ShowLivePicturesAndShoot) {
    auto session = open();
    EXPECT_EQ(session->info().model, camera_->model());
    session->startLiveView();
    EXPECT_EQ(nextFrame(*session).width(), 1024);
    session->stopLiveView();
    for (int shot = 0; shot < 2; ++shot) {
        session->settle(nobodys);
        session->fire();
        EXPECT_EQ(imageOf(session->awaitPhoto(20s)).width(), 3000);
    }
    EXPECT_EQ(session->awaitPhoto(0ms), std::nullopt) << "each photo comes once";
    // Live view is still running when the session is destroyed, so the destructor has to free the
    // camera from that state as well.
    session->startLiveView();
    session.reset();
    EXPECT_TRUE(camera_->isFree());
}

TEST_P(PtpSessions, EndTheirWaitsWhenTheyAreToldTo) {
    auto session = open();
    // With the notice silenced the photo isn't announced, so the wait of an hour below can only
    // end through the stop request.
    camera_->addFault({.step = FakeEosFault::Notice, .action = FakeEosFault::Silent});
    session->fire();
    // The jthread is joined when the test body ends and stop_ belongs to the fixture, so the
    // thread can't outlive what it uses.
    std::jthread ending([this] {
        std::this_thread::sleep_for(50ms);
        stop_.request_stop();
    });
    EXPECT_EQ(problemOf([&] { session->awaitPhoto(1h); }), PtpProblem::cancelled);
    // The session closes after its stop was requested, so the request must not keep it from taking
    // leave of the camera.
    session.reset();
    EXPECT_TRUE(camera_->isFree());
}

TEST_P(PtpSessions, FailAtOnceWhenTheCableIsPulled) {
    auto session = open();
    session->fire();
    *isPlugged_ = false;
    // The limit of an hour means that a session which merely waited for its timeout would hang
    // here instead of passing.
    EXPECT_EQ(problemOf([&] { session->awaitPhoto(1h); }), PtpProblem::silent);
}

TEST_P(PtpSessions, TakeTheJpegBesideARawFile) {
    auto session = open();
    camera_->addFault({.step = FakeEosFault::Notice, .action = FakeEosFault::Raw});
    session->settle(nobodys);
    session->fire();
    // 3000 is the width that plain shots have in the first test, so the photo that came is the
    // full JPEG and not the raw file.
    EXPECT_EQ(imageOf(session->awaitPhoto(20s)).width(), 3000);
}

// Busy is no refusal: everything is asked again.
TEST_P(PtpSessions, WaitForABusyCamera) {
    auto session = open();
    // With skip 1 and times 6, a step answers its first request, is busy for the next six and
    // answers again from the eighth. The second shot then shows that the session came out of this
    // in good order.
    for (const quint32 step : {0x1004, 0x1007, 0x1008, 0x1009, 0x9116, 0x9209})
        camera_->addFault(
            {.step = step, .action = FakeEosFault::Answer, .value = PtpCode::DeviceBusy, .skip = 1, .times = 6});
    for (int shot = 0; shot < 2; ++shot) {
        session->settle(nobodys);
        session->fire();
        EXPECT_TRUE(bytesOf(session->awaitPhoto(20s)) == camera_->latestPhoto()) << shot;
    }
}

TEST_P(PtpSessions, GoOnAfterAProgramThatWasKilled) {
    // Plays a program that opened session 1, used the transaction ids 1 to 8 and never sent
    // CloseSession. The new session therefore meets a camera on which a session is already open.
    LibusbTransport killed(std::make_unique<ScriptedPipe>(camera_, isPlugged_));
    killed.transact({.code = PtpCommand::OpenSession, .parameters = {1}}, {});
    for (uint32_t id = 1; id < 9; ++id)
        killed.transact({.code = PtpCommand::GetStorageIds, .transactionId = id}, {});
    auto session = open();
    session->settle(nobodys);
    session->fire();
    EXPECT_TRUE(session->awaitPhoto(20s));
    session.reset();
    EXPECT_TRUE(camera_->isFree());
}

// Some PowerShots refuse everything after CloseSession until their cable is pulled.
TEST(PtpSessionsOfDeafBodies, AreLeftOpenAndTakenAsTheyAre) {
    // Changes the pipe's session rule and nothing else, so whatever differs from an ordinary
    // session comes from that rule.
    struct Cable : ScriptedPipe {
        using ScriptedPipe::ScriptedPipe;
        PtpSessionRule sessionRule() const override { return {0x04A9, 0x329D}; }
    };
    const auto camera = makeScriptedCamera("powershot", {.pace = 0.1});
    // Both rounds share the camera but have their own cable and session. The first session is
    // destroyed at the end of its round without CloseSession, so the second has to work with what
    // was left open.
    for (int booth = 0; booth < 2; ++booth) {
        auto cable = std::make_unique<Cable>(camera, std::make_shared<std::atomic<bool>>(true));
        const auto session = PtpSession::open(std::make_unique<LibusbTransport>(std::move(cable)), {});
        session->settle(nobodys);
        session->fire();
        EXPECT_TRUE(session->awaitPhoto(20s));
    }
    EXPECT_EQ(std::ranges::count(camera->trace(), PtpCommand::CloseSession), 0);
}

// Without a list, nobody knows which of its photos is the new one until the camera says so.
TEST(PtpSessionsWithoutAList, TakeNoEarlierPhotoForTheNewOne) {
    for (const char *maker : {"nikon", "fujifilm", "panasonic"}) {
        const auto camera = makeScriptedCamera(maker, {.pace = 4}); // it announces its photo late
        // Puts an earlier photo into the camera and waits until it is written, so that it is
        // surely there to be mistaken for the new one. settle() must not report it either, or
        // `nobodys` fails the test.
        camera->pressByHand();
        while (camera->isWriting())
            std::this_thread::sleep_for(10ms);
        auto pipe = std::make_unique<ScriptedPipe>(camera, std::make_shared<std::atomic<bool>>(true));
        const auto session = PtpSession::open(std::make_unique<LibusbTransport>(std::move(pipe)), {});
        session->settle(nobodys);
        // 0x1007 is GetObjectHandles, the standard request for the list of photos. Its failure in
        // the second settle() leaves the session without a fresh list to tell new from old, so it
        // has to wait for the camera's word.
        camera->addFault({.step = 0x1007, .action = FakeEosFault::Answer, .value = PtpCode::GeneralError});
        session->settle(nobodys);
        session->fire();
        EXPECT_TRUE(bytesOf(session->awaitPhoto(20s)) == camera->latestPhoto()) << maker;
    }
}

// What a body says of itself decides which numbers it gets.
TEST(PtpSessionsOfEarlierBodies, ShowLivePicturesAndShoot) {
    // Pairs each maker with the property code for ISO on its earlier body: 0x500F is the standard
    // one, while codes from 0xD000 up belong to the makers.
    const struct {
        const char *maker;
        uint16_t iso;
    } bodies[] = {{"sony", 0xD21E}, {"fujifilm", 0x500F}, {"panasonic", 0x500F}, {"powershot", 0xD103}};
    for (const auto &[maker, iso] : bodies) {
        const auto camera = makeScriptedCamera(maker, {.pace = 0.1, .isOld = true});
        auto pipe = std::make_unique<ScriptedPipe>(camera, std::make_shared<std::atomic<bool>>(true));
        const auto session = PtpSession::open(std::make_unique<LibusbTransport>(std::move(pipe)), {});
        session->startLiveView();
        const auto deadline = std::chrono::steady_clock::now() + 20s;
        std::optional<PtpBytes> frame;
        while (!frame && std::chrono::steady_clock::now() < deadline)
            frame = session->liveFrame();
        EXPECT_TRUE(frame) << maker;
        session->stopLiveView();
        // Takes a value that the body itself offers, so setting it must succeed. back() needs a
        // list that isn't empty.
        const uint64_t other = session->property(iso).values.back();
        session->setProperty(iso, int64_t(other));
        EXPECT_EQ(session->property(iso).current, other) << maker;
        session->settle(nobodys);
        session->fire();
        EXPECT_EQ(bytesOf(session->awaitPhoto(20s)), camera->latestPhoto()) << maker;
    }
}

// The maker becomes the end of the test's name, as in Camera/PtpSessions.WaitForABusyCamera/sony.
// GoogleTest accepts only letters, digits and underscores there.
INSTANTIATE_TEST_SUITE_P(Camera, PtpSessions, testing::Values("nikon", "sony", "fujifilm", "panasonic", "powershot"),
                         [](const auto &maker) { return std::string(maker.param); });
