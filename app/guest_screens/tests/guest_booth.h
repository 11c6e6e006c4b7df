#pragma once

#include "base/files.h"
#include "base/wait.h"
#include "guest_screens/start/welcome_model.h"
#include "platform/app_paths/app_paths.h"
#include "shell/core/sound/sound_service.h"
#include "templates/template_service.h"
#include "testing/page.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

// Sees the same guests all the time.
class StillCamera : public CameraDriver {
public:
    explicit StillCamera(const QString &id) : id_(id) {}
    QString id() const override { return id_; }
    QString displayName() const override { return "Still"; }
    QCoro::Task<CameraList> listDevices() override {
        const CameraList cameras = isThere ? CameraList{{.id = id_ + ":1", .name = id_}} : CameraList();
        co_return cameras;
    }
    QCoro::Task<CameraList> discover() override { return listDevices(); }
    QCoro::Task<> connectCamera(QString) override { co_return; }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &) override {
        auto frames = std::make_unique<LiveFrames>();
        auto *timer = new QTimer(frames.get());
        QObject::connect(timer, &QTimer::timeout, frames.get(),
                         [this, frames = frames.get()] { emit frames->frame(guests); });
        timer->start(std::chrono::milliseconds(50));
        return frames;
    }
    QCoro::Task<QByteArray> capture(QString) override { co_return QByteArray(); }

    const QByteArray guests = readFile("/usr/share/doc/libdlib19.1/examples/faces/2008_001322.jpg");
    bool isThere = true;

private:
    const QString id_;
};

// All that the pages before the first shot need.
struct GuestBooth : testing::Test {
    QTemporaryDir folder;
    QueuedFileWriter writer;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    AppConfig config{preferences};
    EventService events{preferences, folder.path()};
    TemplateService templates{preferences};
    SoundService sounds{AppPaths::shipped("assets/sounds"), config};

    Channels channels;
    StillCamera still{"still"};
    CameraDriverRegistry registry;
    CameraService service{channels, registry, folder.path()};
    HostLease leases;
    CameraConfigStore cameraConfig{folder.filePath("camera.cfg"), writer};
    CameraHub hub{service, leases, cameraConfig};
    PreviewDisplaySettings display{preferences};
    BrightPreviewStore bright{preferences};
    LiveCameras live{hub, display, bright, channels.views};
    SessionCamera camera{hub, cameraConfig};

    AppModeHolder mode;
    Navigator navigator{mode};

    void SetUp() override {
        async::wait(config.load());
        async::wait(events.load());
        registry.add(still);
        navigator.setRoutes({"/dashboard", "/template-select", "/session-flow"});
        navigator.enterKioskHome();
    }
    void TearDown() override { EXPECT_TRUE(async::finishAll(std::chrono::seconds(10))); }

    void start(Event wish) {
        auto creating = events.create(wish);
        const Event event = async::wait(std::move(creating));
        async::wait(events.activate(event.id));
    }

    // As it looks on the screens that booths have, as soon as it is ready.
    void savePictures(const QString &page, QObject &model, const QString &name,
                      const std::function<bool(QQuickView &)> &isReady) {
        for (const QSize size : {QSize(1280, 800), QSize(1920, 1080), QSize(1080, 1920)}) {
            QQuickView view;
            ASSERT_TRUE(page::open(view, page, model, size));
            EXPECT_TRUE(QTest::qWaitFor([&] { return isReady(view); }));
            EXPECT_TRUE(page::savePicture(view, QStringLiteral("%1_%2").arg(name).arg(size.width())));
        }
    }
    static bool showsGuests(QQuickView &view) {
        return view.grabWindow().pixelColor(5, view.height() / 2) != Qt::black;
    }
};
