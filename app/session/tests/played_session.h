/*
 * Gives tests a complete guest session on a temporary folder, with a simulated camera in place of
 * a real one. The camera's public fields are its controls: a test sets photo, delay, failures or
 * plugged, and the session meets them at its next shot or search. PlayedSession builds the
 * services in the order in which they need each other, loads the settings and adds the camera to
 * the registry. A test then calls begin(), drives the flow and looks at files and records. At the
 * end the flow is closed and its work awaited before the services go.
 */
#pragma once

#include "events/shot_counter.h"
#include "session/composite_variants.h"
#include "session/session_flow.h"

#include "ai_styles/ai_style.h"
#include "base/files.h"
#include "base/wait.h"
#include "core/locale_service.h"
#include "platform/app_paths/app_paths.h"
#include "templates/built_in_templates.h"
#include "testing/wait.h"

#include <QDirIterator>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// A camera that shows and takes the photo it is given.
class PlayedCamera : public CameraDriver {
public:
    QString id() const override { return "played"; }
    QString displayName() const override { return "Played"; }
    // The list is put together after the wait, so a camera that is plugged or pulled during the
    // search counts as it is at the end.
    QCoro::Task<CameraList> listDevices() override {
        co_await QCoro::sleepFor(searchTime);
        CameraList cameras = others;
        if (plugged) cameras.push_back({.id = "played:1", .name = "Played"});
        co_return std::move(cameras);
    }
    QCoro::Task<CameraList> discover() override { return listDevices(); }
    QCoro::Task<> connectCamera(QString) override { co_return; }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &) override {
        auto frames = std::make_unique<LiveFrames>();
        // The clock belongs to the frames, so it stops when the caller lets go of them. It sends a
        // picture every 40 ms, 25 a second, and reads `live` anew each time, so a test can change
        // it on the way.
        auto *clock = new QTimer(frames.get());
        connect(clock, &QTimer::timeout, frames.get(), [this, listener = frames.get()] { emit listener->frame(live); });
        clock->start(std::chrono::milliseconds(40));
        return frames;
    }
    QCoro::Task<QByteArray> capture(QString, ShotWish wish) override {
        // Counted before the photo is there, so tests can wait for the moment when the camera has
        // begun, and failed shots count too.
        ++shots;
        shotId = wish.id;
        // Waits at least one delay, and then again for as long as isHeld is set. Whoever clears it
        // gets the photo when the current delay ends.
        do
            co_await QCoro::sleepFor(delay);
        while (isHeld);
        // The number goes down with successful shots as well and falls below zero. Tests therefore
        // set it and don't add to it: with 1, the next shot to get here fails and the one after
        // succeeds.
        if (failures-- > 0) throw Problem("相机忙");
        const QByteArray taken = photo; // co_return would empty the member
        co_return taken;
    }
    bool hasParamAccess(const QString &) const override { return !settings.isEmpty(); }
    QCoro::Task<QHash<quint32, CameraProperty>> getAllProperties(QString) override {
        co_return QHash<quint32, CameraProperty>(settings);
    }
    QCoro::Task<CameraProperty> getProperty(QString, quint32 code) override {
        co_return CameraProperty(settings.value(code));
    }
    QCoro::Task<> setProperty(QString, quint32 code, qint64 value) override {
        // A code that isn't there yet is added by this, after which hasParamAccess() says yes.
        settings[code].current = value;
        co_return;
    }
    // Tells the listeners even if nothing has changed, so plug(true) also makes a new list in
    // `others` known.
    void plug(bool isThere) {
        plugged = isThere;
        emit devicesChanged(async::wait(listDevices()));
    }

    QByteArray photo = readFile("/usr/share/doc/libdlib19.1/examples/faces/2008_001322.jpg");
    QByteArray live = photo;
    std::chrono::milliseconds delay{1}, searchTime{0};
    bool isHeld = false; // no photo comes as long as this is so
    int shots = 0, failures = 0;
    QString shotId; // of the last one
    bool plugged = true;
    CameraList others;
    QHash<quint32, CameraProperty> settings; // by code; none: they can't be set
};

// One below the other, as on a photo strip.
inline Template designWith(int photos) {
    Template design = buildDefaultTemplates().first();
    design.elements.clear();
    for (int slot = 0; slot < photos; ++slot) {
        // For two photos y is 0.25 and 0.75 and the height 0.4, which leaves a gap between them.
        // The id is the slot as text, by which tests name a photo's frame.
        TemplateElement photo{.id = QString::number(slot), .y = (slot + 0.5) / photos, .w = 0.8, .h = 0.8 / photos};
        photo.slotIndex = slot;
        design.elements << photo;
    }
    return design;
}

// All that a guest session needs, on real files, with a played camera.
struct PlayedSession {
    // Comes first because what follows keeps its files here: members go in reverse order, so the
    // folder is removed last.
    QTemporaryDir folder;
    QueuedFileWriter writer;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    AppConfig config{preferences};
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};

    EventService events{preferences, folder.path()};
    EventFolders folders{config, preferences, events, folder.path()};
    PhotoNumbering numbering{folder.path(), config, [this] { return folders.photoRoots(); }};
    PhotoArchive archive{folders, numbering};
    ShotCounter shots{events, folders, archive};
    EventOfToday today{events, folders};
    CaptureTaskStore tasks{folder.path()};

    PlayedCamera played;
    CameraDriverRegistry registry;
    CameraService service{registry, folder.path()};
    HostLease leases;
    CameraConfigStore cameraConfig{folder.filePath("camera.cfg"), writer};
    CameraHub hub{service, leases, cameraConfig};

    TemplateService templates{preferences, folder.filePath("pictures")};
    FontCatalog fonts;
    TemplateCompose compose{templates, fonts, [](const Template &) { return 0; }};
    PrintComposer composer{compose, {}, [](const QString &) { return QUrl(); }};

    BeautyService beauty;
    FilterService filters{{}, folder.filePath("filters")};
    BeautySettings beautySettings{preferences, filters};
    SessionRetouch retouch{beauty, beautySettings, std::chrono::minutes(1)};
    SessionCamera camera{hub, cameraConfig};
    // With this short time, tests see held photos saved without asking for it. Albums that tests
    // build with an hour ask by saveHeld().
    SessionFolder sessionFolder{today, archive, tasks, std::chrono::milliseconds(50)};
    PreComposition composition{composer, sessionFolder, numbering};
    SessionRecords records;
    CompositeStore composites{events, folders, numbering, folder.path()};
    GallerySidecars sidecars{preferences};
    HttpClient http;
    VendorApi api{http, config}; // no server knows this booth
    StyleRequests styleRequests{api, http};
    AiStyle ai{styleRequests};
    CompositeVariants variants{archive, composites, tasks, records, folder.filePath("last")};
    SessionFlow flow{camera, sessionFolder, retouch, composition, records, config};

    PlayedSession() {
        async::wait(config.load());
        async::wait(locale.load());
        // Photos go below the temporary folder, where originals() finds them. Without a countdown
        // a shot starts at once, and without the automatic advance a review stays open until the
        // test decides.
        async::wait(config.change([this](Settings &settings) {
            settings.storageRoot = folder.filePath("photos");
            settings.countdownSeconds = 0;
            settings.reviewAutoAdvance = false;
        }));
        registry.add(played);
    }
    // The flow is ended and its tasks awaited while the members they use still exist.
    ~PlayedSession() {
        flow.end(SessionStatus::Cancelled);
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(30)));
    }

    // Starts the next guest, also while another one is still there. Returns when a camera has been
    // found; if one is in use already, the wait is over at once. A failed ASSERT leaves this
    // function but not the test that called it.
    void begin(int photos) {
        flow.begin(designWith(photos));
        ASSERT_TRUE(waitFor([this] { return !camera.key().isEmpty(); }));
    }
    // Names from the folder of the present group. Guests of the same event can share it, so the
    // files of earlier guests may be among them.
    QStringList files(const QString &kind) {
        const PhotoGroup group = async::wait(sessionFolder.group());
        return QDir(group.folder + "/" + kind).entryList(QDir::Files);
    }
    int originals() { // of all guests
        int count = 0;
        // Looks through the whole temporary folder and counts a JPEG if its path leads through the
        // folder for originals.
        for (QDirIterator files(folder.path(), {"*.jpg"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            count += files.next().contains("/原图/");
        return count;
    }
};
