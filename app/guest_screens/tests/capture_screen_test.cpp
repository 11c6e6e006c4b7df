/*
 * Drives the guests' camera page in a QML window with a simulated camera, and checks the model,
 * the session flow, the route and the files on disk. Most tests call open(), which begins a
 * session, builds the model and shows the page; then they click items by object name and let
 * waitFor run until the expected state is there. Others build the model themselves, to give it
 * another patience or to do without a page. What the camera shall do next, such as fail or hold a
 * shot, is set on "played" before the action that meets it. Pictures of the page are saved on the
 * way.
 */
#include "guest_screens/capture_screen_model.h"

#include "cloud/core/tests/steered_booth.h"
#include "core/sound/page_announcer.h"
#include "guest_screens/phone/capture_on_phones.h"
#include "pictures/jpeg_codec.h"
#include "platform/app_paths/app_paths.h"
#include "platform/microphone/simulated_microphones.h"
#include "runner/video/desktop_video_recorder_plugin.h"
#include "session/tests/played_session.h"
#include "testing/page.h"
#include "testing/sound_server.h"
#include "testing/wait.h"

#include <QQuickItem>

using namespace std::chrono_literals;
using Stage = SessionFlow::Stage;

namespace {

// PlayedSession brings the session with its simulated camera, settings and folders. The members
// here are built after it, in the order in which they stand, and many take references to earlier
// ones, so the order must be kept.
struct CaptureScreen : testing::Test, PlayedSession {
    PreviewDisplaySettings display{preferences};
    BrightPreviewStore bright{preferences};
    LiveCameras live{hub, display, bright};
    DeviceCenter center{hub, cameraConfig};
    NoticeService notices;
    // Shared by both ends: the recorder calls through it, and the encoder answers.
    MethodChannel videoChannel{"booth/video/method"};
    SimulatedMicrophones microphones;
    DesktopVideoRecorderPlugin encoder{videoChannel, microphones, folder.path()};
    VideoRecorderClient recorder{videoChannel, live};
    SessionVideo video{recorder, sessionFolder, archive,
                       [this](const Template &design) { return compose.videoOverlay(design); }, 50ms};
    CaptureAnimations animations{api, http, folder.filePath("capture_anims")};
    AppModeHolder mode;
    Navigator navigator{mode};
    // Declared before the view, so that the page goes first when the fixture is destroyed.
    std::unique_ptr<CaptureScreenModel> model;
    std::optional<QQuickView> view;
    int videoCodes = 0; // shown
    QStringList told;   // to guests

    CaptureScreen() {
        const QImage guests("/usr/share/doc/libdlib19.1/examples/faces/2008_001322.jpg");
        // 500 by 333 is nearly 3:2, the shape of both 1800 by 1200 and 960 by 640, so scaling
        // without keeping the ratio doesn't visibly distort the faces.
        const QImage framed = guests.copy(0, 42, 500, 333);
        played.photo = compressJpeg(framed.scaled(1800, 1200, {}, Qt::SmoothTransformation), 90);
        played.live = compressJpeg(framed.scaled(960, 640, {}, Qt::SmoothTransformation), 85);
        navigator.setRoutes({"/template-select", "/session-flow", "/compose", "/dashboard"});
        // Empty texts are left out, so what is collected are the words guests saw, in their order.
        // Tests compare the whole list, so a notice nobody expected fails them too.
        QObject::connect(&notices, &NoticeService::changed, &notices, [this] {
            if (!notices.text().isEmpty()) told << notices.text();
        });
        async::wait(beautySettings.applyPreset("__sys_natural__"));
        if (const QString language = qEnvironmentVariable("PAGE_LANGUAGE"); !language.isEmpty()) // for the pictures
            async::wait(locale.choose(language));
        // Tests take templates by index, so the list must be there before they begin.
        async::wait(templates.ensureLoaded());
    }

    // Video work may still run when a test ends, and it uses members that are about to be
    // destroyed. The wait also fails a test that leaves a video behind.
    ~CaptureScreen() override {
        closePage();
        EXPECT_TRUE(waitFor([this] { return video.stage() == SessionVideo::Stage::Idle; }));
    }

    // Begins a new guest, and may be called again within a test for the next one. A failed ASSERT
    // in here ends this function, not the test that called it.
    void open(int photos, QSize size = {1280, 800}) {
        closePage();
        begin(photos);
        navigator.openRoute("/session-flow");
        model = std::make_unique<CaptureScreenModel>(tools(), flow, camera, live, navigator, "林晓与陈默的婚礼");
        ASSERT_TRUE(page::open(view.emplace(), "GuestScreens/CaptureScreen", *model, size));
        // Both are needed: the shutter must be ready, or the first click would do nothing, and a
        // live frame must have come from the camera.
        ASSERT_TRUE(
            waitFor([this] { return model->canShoot() && !live.service().frames().frame("played:1").isEmpty(); }));
        QTest::qWait(200); // for a live picture in the screenshot
    }
    // Is finished as soon as it is called, as if the guest had closed the video's code at once.
    static QCoro::Task<> closedAtOnce() { co_return; }
    std::unique_ptr<CaptureTools> tools() {
        const CaptureTools::Services services{flow,
                                              camera,
                                              video,
                                              {center, live, beautySettings, locale},
                                              templates,
                                              config,
                                              notices,
                                              animations,
                                              [this] {
                                                  // Nothing is shown in tests; the count tells how
                                                  // often a code was asked for.
                                                  ++videoCodes;
                                                  return closedAtOnce();
                                              }};
        return std::make_unique<CaptureTools>(services, QStringList());
    }
    // The view goes first, because its page still reads the model.
    void closePage() {
        view.reset();
        model.reset();
    }
    // Waits until the change is done, so that a shutter pressed on the next line counts from the
    // new number.
    void countFrom(int seconds) {
        async::wait(config.change([seconds](Settings &settings) { settings.countdownSeconds = seconds; }));
    }
};

} // namespace

// Goes the whole way with two photos, the first of them taken twice: shot, retake, keep, second
// shot, keep. The second photo needs no tap on the shutter, since keeping the first leads on to
// it.
TEST_F(CaptureScreen, LeadsAGuestToThePrint) {
    open(2);
    EXPECT_TRUE(page::savePicture(*view, "capture_ready"));
    countFrom(2);
    // Keeps the camera in the middle of its shot until the picture of that state is saved;
    // otherwise the state could pass before it is seen.
    played.isHeld = true;
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    EXPECT_EQ(model->countdown(), 2); // something happens at once
    EXPECT_TRUE(page::savePicture(*view, "capture_countdown"));
    ASSERT_TRUE(waitFor([this] { return model->isShooting(); }));
    EXPECT_TRUE(page::savePicture(*view, "capture_shooting"));
    played.isHeld = false;

    ASSERT_TRUE(waitFor([this] { return model->review()->isRetouched(); }));
    EXPECT_TRUE(page::savePicture(*view, "capture_review"));
    ASSERT_TRUE(page::click(*view, "compareButton"));
    EXPECT_TRUE(model->review()->isComparing());
    EXPECT_TRUE(page::savePicture(*view, "capture_compare"));
    ASSERT_TRUE(page::click(*view, "retakeButton"));
    // The count of shots shows that the camera really fired again, and that the review is not
    // still the one of the first shot.
    ASSERT_TRUE(waitFor([this] { return played.shots == 2 && model->review()->isDecidable(); }));
    EXPECT_FALSE(model->review()->isComparing());
    ASSERT_TRUE(page::click(*view, "keepButton"));
    // shot() counts from 1, so 2 is the second photo.
    ASSERT_TRUE(waitFor([this] { return model->shot() == 2 && model->review()->isDecidable(); }));
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return navigator.currentRoute() == "/compose"; }));
    // Closing the page must not end the session, so the flow is looked at afterwards.
    closePage();
    EXPECT_TRUE(flow.isComplete()); // the print page goes on with it
}

// Each size of screen is a guest of its own, who records, nearly leaves, stops and asks for the
// code.
TEST_F(CaptureScreen, RecordsABlessing) {
    const struct {
        QSize size;
        QString name;
    } screens[] = {{{1280, 800}, ""}, {{1920, 1080}, "_wide"}, {{1080, 1920}, "_portrait"}};
    // Presses the button again in the first second of each recording. The object is the context of
    // the connection, which therefore ends with the test, before the fixture is taken down.
    QObject secondTap; // many people tap everything twice
    QObject::connect(&video, &SessionVideo::changed, &secondTap, [this] {
        if (video.stage() == SessionVideo::Stage::Recording && video.seconds() == 0)
            model->tools()->recording()->press();
    });
    int guest = 0;
    for (const auto &[size, name] : screens) {
        ++guest;
        open(1, size);
        ASSERT_TRUE(page::click(*view, "videoMode"));
        EXPECT_TRUE(page::savePicture(*view, "capture_video" + name));
        ASSERT_TRUE(page::click(*view, "recordButton"));
        // Getting to a full second shows that the second tap didn't stop the recording.
        ASSERT_TRUE(waitFor([this] { return video.seconds() >= 1; }));
        EXPECT_FALSE(model->canShoot());
        EXPECT_TRUE(page::savePicture(*view, "capture_recording" + name));
        ASSERT_TRUE(page::click(*view, "panelButton"));
        EXPECT_TRUE(page::savePicture(*view, "capture_recording_panel" + name));
        // Cancelling the question has to leave the recording running, as the next tap on the
        // button is meant to stop it.
        ASSERT_TRUE(page::click(*view, "backButton")); // asks first
        ASSERT_TRUE(page::click(*view, "dialogCancel"));
        ASSERT_TRUE(page::click(*view, "recordButton"));
        ASSERT_TRUE(waitFor([this] { return !model->tools()->recording()->savedPath().isEmpty(); }));
        EXPECT_TRUE(page::savePicture(*view, "capture_video_saved" + name));
        // Videos of earlier rounds stay in the folder: 2 files after the first guest, 6 after the
        // third.
        EXPECT_EQ(files("视频").size(), 2 * guest) << "the video and its cover";
        ASSERT_TRUE(page::click(*view, "savedVideoCode"));
        EXPECT_EQ(videoCodes, guest);
        ASSERT_TRUE(page::click(*view, "savedVideoDone"));
        EXPECT_EQ(navigator.currentRoute(), "/dashboard") << "the next group gets an album of its own";
    }
}

// With a photo kept, closing the saved video leaves the guest on this page, while somebody with
// nothing but a video is led to the dashboard. The test then drops a second video and goes on with
// the photo that is due.
TEST_F(CaptureScreen, WhoHasTakenPhotosGoesOnAfterABlessing) {
    open(2);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    // Must be set before the keep button is clicked, because keeping starts the second shot, and
    // that is the one to fail.
    played.failures = 1; // so that one photo is kept, and nothing goes on
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return !model->error().isEmpty(); }));
    ASSERT_TRUE(page::click(*view, "panelButton"));
    ASSERT_TRUE(page::click(*view, "videoMode"));
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return video.seconds() >= 1; }));
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return model->tools()->isVideoShown(); }));
    ASSERT_TRUE(page::click(*view, "savedVideoDone"));
    EXPECT_TRUE(page::savePicture(*view, "capture_video_panel"));
    // Taken after the first video was saved, so the comparison below is about the cancelled one
    // alone.
    const qsizetype saved = files("视频").size();
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return video.stage() == SessionVideo::Stage::Recording; }));
    ASSERT_TRUE(page::click(*view, "recordCancel"));
    // Dropping a video takes a moment, and until then the page is locked and would ignore the
    // change to photos.
    ASSERT_TRUE(waitFor([this] { return !model->tools()->isLocked(); }));
    EXPECT_EQ(files("视频").size(), saved) << "it was dropped";
    ASSERT_TRUE(page::click(*view, "photoMode"));
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    EXPECT_TRUE(waitFor([this] { return model->review()->isShown(); }));
}

// A missing microphone costs the sound, not the video. The list must hold this one notice, so
// saying it twice would fail as well.
TEST_F(CaptureScreen, RecordsWithoutAMicrophoneAndSaysSo) {
    microphones.setPlugged(false);
    open(1);
    ASSERT_TRUE(page::click(*view, "videoMode"));
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return video.seconds() >= 1; }));
    EXPECT_EQ(told, QStringList("notice_video_silent")) << "before the guest has said much";
    ASSERT_TRUE(page::click(*view, "recordButton"));
    EXPECT_TRUE(waitFor([this] { return !model->tools()->recording()->savedPath().isEmpty(); }));
}

// The guest before has gone, and no disk took the video until now.
TEST_F(CaptureScreen, ShowsNobodyTheVideoOfTheGuestBefore) {
    // Both places have to be blocked, or the video could still be stored in the other one.
    const QStringList roots{folder.filePath("photos"), folder.filePath("晴岚映像拍摄记录")};
    const auto setRoots = [&roots](const QString &from, const QString &to) {
        for (const QString &root : roots)
            QFile::rename(root + from, root + to);
    };
    open(1);
    ASSERT_TRUE(page::click(*view, "videoMode"));
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return video.seconds() >= 1; }));
    setRoots("", ".away");
    // Plain files with the names of the folders keep anybody from creating the folders anew, so
    // saving fails and the video is held.
    for (const QString &root : roots)
        replaceFile(root, "in the way");
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return video.stage() == SessionVideo::Stage::Held; }));
    // The guest leaves while the video still waits for a disk.
    model->leave();
    EXPECT_EQ(navigator.currentRoute(), "/dashboard");

    open(1);
    // The files have to go before the folders come back, because QFile::rename doesn't overwrite
    // what is there.
    for (const QString &root : roots)
        QFile::remove(root);
    setRoots(".away", "");
    countFrom(2);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    // The held video is stored during the next guest's session. That guest must neither see its
    // path nor get a notice about it.
    ASSERT_TRUE(waitFor([this] { return video.stage() == SessionVideo::Stage::Idle; }));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    EXPECT_EQ(model->tools()->recording()->savedPath(), QString());
    EXPECT_EQ(told, QStringList());
}

// The blessing costs its sound, and the next guest shoots as ever.
TEST_F(CaptureScreen, RecordsWhileTheSoundServerHangs) {
    const SoundServer server;
    ASSERT_TRUE(server.isReady());
    // Asks the system's sound server, unlike the simulated microphones of the fixture.
    const auto hanging = systemMicrophones();
    // Built on the fixture's channel, so that the recordings of this test go through these
    // microphones.
    DesktopVideoRecorderPlugin recorder(videoChannel, *hanging, folder.path());
    // Comes after the server has shown that it is ready, so the test meets a server that stops
    // answering, not one that was never there.
    server.setHanging(true);
    open(1);
    ASSERT_TRUE(page::click(*view, "videoMode"));
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return video.seconds() >= 1; }));
    EXPECT_EQ(told, QStringList("notice_video_silent"));
    ASSERT_TRUE(page::click(*view, "recordButton"));
    ASSERT_TRUE(waitFor([this] { return !model->tools()->recording()->savedPath().isEmpty(); }));
    // A new session, to see that nothing of the hanging server holds up the camera.
    open(1);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    EXPECT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
}

// Whatever goes on at the page, finger and phone can do the same, and what may not be touched does nothing.
TEST_F(CaptureScreen, OneRuleSaysWhatMayBeTouched) {
    // Walks one session through the activities of the page in a fixed order. At each step the
    // model, the exit question and the phone's list of actions must agree with the table. Where
    // the page is locked, the forbidden actions are then tried through the models, without the
    // buttons that might be hidden, and nothing may change.
    SteeredBooth phones({30ms, 200ms});
    phones.token();
    open(3);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    played.failures = 1; // so that one photo is kept, and nothing goes on
    model->review()->keep();
    ASSERT_TRUE(waitFor([this] { return !model->error().isEmpty(); }));
    // Long enough for the step "a countdown" to be seen before the shot begins.
    countFrom(3);

    // Opened again with the phone's session among its arguments; the handle below stands for this
    // topmost page.
    navigator.openRoute("/session-flow", {{phoneSession, phones.remote_->session()}});
    PageHandle page(navigator, navigator.pages().last());
    const RemoteScreen phone = CaptureOnPhones::screen(
        std::make_shared<CaptureOnPhones>(*phones.remote_, *model, locale, navigator, QVariantMap(), page));
    CaptureTools &tools = *model->tools();
    RecordingModel &recording = *tools.recording();
    ShotReviewModel &review = *model->review();
    // Makes a condition for waitFor out of an activity. It refers to the tools, so it must not
    // outlive them.
    const auto is = [&](CaptureTools::Activity activity) {
        return [&tools, activity] { return tools.activity() == activity; };
    };
    using enum CaptureTools::Activity;
    const QString all = "changeTemplate mirror capture return";
    // Each step starts where the one before has ended, so rows can't be moved or left out. An
    // empty "enter" means that the state comes by itself, as a photo follows the countdown. The
    // last column lists the phone's actions in the order in which they are sent.
    const struct {
        const char *name;
        std::function<void()> enter;
        std::function<bool()> isThere;
        bool canShoot, isFree;
        QString question, onPhones;
    } steps[] = {
        {"photos", [] {}, is(Idle), true, true, "", all},
        {"videos", [&] { recording.choose(true); }, is(Idle), false, true, "", ""},
        {"a video begins", [&] { recording.press(); }, is(Recording), false, false, "", ""},
        {"a video", [] {}, [&] { return recording.isRecording() && video.seconds() > 0; }, false, false,
         "capture_exit_video", ""},
        {"a saved video", [&] { recording.press(); }, is(Watching), false, false, "", ""},
        {"videos again", [&] { recording.closeSaved(); }, is(Idle), false, true, "", ""},
        {"a kept photo", [&] { review.view(0); }, is(Viewing), false, false, "capture_exit_review", "confirm retake"},
        {"photos again",
         [&] {
             // Here nothing new was taken: keeping a photo that is only viewed closes the view.
             review.keep();
             recording.choose(false);
         },
         is(Idle), true, true, "", all},
        {"the camera's settings", [&] { tools.openSettings(); }, is(Adjusting), false, false, "", ""},
        {"none of them",
         [&] {
             // The camera's settings are still being read after they open, and they are closed
             // once that is done.
             waitFor([&] { return tools.settings()->isIdle(); });
             tools.closeSettings();
         },
         is(Idle), true, true, "", all},
        {"a countdown", [&] { model->shoot(nullptr); }, is(Shooting), false, false, "capture_exit_countdown", ""},
        {"a photo", [] {}, [&] { return model->isShooting(); }, false, false, "capture_exit_photos", ""},
        {"a decision", [] {}, [&] { return review.isDecidable(); }, false, false, "capture_exit_review",
         "confirm retake"},
    };
    // Without a slow camera the step "a photo" could be over before it is noticed.
    played.delay = 500ms;
    // What the forbidden actions below try to change, noted before the first step.
    const QString design = model->templateId();
    const bool isMirrored = model->isMirrored();
    for (const auto &step : steps) {
        SCOPED_TRACE(step.name);
        step.enter();
        ASSERT_TRUE(waitFor(step.isThere));
        EXPECT_EQ(model->canShoot(), step.canShoot);
        EXPECT_EQ(!tools.isLocked(), step.isFree);
        EXPECT_EQ(tools.canAdjust(), step.isFree);
        EXPECT_EQ(model->exitQuestion(), step.question);
        QStringList actions;
        for (const QJsonValue &action : phone.state()["actions"].toArray())
            if (action != "compare") actions << action.toString();
        EXPECT_EQ(actions.join(' '), step.onPhones);

        const CaptureTools::Activity before = tools.activity();
        const bool isVideo = recording.isChosen();
        // Tried just where it must do nothing. Where it is allowed it would start a countdown, and
        // the next step would not find its beginning.
        if (!step.canShoot) model->shoot(nullptr);
        // In a free step the actions below are allowed and would have their effect.
        if (step.isFree) continue;
        recording.choose(!isVideo);
        // During a recording the button may be pressed, as it ends the video, so this is tried in
        // the other locked states.
        if (!recording.isRecording()) recording.press();
        review.view(0);
        tools.openSettings();
        tools.setMirrored(!isMirrored);
        tools.switchTemplate(templates.templates()[1].id);
        // The choice, the opening of settings and the new template were all refused if the page is
        // still at what it was doing.
        EXPECT_EQ(tools.activity(), before);
        EXPECT_EQ(recording.isChosen(), isVideo);
        EXPECT_EQ(model->isMirrored(), isMirrored);
        EXPECT_EQ(model->templateId(), design);
    }
    EXPECT_EQ(phone.state()["selectedTemplateId"], design);
    // Looks for an open dialog by its type. QML adds a suffix of its own to such class names, so
    // their beginning is compared. The search goes through child objects, not visual items.
    const auto isAsked = [this] {
        const QList<QObject *> all = view->rootObject()->findChildren<QObject *>();
        return std::ranges::any_of(all, [](const QObject *one) {
            return QByteArray(one->metaObject()->className()).startsWith("ExitQuestion") &&
                   one->property("opened").toBool();
        });
    };
    ASSERT_TRUE(page::click(*view, "backButton"));
    ASSERT_TRUE(waitFor(isAsked));
    async::wait(phone.perform({{"action", "changeTemplate"}}));
    EXPECT_TRUE(waitFor([&] { return !isAsked(); })) << "whoever goes on at the phone has answered";
    EXPECT_EQ(navigator.pages().last().arguments["activeTemplateId"], design)
        << "the guest's, not the event's usual one";
    // Ends the session while the phone's side, which was made in this test, still exists.
    model->leave();
}

// What is said ends when a page opens, so the first words come after that.
TEST_F(CaptureScreen, BeginsWithWordsThatAreHeardToTheirEnd) {
    // A script named like the player stands in for it. It waits 0.3 seconds and then writes the
    // name of the sound into a log, so a sound that is broken off before leaves no trace, and the
    // log holds what was heard to its end.
    const QByteArray path = qgetenv("PATH");
    const QString player = folder.filePath("paplay");
    replaceFile(player, "#!/bin/sh\nsleep 0.3\nbasename \"$1\" .wav >>\"$0.log\"\n");
    QFile::setPermissions(player, QFile::ReadUser | QFile::ExeUser);
    // The folder goes in front, so that the script is found before a real player.
    qputenv("PATH", folder.path().toUtf8() + ":" + path);
    SoundService sounds{AppPaths::shipped("assets/sounds"), config};
    VoiceService voice{AppPaths::shipped("assets/voice"), config, sounds};
    // The model is built within the change of route itself, so its first words meet the moment in
    // which the page opens.
    QObject::connect(&navigator, &Navigator::changed, &navigator, [this] {
        if (navigator.currentRoute() == "/session-flow")
            model = std::make_unique<CaptureScreenModel>(tools(), flow, camera, live, navigator, QString());
    });
    const PageAnnouncer announcer(navigator, mode, voice);
    flow.setCues(audibleCues(voice, sounds));
    // Counts in the whole log, which grows from page to page.
    const auto heard = [&player](const char *words) { return readFile(player + ".log").count(words); };
    // After the second page each phrase must have been heard twice in all. A phrase that was cut
    // off is missing, and one that was said twice on a page is too many.
    for (int page : {1, 2}) {
        closePage();
        begin(1);
        navigator.openRoute("/session-flow");
        EXPECT_TRUE(waitFor([&] { return heard("natural_capture_ready") == page && heard("natural_open") == page; }));
    }
    // The cues use the voice and the sounds of this test, while the flow lives on in the fixture.
    flow.setCues({});
    // The environment belongs to the whole process, so later tests would otherwise find the
    // script.
    qputenv("PATH", path);
}

// The second photo fails after the first was kept. From there the guest can look at the first
// photo, close it again, take it anew or leave, and the exit question can be cancelled without
// losing anything.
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
    // The photo is kept already, so this closes the view and starts no shot.
    ASSERT_TRUE(page::click(*view, "keepButton"));
    EXPECT_FALSE(model->review()->isShown());
    ASSERT_TRUE(page::click(*view, "viewPhoto1"));
    ASSERT_TRUE(page::click(*view, "backButton")); // asks first
    ASSERT_TRUE(page::click(*view, "dialogCancel"));
    ASSERT_TRUE(page::click(*view, "retakeButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    // The retake belongs to the photo that was viewed, although the second one was due.
    EXPECT_EQ(model->shot(), 1);

    ASSERT_TRUE(page::click(*view, "backButton"));
    EXPECT_TRUE(page::savePicture(*view, "capture_exit"));
    ASSERT_TRUE(page::click(*view, "dialogCancel"));
    // Cancelling goes back to the decision the guest was at.
    EXPECT_EQ(flow.stage(), Stage::Review);
    ASSERT_TRUE(page::click(*view, "backButton"));
    ASSERT_TRUE(page::click(*view, "dialogConfirm"));
    EXPECT_EQ(navigator.currentRoute(), "/dashboard");
    // A session left before its print is finished is recorded as cancelled.
    EXPECT_EQ(records.records()[0].status, SessionStatus::Cancelled);
}

// Guests who tapped "retake" on their finished print by mistake, or whose camera fails, don't lose it.
TEST_F(CaptureScreen, LeadsBackToThePrintThatIsThere) {
    open(1);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return navigator.currentRoute() == "/compose"; }));

    // Opens the camera page anew on a session with a finished print. Either one photo is to be
    // taken again, or, by choosing the same design once more, the whole set. The old page is
    // closed first, and the new model is built when the flow is already in its new state.
    const auto retake = [this](bool isAll = false) {
        closePage();
        navigator.replaceRoute("/session-flow");
        if (isAll)
            flow.changeDesign(flow.design());
        else
            flow.shootAgain(0);
        model = std::make_unique<CaptureScreenModel>(tools(), flow, camera, live, navigator, QString());
        ASSERT_TRUE(page::open(view.emplace(), "GuestScreens/CaptureScreen", *model));
    };
    retake();
    ASSERT_TRUE(page::click(*view, "panelButton"));
    ASSERT_TRUE(page::click(*view, "viewPhoto1"));
    EXPECT_TRUE(page::savePicture(*view, "capture_view_last"));
    ASSERT_TRUE(page::click(*view, "keepButton"));
    EXPECT_EQ(navigator.currentRoute(), "/compose");
    // Nobody waits for a full minute here: the guest leaves during the countdown, and the count of
    // shots below stays at 1, from the first print.
    countFrom(60);
    for (bool isAll : {false, true}) {
        retake(isAll);
        ASSERT_TRUE(page::click(*view, "shutterButton"));
        ASSERT_TRUE(page::click(*view, "backButton"));
        ASSERT_TRUE(page::click(*view, "dialogConfirm"));
        EXPECT_EQ(navigator.currentRoute(), "/compose");
        // The flow must be back at the finished print after both kinds of retake, with its photos
        // complete.
        EXPECT_EQ(flow.stage(), Stage::Ready);
        EXPECT_TRUE(flow.isComplete());
        EXPECT_EQ(played.shots, 1);
    }

    // The same way back, asked for at the phone instead of the page.
    SteeredBooth phones({30ms, 200ms});
    retake();
    PageHandle page(navigator, navigator.pages().last());
    const RemoteScreen phone = CaptureOnPhones::screen(
        std::make_shared<CaptureOnPhones>(*phones.remote_, *model, locale, navigator, QVariantMap(), page));
    EXPECT_EQ(async::wait(phone.perform({{"action", "return"}})), "已返回成片");
    EXPECT_EQ(navigator.currentRoute(), "/compose");
}

// The camera disappears while the page is open, and the page must offer a search instead of the
// shutter.
TEST_F(CaptureScreen, FindsACameraThatComesBack) {
    open(1);
    played.plug(false);
    ASSERT_TRUE(waitFor([this] { return model->cameraId().isEmpty(); }));
    EXPECT_TRUE(page::savePicture(*view, "capture_no_camera"));
    // Slow enough that the running search can be checked and pictured.
    played.searchTime = 3s;
    // The field is set without calling plug() again, and the click on the search button follows.
    played.plugged = true;
    ASSERT_TRUE(page::click(*view, "searchCameras"));
    EXPECT_TRUE(model->isSearching());
    EXPECT_TRUE(page::savePicture(*view, "capture_searching"));
    EXPECT_TRUE(waitFor([this] { return model->canShoot(); }));
}

// The choice is stored in the camera's settings, so it must hold for the next session too,
// although another camera is still plugged in.
TEST_F(CaptureScreen, ACameraOnTheNetworkServesAllGuestsOnceItIsPicked) {
    const QString network = "ptpip:192.168.1.9:15740";
    played.others = {{.id = network, .name = "Z 6"}};
    played.plug(true); // behind it in the list
    begin(1);
    EXPECT_EQ(camera.key(), "played:1");
    const auto beside = tools();
    // The camera is chosen by its place in the list of names, so the place is looked up instead of
    // assumed.
    beside->chooseCamera(int(beside->cameraNames().indexOf("Z 6")));
    // The key is checked after the choice has been stored, because the next session begins with
    // what is stored.
    ASSERT_TRUE(waitFor([&] { return cameraConfig.current().cameraId == network; }));
    begin(1);
    EXPECT_EQ(camera.key(), network);
}

// Takes pictures of the main states on a wide and an upright screen, with four photos to be taken.
TEST_F(CaptureScreen, FitsOtherScreens) {
    const struct {
        QSize size;
        QString name;
    } screens[] = {{{1920, 1080}, "wide"}, {{1080, 1920}, "portrait"}};
    for (const auto &[size, name] : screens) {
        // Set again in each round, since the round before ended with a countdown of 3 seconds.
        countFrom(0);
        // The review shows that it will go on by itself, but 600 seconds are far more than the
        // test needs, so it doesn't.
        async::wait(config.change([](Settings &settings) {
            settings.reviewAutoAdvance = true;
            settings.reviewAutoAdvanceSeconds = 600;
        }));
        open(4, size);
        EXPECT_TRUE(page::savePicture(*view, "capture_ready_" + name));
        ASSERT_TRUE(page::click(*view, "panelButton"));
        EXPECT_TRUE(page::savePicture(*view, "capture_panel_" + name));
        ASSERT_TRUE(page::click(*view, "shutterButton"));
        ASSERT_TRUE(waitFor([this] { return model->review()->isRetouched(); }));
        EXPECT_TRUE(page::savePicture(*view, "capture_review_" + name));
        // The retake shall be caught in its countdown, so there must be one.
        countFrom(3);
        ASSERT_TRUE(page::click(*view, "retakeButton"));
        ASSERT_TRUE(page::click(*view, "panelButton"));
        EXPECT_TRUE(page::savePicture(*view, "capture_countdown_" + name));
    }
}

// The shutter waits as long as somebody adjusts the camera.
TEST_F(CaptureScreen, AdjustsTheCameraBesideTheLivePicture) {
    // Gives the simulated camera the usual choices for each setting, with the current value at 0,
    // so that the page has something to step through. The colour temperature gets a value alone.
    for (const QString &name : {camera_param::aperture, camera_param::shutterSpeed, camera_param::iso,
                                camera_param::whiteBalance, camera_param::focus})
        played.settings[camera_param::settingOf(name).eosCode] = {0, camera_param::settingOf(name).usualChoices()};
    played.settings[camera_param::settingOf(camera_param::kelvin).eosCode].current = 5200;
    const struct {
        QSize size;
        QString name;
    } screens[] = {{{1280, 800}, ""}, {{1920, 1080}, "_wide"}, {{1080, 1920}, "_portrait"}};
    for (const auto &[size, name] : screens) {
        open(2, size);
        ASSERT_TRUE(page::click(*view, "panelButton"));
        ASSERT_TRUE(page::click(*view, "capture-camera-settings"));
        ASSERT_TRUE(waitFor([this] { return model->tools()->settings()->isReadOk(); }));
        // Open settings lock the shutter, and closing them at the end of the round frees it.
        EXPECT_FALSE(model->canShoot());
        EXPECT_TRUE(page::savePicture(*view, "capture_settings" + name));
        ASSERT_TRUE(page::click(*view, "camera-quick-iso-next"));
        // The step to the next value is sent to the camera, and the calibration begins when that
        // is done.
        EXPECT_TRUE(waitFor([this] { return model->tools()->settings()->isIdle(); }));
        ASSERT_TRUE(page::click(*view, "scene-auto-calibrate"));
        EXPECT_TRUE(page::savePicture(*view, "calibration_options" + name));
        ASSERT_TRUE(page::click(*view, "calibrationProceed"));
        // Calibration goes from its options to a region, which is tapped in the test picture, and
        // then to advice. Each stage is awaited, because a tap that comes too early would find
        // nothing.
        ASSERT_TRUE(
            waitFor([this] { return model->tools()->settings()->calibration()->stage() == SceneCalibration::Region; }));
        ASSERT_TRUE(page::placeOf(*view, "scene-metering-image"));
        EXPECT_TRUE(page::savePicture(*view, "calibration_region" + name));
        ASSERT_TRUE(page::click(*view, "scene-metering-image"));
        ASSERT_TRUE(
            waitFor([this] { return model->tools()->settings()->calibration()->stage() == SceneCalibration::Advice; }));
        EXPECT_TRUE(page::savePicture(*view, "calibration_advice" + name));
        // Ends the calibration at its advice, and the settings can be closed again.
        ASSERT_TRUE(page::click(*view, "calibrationCancel"));
        ASSERT_TRUE(page::click(*view, "camera-settings-close"));
        EXPECT_TRUE(waitFor([this] { return model->canShoot(); }));
    }
    EXPECT_EQ(originals(), 0) << "test shots are no guest's";
}

// A touch anywhere counts as a sign of life, also in a dialog over the page. The model is built
// here instead of in open(), to give it a patience of 7 seconds.
TEST_F(CaptureScreen, GoesHomeWhenNobodyTouchesTheCamerasSettings) {
    begin(1);
    navigator.openRoute("/session-flow");
    model = std::make_unique<CaptureScreenModel>(tools(), flow, camera, live, navigator, QString(), QVariantMap(), 7s);
    ASSERT_TRUE(page::open(view.emplace(), "GuestScreens/CaptureScreen", *model));
    ASSERT_TRUE(page::click(*view, "capture-camera-settings-compact"));
    ASSERT_TRUE(page::click(*view, "scene-auto-calibrate"));
    const auto option = page::placeOf(*view, "calibration-card"); // in a dialog over the page
    ASSERT_TRUE(option);
    // Taps for 8 seconds, one more than the patience, with about 100 ms between the taps. If they
    // didn't count, the page would have gone home by then.
    for (const QDeadlineTimer longer(8000); !longer.hasExpired(); QTest::qWait(100))
        page::tap(*view, *option);
    EXPECT_EQ(navigator.currentRoute(), "/session-flow") << "while somebody touches it";
    // The taps have ended, so now the patience runs out and the session is closed.
    EXPECT_TRUE(waitFor([this] { return navigator.currentRoute() == "/dashboard"; }));
    EXPECT_EQ(flow.stage(), Stage::Closed);
}

// Another template needs a new set of photos and begins a new group in the album, while a tap on
// the present one must cost the guest nothing.
TEST_F(CaptureScreen, SwitchesTheTemplateForANewSet) {
    open(2);
    const Template present = templates.templates()[0], next = templates.templates()[1];
    // Sets the design outright, so that the test knows which of the two is the present one.
    flow.changeDesign(present);
    ASSERT_TRUE(page::click(*view, "shutterButton"));
    ASSERT_TRUE(waitFor([this] { return model->review()->isDecidable(); }));
    played.failures = 1; // stops before the second photo
    ASSERT_TRUE(page::click(*view, "keepButton"));
    ASSERT_TRUE(waitFor([this] { return model->canShoot(); }));
    ASSERT_TRUE(page::click(*view, "panelButton"));
    ASSERT_TRUE(page::click(*view, "templatePreviewToggle"));
    EXPECT_TRUE(page::savePicture(*view, "capture_template"));
    ASSERT_TRUE(page::click(*view, "templatePreviewToggle"));
    ASSERT_TRUE(page::click(*view, "mirrorToggle"));
    EXPECT_TRUE(model->isMirrored());
    auto *cards = view->rootObject()->findChild<QQuickItem *>("capturePanelCards");
    // The lowest position of the list: with 1500 of content in a height of 800 it would be 700.
    cards->setProperty("contentY", cards->property("contentHeight").toReal() - cards->height()); // scrolled down
    ASSERT_TRUE(page::click(*view, "switchTemplate"));
    QTest::qWait(300); // for the templates in the picture
    EXPECT_TRUE(page::savePicture(*view, "capture_switch"));
    ASSERT_TRUE(page::click(*view, "switchTo-" + present.id));
    EXPECT_EQ(model->keptCount(), 1) << "it is the guests' already";
    ASSERT_TRUE(page::click(*view, "switchTemplate"));
    // Noted after the present template was tapped and before the other one is, so that the
    // difference comes from the real switch.
    const BatchId before = async::wait(sessionFolder.group()).batch;
    ASSERT_TRUE(page::click(*view, "switchTo-" + next.id));
    EXPECT_EQ(model->templateName(), next.name);
    EXPECT_EQ(model->keptCount(), 0);
    EXPECT_EQ(originals(), 1) << "what was taken stays in the album";
    EXPECT_NE(async::wait(sessionFolder.group()).batch, before);
}

// While the guest's phone shows the code, the review is held: neither its own clock nor the
// patience of the page may run out. Once released, the session goes on to the print without a
// touch, in both rounds.
TEST_F(CaptureScreen, WhoeverLeavesWithTheCodeOnTheirPhoneHasAPrint) {
    for (bool hasClock : {true, false}) {
        async::wait(config.change([hasClock](Settings &settings) {
            settings.reviewAutoAdvance = hasClock;
            settings.reviewAutoAdvanceSeconds = 1;
        }));
        begin(1);
        navigator.openRoute("/session-flow");
        model =
            std::make_unique<CaptureScreenModel>(tools(), flow, camera, live, navigator, QString(), QVariantMap(), 1s);
        flow.shoot();
        ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
        flow.holdReview(true);
        // Longer than the clock and the patience, which are 1 second each, so either of them would
        // have acted if it were not held.
        QTest::qWait(1500); // the code is still there, and nobody touches it
        flow.holdReview(false);
        EXPECT_TRUE(waitFor([this] { return navigator.currentRoute() == "/compose"; }));
        // With the clock the argument is 0 or missing, as both read as 0; without it the print
        // page is given 1.
        EXPECT_EQ(navigator.pages().last().arguments.value("patience").toInt(), hasClock ? 0 : 1);
    }
}

// No page is opened here: the model alone has to notice that nobody is there and close the session
// after 1 second.
TEST_F(CaptureScreen, LeavesNoPhotosOnTheScreenWhenTheGuestHasGone) {
    for (int failures : {1, 0}) { // it waits for the shutter button, or for a decision
        begin(2);
        navigator.openRoute("/session-flow");
        model =
            std::make_unique<CaptureScreenModel>(tools(), flow, camera, live, navigator, QString(), QVariantMap(), 1s);
        // With 1 the first shot fails and the flow waits for the shutter; with 0 it succeeds and
        // the review waits for a decision.
        played.failures = failures;
        flow.shoot();
        // Either state will do, as each round comes to its own, and the patience is tested from
        // there.
        ASSERT_TRUE(waitFor([this] { return !flow.error().isEmpty() || flow.isReviewOpen(); }));
        EXPECT_TRUE(waitFor([this] { return flow.stage() == Stage::Closed; }));
        EXPECT_EQ(navigator.currentRoute(), "/dashboard");
    }
}
