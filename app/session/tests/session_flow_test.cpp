#include "session/session_flow.h"

#include "session/composite_variants.h"

#include "base/files.h"
#include "base/wait.h"
#include "templates/built_in_templates.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// A camera that takes the photos it is given.
class PlayedCamera : public CameraDriver {
public:
    QString id() const override { return "played"; }
    QString displayName() const override { return "Played"; }
    QCoro::Task<CameraList> listDevices() override { co_return CameraList{{.id = "played:1", .name = "Played"}}; }
    QCoro::Task<CameraList> discover() override { return listDevices(); }
    QCoro::Task<> connectCamera(QString) override { co_return; }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &) override { return std::make_unique<LiveFrames>(); }
    QCoro::Task<QByteArray> capture(QString) override {
        ++shots;
        co_await QCoro::sleepFor(delay);
        if (failures-- > 0) throw std::runtime_error("相机忙");
        const QByteArray taken = photo; // co_return would empty the member
        co_return taken;
    }

    QByteArray photo = readFile("/usr/share/doc/libdlib19.1/examples/faces/2008_001322.jpg");
    std::chrono::milliseconds delay = 1ms;
    int shots = 0, failures = 0;
};

Template designWith(int photos) {
    Template design = buildDefaultTemplates().first();
    design.elements.clear();
    for (int slot = 0; slot < photos; ++slot) {
        TemplateElement photo{.id = QString::number(slot), .y = (slot + 0.5) / photos, .w = 0.8, .h = 0.8 / photos};
        photo.slotIndex = slot;
        design.elements << photo;
    }
    return design;
}

struct SessionFlowTest : testing::Test {
    QTemporaryDir folder;
    QueuedFileWriter writer;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    AppConfig config{preferences};

    EventService events{preferences, folder.path()};
    EventFolders folders{config, preferences, events, folder.path()};
    PhotoNumbering numbering{folder.path(), config, [this] { return folders.photoRoots(); }};
    PhotoArchive archive{config, folders, numbering};
    CaptureTaskStore tasks{folder.path()};

    Channels channels;
    PlayedCamera played;
    CameraDriverRegistry registry;
    CameraService service{channels, registry, folder.path()};
    HostLease leases;
    CameraConfigStore cameraConfig{folder.filePath("camera.cfg"), writer};
    CameraHub hub{service, leases, cameraConfig};

    TemplateService templates{preferences};
    FontCatalog fonts;
    TemplateCompose engine{templates, fonts, [](const Template &) { return 0; }};
    PrintComposer composer{engine, {}, [](const QString &) { return QUrl(); }};

    BeautyService beauty;
    BeautySettings beautySettings{preferences};
    SessionRetouch retouch{beauty, beautySettings};
    SessionCamera camera{hub, cameraConfig};
    SessionFolder sessionFolder{events, archive, tasks};
    PreComposition composition{composer, sessionFolder, numbering};
    SessionRecords records;
    CompositeStore composites{events, folders, numbering, writer, folder.path()};
    CompositeVariants variants{sessionFolder, archive, composites, tasks, records, folder.filePath("last")};
    SessionFlow flow{camera, sessionFolder, retouch, composition, records, config};

    void SetUp() override {
        async::wait(config.load());
        async::wait(config.change([this](Settings &settings) {
            settings.storageRoot = folder.filePath("photos");
            settings.countdownSeconds = 0;
            settings.reviewAutoAdvance = false;
        }));
        registry.add(played);
    }
    void TearDown() override {
        flow.end(SessionStatus::Cancelled);
        EXPECT_TRUE(async::finishAll(30s));
    }

    bool waitFor(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, 20'000); }
    void begin(int photos) {
        flow.begin(designWith(photos));
        ASSERT_TRUE(waitFor([this] { return !camera.key().isEmpty(); }));
    }
    QStringList files(const QString &kind) {
        const PhotoGroup group = async::wait(sessionFolder.group());
        return QDir(group.folder + "/" + kind).entryList(QDir::Files);
    }
};

} // namespace

TEST_F(SessionFlowTest, TakesReviewsAndKeepsAllPhotos) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    begin(2);
    flow.shoot();
    flow.shoot(); // a second tap
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    flow.retakeShot();
    flow.retakeShot();
    ASSERT_TRUE(waitFor([this] { return played.shots == 2 && flow.isReviewOpen(); }));
    EXPECT_EQ(flow.currentSlot(), 0);
    flow.keepShot();
    ASSERT_TRUE(waitFor([this] { return flow.currentSlot() == 1 && flow.isReviewOpen(); }));
    EXPECT_TRUE(completed.isEmpty());
    flow.keepShot();
    ASSERT_TRUE(waitFor([&] { return completed.size() == 1; }));
    EXPECT_EQ(played.shots, 3);

    const QByteArray print = async::wait(composition.take(flow.design(), flow.shots()));
    EXPECT_FALSE(QImage::fromData(print).isNull());
    EXPECT_TRUE(async::finishAll(30s));
    const QString taskId = flow.shots()[0]->taskId;
    const QString path = async::wait(variants.store({print, flow.design().id, {taskId}, flow.recordId()}));
    EXPECT_EQ(readFile(path).size(), print.size());
    EXPECT_EQ(records.records()[0].compositePath, path);
    EXPECT_EQ(tasks.find(taskId)->status, CaptureTaskStatus::Composed);
    EXPECT_EQ(files("合成图").size(), 1);
    EXPECT_EQ(files("原图").size(), 2);
    EXPECT_EQ(events.activeEvent()->shotCount, 2);
}

TEST_F(SessionFlowTest, GoesOnAfterAFailedShot) {
    begin(2);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    played.failures = 1;
    flow.keepShot();
    ASSERT_TRUE(waitFor([this] { return flow.stage() == SessionFlow::Stage::Ready; }));
    EXPECT_TRUE(flow.error().contains("相机忙"));
    ASSERT_TRUE(flow.shots()[0]);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    EXPECT_EQ(flow.currentSlot(), 1);
}

TEST_F(SessionFlowTest, ALatePhotoIsNotTheNextGuests) {
    begin(1);
    played.delay = 200ms;
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return played.shots == 1; }));
    begin(1);
    EXPECT_EQ(records.records().size(), 2);
    EXPECT_EQ(records.records()[1].status, SessionStatus::Cancelled);
    QTest::qWait(300);
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Ready);
    EXPECT_FALSE(flow.shots()[0]);
    EXPECT_TRUE(flow.picture().isNull());
}

TEST_F(SessionFlowTest, RetouchesBesideTheGuest) {
    async::wait(beautySettings.applyPreset("__sys_natural__"));
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    ASSERT_TRUE(waitFor([this] { return flow.isPictureFinal(); }));
    ASSERT_FALSE(flow.shots()[0]->retouched.isEmpty());
    flow.keepShot();
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(files("美颜图").size(), 1);
}

TEST_F(SessionFlowTest, ShootsOnePhotoAgainAndKeepsTheOldOneUntilThen) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    begin(2);
    flow.shoot();
    for (int slot : {0, 1}) {
        ASSERT_TRUE(waitFor([=, this] { return flow.currentSlot() == slot && flow.isReviewOpen(); }));
        flow.keepShot();
    }
    ASSERT_TRUE(waitFor([&] { return completed.size() == 1; }));
    const SessionShotPtr old = flow.shots()[1];
    flow.shootAgain(1);
    played.failures = 1;
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return !flow.error().isEmpty(); }));
    EXPECT_EQ(flow.shots()[1], old);
    flow.shoot();
    ASSERT_TRUE(waitFor([&] { return completed.size() == 2; }));
    EXPECT_NE(flow.shots()[1], old);
}
