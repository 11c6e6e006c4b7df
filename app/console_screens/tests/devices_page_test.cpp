/*
 * Tests the devices page, the camera card of the settings and the hardware test with simulated
 * cameras and a printer that exists only in memory. DevicesPage opens the route and makes the
 * page's model, and PhotosWay adds what a photo needs on its way to the paper. Each test starts
 * the booth before it builds a model. Cameras and pictures arrive in their own time, so the tests
 * wait for a condition, and each step builds on the state that the last one left.
 */
#include "camera_control/camera_section_model.h"
#include "camera_control/tests/control_booth.h"
#include "cameras/camera_test_model.h"
#include "cameras/tests/sdk_host_booth.h"
#include "console_screens/device_summary.h"
#include "console_screens/devices/devices_page_model.h"
#include "console_screens/devices/hardware_test_model.h"
#include "console_screens/settings_model.h"
#include "guest_screens/start/guest_camera.h"
#include "session/tests/played_session.h"
#include "testing/page.h"
#include "testing/wait.h"
#include "testing/wifi_camera.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Prints at once, when it is plugged in and on.
struct InstantPrinter : PrintDriver {
    // Read when the printers are listed, as is the status, so a test refreshes the list after
    // changing either.
    bool isThere = false;
    PrinterStatus status = PrinterStatus::Ready;
    // Counts the orders and numbers them too: the first one is "DS620-1".
    int jobs = 0;

    QString id() const override { return "instant"; }
    bool laysOutItself() const override { return true; }
    QCoro::Task<QList<PrinterInfo>> listPrinters() override {
        QList<PrinterInfo> printers;
        if (isThere)
            printers << PrinterInfo{.id = "instant:DS620", .name = "DS620", .manufacturer = "DNP", .status = status};
        co_return std::move(printers);
    }
    QCoro::Task<QString> submit(PrintOrder) override { co_return "DS620-" + QString::number(++jobs); }
    // Each job is done at the first question, so no test has to wait for paper.
    QCoro::Task<DriverJobState> jobState(QString, QString) override {
        co_return DriverJobState{PrintJobStatus::Done, {}};
    }
    QCoro::Task<DriverJobState> stateOfOrder(QString, QString) override {
        co_return DriverJobState{PrintJobStatus::Done, {}};
    }
    QCoro::Task<> cancel(QString, QString) override { co_return; }
};

struct DevicesPage : testing::Test, ControlBooth {
    AppModeHolder mode;
    // Members are built from top to bottom, so the mode has to stand above the navigator.
    Navigator navigator{mode};
    NoticeService notices;
    PrinterList printers{{}};
    // Optional, because it can be made only when the constructor's body has opened the page that
    // it belongs to.
    std::optional<PageHandle> page;

    DevicesPage() : ControlBooth({.photoFolder = "/usr/share/doc/libdlib19.1/examples/faces"}) {
        navigator.setRoutes({"/device-center"});
        navigator.openRoute("/device-center");
        page.emplace(navigator, navigator.pages().last());
    }
    // Runs before the members are destroyed, so work still under way can end while what it uses is
    // there.
    ~DevicesPage() override { async::finishAll(30s); }
    // Each call makes a new model, so a test can compare a page that has been open for a while
    // with a fresh one.
    std::unique_ptr<DevicesPageModel> open() {
        return std::make_unique<DevicesPageModel>(control, drivers.wifi(), printers, notices, navigator, *page);
    }
};

// All that a photo passes from the shutter to the paper.
struct PhotosWay {
    // The order matters, whatever the initializer list says: folders needs config and events, and
    // today needs events and folders.
    AppConfig config;
    EventService events;
    EventFolders folders;
    EventOfToday today{events, folders};
    TemplateService templates;
    FontCatalog fonts;
    TemplateCompose compose{templates, fonts, [](const Template &) { return 0; }};
    PrintComposer composer{compose, {}, [](const QString &) { return QUrl(); }};
    PrintHistoryStore history;
    // The list below owns the driver. This pointer stays behind so that a test can plug the
    // printer in or turn it off.
    InstantPrinter *paper = new InstantPrinter;
    // A lambda called on the spot fills the vector, since a unique_ptr can't be copied out of a
    // braced list.
    PrinterList reachable{[this] {
        std::vector<std::unique_ptr<PrintDriver>> drivers;
        drivers.emplace_back(paper);
        return drivers;
    }()};
    // Short intervals, so that the tests get on quickly.
    PrinterService printing{history, reachable, {}, {.jobs = 20ms, .printers = 50ms}};

    PrinterProfileService profiles;
    const PrintDesk desk;

    explicit PhotosWay(DevicesPage &booth)
        : config(booth.preferences), events(booth.preferences, booth.folder.path()),
          folders(config, booth.preferences, events, booth.folder.path()),
          templates(booth.preferences, booth.folder.filePath("pictures")), history(booth.folder.path()),
          profiles(booth.preferences), desk{printing, profiles, booth.notices, booth.locale} {
        async::wait(templates.ensureLoaded());
    }
    // What is under way must end before these members go, which is earlier than the fixture's own
    // wait.
    ~PhotosWay() {
        printing.stop();
        async::finishAll(30s);
    }
    HardwareTestModel::Chain chain(CameraHub &hub) { return {hub, composer, templates, today, desk}; }
};

} // namespace

// One model goes through it all: pictures in three sizes, two steps of a setting, a change that
// the camera refuses, a switch to the webcam, and a camera that is pulled.
TEST_F(DevicesPage, ShowsAndSetsTheCamera) {
    ASSERT_TRUE(start());
    const auto model = open();
    ASSERT_TRUE(waitFor([&] { return model->params()->state() == DeviceParamsModel::Ready; }));
    ASSERT_TRUE(waitFor([&] { return service.frames().isFresh(eosId) || !model->cameraId().isEmpty(); }));
    for (const QSize size : {QSize(1015, 1700), QSize(1640, 1700), QSize(1040, 2600)}) { // inside the console's frame
        QQuickView view;
        ASSERT_TRUE(page::open(view, "ConsoleScreens/devices/DevicesPage", *model, size));
        ASSERT_TRUE(waitFor([this] { return service.frames().isFresh(eosId); }));
        // Battery and lens come once it is connected.
        ASSERT_TRUE(waitFor([&] { return model->cameras().first().facts[0].value == "100%"; }));
        QTest::qWait(300); // for the live picture
        EXPECT_TRUE(page::savePicture(view, QString("devices_%1").arg(size.width())));
    }
    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/devices/DevicesPage", *model, {1015, 2400}));
    ASSERT_TRUE(page::click(view, "param-iso-more"));
    ASSERT_TRUE(page::click(view, "param-iso-more"));
    // Asks the simulated camera and not the model, so the clicks must have gone all the way.
    EXPECT_TRUE(waitFor([this] { return eosHas(0xD103) == 0x55; }));

    // On P the camera keeps its own value, and the operator reads why.
    eos.turnDial(0xD105, 0);
    ASSERT_TRUE(page::click(view, "param-av-more"));
    ASSERT_TRUE(waitFor([this] { return notices.text().contains("M/Av/Tv"); }));
    // The page has to go on showing what the camera really uses, not what was asked for.
    EXPECT_EQ(model->params()->steps().first().value, "f/4.0");

    // The webcam has no such settings, so those of the camera before must not stay on the page.
    ASSERT_TRUE(page::click(view, "device-" + webcamId));
    EXPECT_EQ(model->params()->state(), DeviceParamsModel::NoCamera);
    // The list gets shorter even though the camera that is pulled isn't the selected one.
    usb.unplug(eos);
    EXPECT_TRUE(waitFor([&] { return model->cameras().size() == 1; }));
}

// Else the next change of a setting would go to another camera, or the booth would talk to a stranger's.
TEST_F(DevicesPage, KeepsToTheCameraThatIsShown) {
    // A camera found on the network that nobody has added. The model may list it but must not
    // choose it by itself.
    struct : PlayedCamera {
        QCoro::Task<CameraList> listDevices() override {
            co_return CameraList{{.id = "ptpip:192.168.1.9:15740", .name = "Z 6"}};
        }
    } stranger;
    registry.add(stranger);
    const QString secondId = "iccptp:SIMULATED-0"; // stands before the first
    FakeEosCamera &second = usb.add({.uuid = "SIMULATED-0"});
    ASSERT_TRUE(start());
    // Four: the two at a cable, the webcam and the stranger.
    ASSERT_TRUE(waitFor([&] { return service.devices().size() == 4; }));
    // Pulled before the model is made, so that the model begins with the other one. When this one
    // comes back it stands first in the list, and still must not take over.
    usb.unplug(second);
    ASSERT_TRUE(waitFor([&] { return service.devices().size() == 3; }));
    const auto model = open();
    EXPECT_EQ(model->cameraId(), eosId);
    usb.plug(second);
    ASSERT_TRUE(waitFor([&] { return model->cameras().size() == 4; }));
    EXPECT_EQ(model->cameraId(), eosId);
    // Now the shown camera itself goes, so another has to be chosen: the one at the cable, and
    // only after that the webcam.
    usb.unplug(eos);
    EXPECT_TRUE(waitFor([&] { return model->cameraId() == secondId; }));
    usb.unplug(second);
    EXPECT_TRUE(waitFor([&] { return model->cameraId() == webcamId; }));
    // Set while that camera is unplugged, so its return can show whether the page leaves the
    // camera it has.
    async::wait(config.change([this](CameraConfig &config) { config.cameraId = eosId; })); // the guests' own
    usb.plug(second);
    EXPECT_TRUE(waitFor([&] { return model->cameraId() == secondId; })) << "better than a webcam that nobody picked";
    usb.plug(eos);
    ASSERT_TRUE(waitFor([&] { return model->cameras().size() == 4; }));
    EXPECT_EQ(model->cameraId(), secondId) << "it was shown already";
    // A new page has shown nothing yet, so it begins with the guests' camera.
    EXPECT_EQ(open()->cameraId(), eosId);
    usb.unplug(second);
    usb.unplug(eos);
    EXPECT_TRUE(waitFor([&] { return model->cameraId() == webcamId; }));
    webcams.unplug("simulated-webcam-1");
    ASSERT_TRUE(waitFor([&] { return model->cameras().size() == 1; }));
    // Only the stranger is left, and it stays unselected until somebody picks it, as happens
    // below.
    EXPECT_EQ(model->cameraId(), "");
    ASSERT_TRUE(waitFor([&] { return !model->isScanning(); }));
    model->select(model->cameras().first().id);
    EXPECT_EQ(model->cameraId(), model->cameras().first().id);
}

// Tries the form three times: with a port out of range, with one where nothing should answer, and
// with the right one. The fields keep their text between the tries.
TEST_F(DevicesPage, AddsACanonOnTheWifi) {
    WifiCamera canon;
    ASSERT_TRUE(start());
    const auto model = open();
    ASSERT_TRUE(waitFor([&] { return !model->isScanning(); }));
    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/devices/DevicesPage", *model, {1015, 2600}));
    ASSERT_TRUE(page::click(view, "wifiCamerasHeader"));
    const auto fill = [&view](const char *field, const QString &text) {
        view.rootObject()->findChild<QObject *>(field)->setProperty("text", text);
    };
    // One above the highest port. It is refused before any connection is tried, so the status can
    // be read without waiting.
    fill("wifiPort", "65536");
    ASSERT_TRUE(page::click(view, "wifiAdd"));
    EXPECT_EQ(model->wifi()->status(), "⚠️ 请输入 1–65535 之间的端口");
    // The blanks stay in the field for the third try as well, which succeeds only if they are
    // dropped on the way.
    fill("wifiAddress", " 127.0.0.1 ");
    fill("wifiPort", "1");
    ASSERT_TRUE(page::click(view, "wifiAdd"));
    ASSERT_TRUE(waitFor([&] { return !model->wifi()->isConnecting(); }));
    EXPECT_EQ(model->wifi()->status(), "❌ 无法连接，请确认相机 WiFi 已打开且 IP 正确");
    fill("wifiPort", QString::number(canon.port()));
    ASSERT_TRUE(page::click(view, "wifiAdd"));
    // The two that the booth has by itself, and the new one.
    ASSERT_TRUE(waitFor([&] { return model->cameras().size() == 3; }));
    EXPECT_EQ(model->wifi()->status(), "✅ 连接成功！已添加到设备列表");

    ASSERT_TRUE(page::click(view, "device-" + canon.deviceKey()));
    ASSERT_TRUE(waitFor([&] { return service.frames().isFresh(canon.deviceKey()); }));
    QTest::qWait(300); // for the live picture
    EXPECT_TRUE(page::savePicture(view, "devices_wifi"));
    // A live picture alone doesn't prove that the camera can take photos, so one is taken through
    // the hub.
    EXPECT_FALSE(async::wait(hub.capture(canon.deviceKey())).isEmpty());
}

// As one card of the settings page.
TEST_F(DevicesPage, SwitchesReachTheGuestsCamera) {
    ASSERT_TRUE(start());
    async::wait(hub.connectCamera(eosId));
    auto cards = std::make_unique<CardList>();
    cards->add(0, "CameraControl/CameraSection", std::make_unique<CameraSectionModel>(center, config, notices, locale));
    SettingsModel settings(navigator, std::move(cards));
    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/SettingsPage", settings, {1280, 900}));
    // Remembered, because turning the switch off has to bring back this very value and not some
    // default.
    const quint32 before = eosHas(0xD103);
    ASSERT_TRUE(page::click(view, "cameraAutoIso"));
    // Both sides are checked: what the camera holds and what the configuration says.
    ASSERT_TRUE(waitFor([this] { return eosHas(0xD103) == 0 && config.current().autoIso; }));
    ASSERT_TRUE(page::click(view, "cameraAutoIso"));
    EXPECT_TRUE(waitFor([&] { return eosHas(0xD103) == before && !config.current().autoIso; }));
    ASSERT_TRUE(page::click(view, "cameraStopLiveView"));
    EXPECT_TRUE(waitFor([this] { return config.current().takingPhotoTurnOffLiveView; }));
    EXPECT_TRUE(page::savePicture(view, "settings_camera"));
    delete view.rootObject(); // its loaders delete their cards later, which must be before the engine has gone
    // deleteLater() only posts an event, and no event loop runs between here and the end of the
    // view.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

TEST_F(DevicesPage, HardwareTestNamesTheStepThatFails) {
    ASSERT_TRUE(start());
    PhotosWay way(*this);
    HardwareTestModel model(way.chain(hub), navigator, locale);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/devices/HardwareTestPage", model, {1015, 1000}));
    const auto *const spinner = view.rootObject()->findChild<QQuickItem *>("searchingTestCameras");
    const auto *const choice = view.rootObject()->findChild<QQuickItem *>("openCaptureTest");
    // Called with the page already open, and checked without waiting, to catch the page while the
    // search still runs.
    model.detect();
    EXPECT_TRUE(spinner->isVisible() && !choice->isVisible()) << "it would be dropped";
    ASSERT_TRUE(waitFor([&] { return !model.isLoading(); }));
    EXPECT_TRUE(!spinner->isVisible() && choice->isVisible());
    EXPECT_EQ(model.selectedId(), eosId);

    ASSERT_TRUE(page::click(view, "runHardwareTest"));
    ASSERT_TRUE(waitFor([&] { return !model.isRunning(); }));
    // Six entries: the fifth, at index 4, is about the printer, and the last is the verdict.
    ASSERT_EQ(model.log().size(), 6) << model.log().last().detail.toStdString();
    EXPECT_EQ(model.log()[4].detail, "未检测到可用打印机，请先在系统设置中连接打印机");
    EXPECT_EQ(model.log().last().title, "❌ 闭环失败");
    EXPECT_TRUE(page::savePicture(view, "hardware_test_failed"));

    way.paper->isThere = true;
    async::wait(way.reachable.refresh(0ms));
    ASSERT_TRUE(page::click(view, "runHardwareTest"));
    ASSERT_TRUE(waitFor([&] { return !model.isRunning(); }));
    EXPECT_EQ(model.log().last().title, "✅ 闭环完成") << model.log().last().detail.toStdString();
    // The run before must not have left an order behind, or there would be two.
    EXPECT_EQ(way.paper->jobs, 1);
    EXPECT_TRUE(page::savePicture(view, "hardware_test"));

    // Now the printer is listed but can't print. The run has to take its order back, else the test
    // photo would come out whenever the printer returns.
    way.paper->status = PrinterStatus::Offline;
    async::wait(way.reachable.refresh(0ms));
    ASSERT_TRUE(page::click(view, "runHardwareTest"));
    ASSERT_TRUE(waitFor([&] { return !model.isRunning(); }));
    EXPECT_TRUE(model.log()[4].detail.startsWith("等待打印机连接并就绪；测试已收回"));
    way.paper->status = PrinterStatus::Ready; // hours later
    async::wait(way.reachable.refresh(0ms));
    // The printer is ready again, yet nothing waits, no job is open, and the count is still the
    // one from the run that succeeded.
    EXPECT_TRUE(way.printing.waiting().isEmpty());
    EXPECT_EQ(way.printing.history().history().openJobs(), 0);
    EXPECT_EQ(way.paper->jobs, 1);
}

// Until a person has looked for it.
TEST_F(DevicesPage, ACameraThatRefusesShotsTakesThemAfterEachButtonThatLooksForCameras) {
    const QString script = folder.filePath("script");
    // Five lines for the five buttons below. The variable is set before the driver is made and
    // removed at the end, since the environment belongs to the whole process and later tests would
    // see it too.
    replaceFile(script, "capture die\ncapture skip 2 die\ncapture skip 4 die\ncapture skip 6 die\ncapture skip 8 die");
    qputenv("BOOTH_CAMERA_SCRIPT", script.toUtf8());
    MakerClaims claims;
    // The list of USB devices is played as well, so the test doesn't depend on what is plugged
    // into the machine.
    SdkHostDriver maker({sony(), simulatedHost("sony")}, claims, [] {
        return std::vector{UsbDevice{.path = "a", .vendorId = 0x054C, .port = "1-4", .interfaceClasses = {6}}};
    });
    registry.add(maker);
    ASSERT_TRUE(start());
    const QString camera = "sony_sdk:0";
    ASSERT_TRUE(waitFor([&] { return findCamera(service.devices(), camera); }));

    PhotosWay way(*this);
    SessionCamera guests(hub, config);
    const auto devices = open();
    HardwareTestModel hardware(way.chain(hub), navigator, locale);
    CameraTestModel test(live);
    DeviceSummary summary(hub, printers, *page);
    GuestCamera guest(live, guests);
    // The name goes into the messages, so a failure tells which button it was. The models are
    // called directly, without a page.
    const std::pair<const char *, std::function<void()>> buttons[] = {
        {"devices", [&] { devices->rescan(); }},
        {"hardware test", [&] { hardware.detect(); }},
        {"start page, for the operator", [&] { summary.rescan(); }},
        {"start page, for guests", [&] { guest.rescan(); }},
        {"camera test", [&] { test.refresh(); }}};
    const auto isLooking = [&] { // whoever asks meanwhile waits for the same search
        return devices->isScanning() || hardware.isLoading() || summary.isSearching() || guest.isRescanning();
    };
    for (const auto &[name, press] : buttons) {
        // Without this wait a press could join the search of the button before it, and the round
        // would prove nothing about its own.
        ASSERT_TRUE(waitFor([&] { return !isLooking(); })) << name;
        // Refused twice: simply trying again must not be enough to get a photo.
        EXPECT_NE(failureOf(hub.capture(camera)), "") << name;
        EXPECT_NE(failureOf(hub.capture(camera)), "") << name;
        press();
        // Tries a shot over and over, since the search that the press has begun needs time.
        EXPECT_TRUE(waitFor([&] { return failureOf(hub.capture(camera)).isEmpty(); })) << name;
    }
    qunsetenv("BOOTH_CAMERA_SCRIPT");
    // The driver and the models are locals, so their work has to end before they go.
    async::finishAll(30s);
}
