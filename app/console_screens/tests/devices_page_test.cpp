#include "camera_control/camera_section_model.h"
#include "camera_control/tests/control_booth.h"
#include "console_screens/devices/devices_page_model.h"
#include "console_screens/devices/hardware_test_model.h"
#include "console_screens/settings_model.h"
#include "testing/page.h"
#include "testing/wifi_camera.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Prints at once, when it is plugged in and on.
struct InstantPrinter : PrintDriver {
    bool isThere = false;
    PrinterStatus status = PrinterStatus::Ready;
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
    QCoro::Task<DriverJobState> jobState(QString, QString) override {
        co_return DriverJobState{PrintJobStatus::Done, {}};
    }
    QCoro::Task<DriverJobState> stateOfOrder(QString, QString) override {
        co_return DriverJobState{PrintJobStatus::Done, {}};
    }
    QCoro::Task<> cancel(QString, QString) override { co_return; }
};

QCoro::Task<Template> firstOf(TemplateService *templates) { co_return Template(templates->templates().first()); }

struct DevicesPage : testing::Test, ControlBooth {
    AppModeHolder mode;
    Navigator navigator{mode};
    NoticeService notices;
    PrinterList printers{{}};
    std::optional<PageHandle> page;

    DevicesPage() : ControlBooth({.photoFolder = "/usr/share/doc/libdlib19.1/examples/faces"}) {
        navigator.setRoutes({"/device-center"});
        navigator.openRoute("/device-center");
        page.emplace(navigator, navigator.pages().last());
    }
    ~DevicesPage() override { async::finishAll(30s); }
    std::unique_ptr<DevicesPageModel> open() {
        return std::make_unique<DevicesPageModel>(control, drivers.wifi(), printers, notices, navigator, *page);
    }
};

} // namespace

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
    EXPECT_TRUE(waitFor([this] { return eosHas(0xD103) == 0x55; }));

    // On P the camera keeps its own value, and the operator reads why.
    eos.turnDial(0xD105, 0);
    ASSERT_TRUE(page::click(view, "param-av-more"));
    ASSERT_TRUE(waitFor([this] { return notices.text().contains("M/Av/Tv"); }));
    EXPECT_EQ(model->params()->steps().first().value, "f/4.0");

    ASSERT_TRUE(page::click(view, "device-" + webcamId));
    EXPECT_EQ(model->params()->state(), DeviceParamsModel::NoCamera);
    usb.unplug(eos);
    EXPECT_TRUE(waitFor([&] { return model->cameras().size() == 1; }));
}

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
    fill("wifiPort", "65536");
    ASSERT_TRUE(page::click(view, "wifiAdd"));
    EXPECT_EQ(model->wifi()->status(), "⚠️ 请输入 1–65535 之间的端口");
    fill("wifiAddress", " 127.0.0.1 ");
    fill("wifiPort", "1");
    ASSERT_TRUE(page::click(view, "wifiAdd"));
    ASSERT_TRUE(waitFor([&] { return !model->wifi()->isConnecting(); }));
    EXPECT_EQ(model->wifi()->status(), "❌ 无法连接，请确认相机 WiFi 已打开且 IP 正确");
    fill("wifiPort", QString::number(canon.port()));
    ASSERT_TRUE(page::click(view, "wifiAdd"));
    ASSERT_TRUE(waitFor([&] { return model->cameras().size() == 3; }));
    EXPECT_EQ(model->wifi()->status(), "✅ 连接成功！已添加到设备列表");

    ASSERT_TRUE(page::click(view, "device-" + canon.deviceKey()));
    ASSERT_TRUE(waitFor([&] { return service.frames().isFresh(canon.deviceKey()); }));
    QTest::qWait(300); // for the live picture
    EXPECT_TRUE(page::savePicture(view, "devices_wifi"));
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
    const quint32 before = eosHas(0xD103);
    ASSERT_TRUE(page::click(view, "cameraAutoIso"));
    ASSERT_TRUE(waitFor([this] { return eosHas(0xD103) == 0 && config.current().autoIso; }));
    ASSERT_TRUE(page::click(view, "cameraAutoIso"));
    EXPECT_TRUE(waitFor([&] { return eosHas(0xD103) == before && !config.current().autoIso; }));
    ASSERT_TRUE(page::click(view, "cameraStopLiveView"));
    EXPECT_TRUE(waitFor([this] { return config.current().takingPhotoTurnOffLiveView; }));
    EXPECT_TRUE(page::savePicture(view, "settings_camera"));
    delete view.rootObject(); // its loaders delete their cards later, which must be before the engine has gone
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

TEST_F(DevicesPage, HardwareTestNamesTheStepThatFails) {
    ASSERT_TRUE(start());
    TemplateService templates{preferences, folder.filePath("pictures")};
    async::wait(templates.ensureLoaded());
    FontCatalog fonts;
    TemplateCompose compose{templates, fonts, [](const Template &) { return 0; }};
    PrintComposer composer{compose, {}, [](const QString &, const BatchId &) { return QUrl(); }};
    PrintHistoryStore history{folder.path()};
    auto *paper = new InstantPrinter;
    std::vector<std::unique_ptr<PrintDriver>> drivers;
    drivers.emplace_back(paper);
    PrinterList reachable{std::move(drivers)};
    PrinterService printing{history, reachable, {}, {.jobs = 20ms, .printers = 50ms}};
    const auto design = [&templates] { return firstOf(&templates); };
    HardwareTestModel model({hub, composer, design, printing}, navigator, locale);
    ASSERT_TRUE(waitFor([&] { return !model.isLoading(); }));
    EXPECT_EQ(model.selectedId(), eosId);

    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/devices/HardwareTestPage", model, {1015, 1000}));
    ASSERT_TRUE(page::click(view, "runHardwareTest"));
    ASSERT_TRUE(waitFor([&] { return !model.isRunning(); }));
    ASSERT_EQ(model.log().size(), 6) << model.log().last().detail.toStdString();
    EXPECT_EQ(model.log()[4].detail, "未检测到可用打印机，请先在系统设置中连接打印机");
    EXPECT_EQ(model.log().last().title, "❌ 闭环失败");
    EXPECT_TRUE(page::savePicture(view, "hardware_test_failed"));

    paper->isThere = true;
    async::wait(reachable.refresh(0ms));
    ASSERT_TRUE(page::click(view, "runHardwareTest"));
    ASSERT_TRUE(waitFor([&] { return !model.isRunning(); }));
    EXPECT_EQ(model.log().last().title, "✅ 闭环完成") << model.log().last().detail.toStdString();
    EXPECT_EQ(paper->jobs, 1);
    EXPECT_TRUE(page::savePicture(view, "hardware_test"));

    paper->status = PrinterStatus::Offline;
    async::wait(reachable.refresh(0ms));
    ASSERT_TRUE(page::click(view, "runHardwareTest"));
    ASSERT_TRUE(waitFor([&] { return !model.isRunning(); }));
    EXPECT_EQ(model.log()[4].detail, "等待打印机连接并就绪");
    paper->status = PrinterStatus::Ready; // hours later
    async::wait(reachable.refresh(0ms));
    EXPECT_TRUE(printing.waiting().isEmpty());
    EXPECT_EQ(printing.history().history().openJobs(), 0);
    EXPECT_EQ(paper->jobs, 1);
    printing.stop();
    async::finishAll(5s);
}
