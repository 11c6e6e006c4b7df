#include "guest_screens/capture_screen_model.h"
#include "pictures/jpeg_codec.h"
#include "session/tests/played_session.h"
#include "testing/page.h"

#include <QQuickItem>

using namespace std::chrono_literals;
using Stage = SessionFlow::Stage;

namespace {

struct CaptureScreen : testing::Test, PlayedSession {
    PreviewDisplaySettings display{preferences};
    BrightPreviewStore bright{preferences};
    LiveCameras live{hub, display, bright};
    AppModeHolder mode;
    Navigator navigator{mode};
    std::unique_ptr<CaptureScreenModel> model;
    std::optional<QQuickView> view;

    CaptureScreen() {
        const QImage guests("/usr/share/doc/libdlib19.1/examples/faces/2008_001322.jpg");
        const QImage framed = guests.copy(0, 42, 500, 333);
        played.photo = compressJpeg(framed.scaled(1800, 1200, {}, Qt::SmoothTransformation), 90);
        played.live = compressJpeg(framed.scaled(960, 640, {}, Qt::SmoothTransformation), 85);
        navigator.setRoutes({"/session-flow", "/compose", "/dashboard"});
        async::wait(beautySettings.applyPreset("__sys_natural__"));
    }

    ~CaptureScreen() override { closePage(); }

    void open(int photos, QSize size = {1280, 800}) {
        closePage();
        begin(photos);
        navigator.openRoute("/session-flow");
        model = std::make_unique<CaptureScreenModel>(flow, camera, live, navigator, "林晓与陈默的婚礼");
        ASSERT_TRUE(page::open(view.emplace(), "GuestScreens/CaptureScreen", *model, size));
        ASSERT_TRUE(
            waitFor([this] { return model->canShoot() && !live.service().frames().frame("played:1").isEmpty(); }));
        QTest::qWait(200); // for a live picture in the screenshot
    }
    void closePage() {
        view.reset();
        model.reset();
    }
    void countFrom(int seconds) {
        async::wait(config.change([seconds](Settings &settings) { settings.countdownSeconds = seconds; }));
    }
};

} // namespace

TEST_F(CaptureScreen, LeadsAGuestToThePrint) {
    open(2);
    EXPECT_TRUE(page::savePicture(*view, "capture_ready"));
    countFrom(2);
    played.delay = 1s;
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    EXPECT_EQ(model->countdown(), 2); // something happens at once
    EXPECT_TRUE(page::savePicture(*view, "capture_countdown"));
    ASSERT_TRUE(waitFor([this] { return model->isShooting(); }));
    EXPECT_TRUE(page::savePicture(*view, "capture_shooting"));

    ASSERT_TRUE(waitFor([this] { return model->review()->isRetouched(); }));
    EXPECT_TRUE(page::savePicture(*view, "capture_review"));
    ASSERT_TRUE(page::click(*view, "compareButton"));
    EXPECT_TRUE(model->review()->isComparing());
    EXPECT_TRUE(page::savePicture(*view, "capture_compare"));
    ASSERT_TRUE(page::click(*view, "retakeButton"));
    ASSERT_TRUE(waitFor([this] { return played.shots == 2 && model->review()->isDecidable(); }));
    EXPECT_FALSE(model->review()->isComparing());
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return model->shot() == 2 && model->review()->isDecidable(); }));
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return navigator.currentRoute() == "/compose"; }));
    closePage();
    EXPECT_TRUE(flow.isComplete()); // the print page goes on with it
}

TEST_F(CaptureScreen, GoesOnAfterAFailure) {
    open(3);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    played.failures = 1;
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return !model->error().isEmpty(); }));
    EXPECT_TRUE(page::savePicture(*view, "capture_failed"));

    ASSERT_TRUE(page::click(*view, "panelButton"));
    EXPECT_TRUE(page::savePicture(*view, "capture_panel"));
    ASSERT_TRUE(page::click(*view, "viewPhoto1"));
    EXPECT_TRUE(model->review()->isShown());
    EXPECT_TRUE(page::savePicture(*view, "capture_view_again"));
    ASSERT_TRUE(page::click(*view, "keepButton"));
    EXPECT_FALSE(model->review()->isShown());
    ASSERT_TRUE(page::click(*view, "viewPhoto1"));
    ASSERT_TRUE(page::click(*view, "backButton")); // asks first
    ASSERT_TRUE(page::click(*view, "dialogCancel"));
    ASSERT_TRUE(page::click(*view, "retakeButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    EXPECT_EQ(model->shot(), 1);

    ASSERT_TRUE(page::click(*view, "backButton"));
    EXPECT_TRUE(page::savePicture(*view, "capture_exit"));
    ASSERT_TRUE(page::click(*view, "dialogCancel"));
    EXPECT_EQ(flow.stage(), Stage::Review);
    ASSERT_TRUE(page::click(*view, "backButton"));
    ASSERT_TRUE(page::click(*view, "dialogConfirm"));
    EXPECT_EQ(navigator.currentRoute(), "/dashboard");
    EXPECT_EQ(records.records()[0].status, SessionStatus::Cancelled);
}

// Guests who tapped "retake" on their finished print by mistake, or whose camera fails, don't lose it.
TEST_F(CaptureScreen, LeadsBackToThePrintThatIsThere) {
    open(1);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return navigator.currentRoute() == "/compose"; }));

    const auto retake = [this] {
        closePage();
        navigator.replaceRoute("/session-flow");
        flow.shootAgain(0);
        model = std::make_unique<CaptureScreenModel>(flow, camera, live, navigator, QString());
        ASSERT_TRUE(page::open(view.emplace(), "GuestScreens/CaptureScreen", *model));
    };
    retake();
    ASSERT_TRUE(page::click(*view, "panelButton"));
    ASSERT_TRUE(page::click(*view, "viewPhoto1"));
    EXPECT_TRUE(page::savePicture(*view, "capture_view_last"));
    ASSERT_TRUE(page::click(*view, "keepButton"));
    EXPECT_EQ(navigator.currentRoute(), "/compose");
    retake();
    countFrom(3);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    ASSERT_TRUE(page::click(*view, "backButton"));
    ASSERT_TRUE(page::click(*view, "dialogConfirm"));
    EXPECT_EQ(navigator.currentRoute(), "/compose");
    EXPECT_EQ(flow.stage(), Stage::Ready);
    EXPECT_TRUE(flow.isComplete());
    EXPECT_EQ(played.shots, 1);
}

TEST_F(CaptureScreen, FindsACameraThatComesBack) {
    open(1);
    played.plug(false);
    ASSERT_TRUE(waitFor([this] { return model->cameraId().isEmpty(); }));
    EXPECT_TRUE(page::savePicture(*view, "capture_no_camera"));
    played.searchTime = 3s;
    played.plugged = true;
    ASSERT_TRUE(page::click(*view, "searchCameras"));
    EXPECT_TRUE(model->isSearching());
    EXPECT_TRUE(page::savePicture(*view, "capture_searching"));
    EXPECT_TRUE(waitFor([this] { return model->canShoot(); }));
}

TEST_F(CaptureScreen, FitsOtherScreens) {
    const struct {
        QSize size;
        QString name;
    } screens[] = {{{1920, 1080}, "wide"}, {{1080, 1920}, "portrait"}};
    for (const auto &[size, name] : screens) {
        countFrom(0);
        async::wait(config.change([](Settings &settings) { settings.reviewAutoAdvance = true; }));
        open(4, size);
        EXPECT_TRUE(page::savePicture(*view, "capture_ready_" + name));
        ASSERT_TRUE(page::click(*view, "panelButton"));
        EXPECT_TRUE(page::savePicture(*view, "capture_panel_" + name));
        ASSERT_TRUE(page::click(*view, "shutterButton"));
        ASSERT_TRUE(waitFor([this] { return model->review()->isRetouched(); }));
        EXPECT_TRUE(page::savePicture(*view, "capture_review_" + name));
        countFrom(3);
        ASSERT_TRUE(page::click(*view, "retakeButton"));
        ASSERT_TRUE(page::click(*view, "panelButton"));
        EXPECT_TRUE(page::savePicture(*view, "capture_countdown_" + name));
    }
}

TEST_F(CaptureScreen, LeavesNoPhotosOnTheScreenWhenTheGuestHasGone) {
    for (int failures : {1, 0}) { // it waits for the shutter button, or for a decision
        begin(2);
        navigator.openRoute("/session-flow");
        model = std::make_unique<CaptureScreenModel>(flow, camera, live, navigator, QString(), 1s);
        played.failures = failures;
        flow.shoot();
        ASSERT_TRUE(waitFor([this] { return !flow.error().isEmpty() || flow.isReviewOpen(); }));
        EXPECT_TRUE(waitFor([this] { return flow.stage() == Stage::Closed; }));
        EXPECT_EQ(navigator.currentRoute(), "/dashboard");
    }
}
