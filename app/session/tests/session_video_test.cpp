/*
 * Runs SessionVideo against a recorder channel whose answers come from a handler in the fixture,
 * and against folders that can vanish or run out of room. The fixture begins a session and waits
 * for a live frame, so a test can record at once. Recording and saving go on in the event loop, so
 * tests move the video along with start, stop and discard, then wait for a stage or for the saved
 * signal. What counts in the end is the files on disk: the film, its cover and the folder they lie
 * in.
 */
#include "session/session_video.h"

#include "session/tests/played_session.h"
#include "testing/full_disk.h"
#include "testing/wait.h"

#include <QSignalSpy>
#include <random>

using namespace std::chrono_literals;
using Stage = SessionVideo::Stage;

namespace {

// Members are built from top to bottom, each from those above it, and die the other way round: the
// video goes before the recorder, and the recorder before the channel it talks through.
struct SessionVideoTest : testing::Test, PlayedSession {
    PreviewDisplaySettings display{preferences};
    BrightPreviewStore bright{preferences};
    LiveCameras live{hub, display, bright};
    MethodChannel channel{"booth/video/method"};
    VideoRecorderClient recorder{channel, live};
    SessionVideo video{recorder, sessionFolder, archive,
                       [this](const Template &design) { return compose.videoOverlay(design); }, 50ms};
    QSignalSpy saved{&video, &SessionVideo::saved}, failed{&video, &SessionVideo::failed};
    // The order matters to the tests: a film that finds no room in the first folder is expected in
    // the second.
    const QStringList roots{folder.filePath("photos"), folder.filePath("晴岚映像拍摄记录")};
    QByteArray film = "a video";
    bool isRecorderBroken = false;
    int frames = 0;
    QVariantMap wish; // of the latest one

    SessionVideoTest() {
        // Only "stop" is answered with a film; the other methods succeed with an empty value.
        // Frames are counted and the wish is noted before the broken recorder is looked at, so a
        // "start" that fails still replaces wish. "cancel" succeeds even then.
        channel.setHandler([this](const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
            if (method == "frame") ++frames;
            if (method == "start") wish = arguments.toMap();
            if (isRecorderBroken && method != "cancel") return answer.error("VIDEO_RECORDING", "视频编码失败");
            answer.value(method == "stop" ? QVariantMap{{"bytes", film}, {"audio", true}} : QVariant());
        });
        begin(1);
        service.previewSession("played:1", played).acquire(); // as the page does
        EXPECT_TRUE(waitFor([this] { return !service.frames().frame("played:1").isEmpty(); }));
    }
    // Waits for Idle while all members still stand, so no recording or saving is under way when
    // they are destroyed.
    ~SessionVideoTest() override {
        video.discard();
        EXPECT_TRUE(waitFor([this] { return video.stage() == Stage::Idle; }));
    }

    void start() { video.start(flow, "played:1", flow.design(), {}); }
    // Moves each folder aside and puts a plain file in its place, so that the folder cannot simply
    // be made anew under the same path. NewOnly fails if the name is still taken, so nothing that
    // lies there is overwritten.
    void takeDisksAway() {
        for (const QString &root : roots) {
            QFile::rename(root, root + ".away");
            (void)QFile(root).open(QFile::WriteOnly | QFile::NewOnly); // in the way
        }
    }
    void bringDisksBack() {
        for (const QString &root : roots) {
            // The file has to go first, as QFile::rename refuses a name that exists. A real folder
            // is left alone.
            if (QFileInfo(root).isFile()) QFile::remove(root);
            QFile::rename(root + ".away", root);
        }
    }
};

} // namespace

TEST_F(SessionVideoTest, StaysWithItsGuestUntilTheDiskHasRoomAgain) {
    // Taken now, because the session changes to the next guest before the video is saved, and the
    // path is compared with this folder.
    const PhotoGroup guest = async::wait(sessionFolder.group());
    start();
    ASSERT_TRUE(waitFor([this] { return video.stage() == Stage::Recording && frames > 2; }));
    // The folders go before the stop, so the film has nowhere to lie when it arrives.
    takeDisksAway();
    flow.end(SessionStatus::Cancelled);
    video.stop();
    // Asked straight after stop, with no wait: the video has to count as unsaved before it reaches
    // Held.
    EXPECT_TRUE(video.isUnsaved()) << "an exit would lose it, also while it is written";
    ASSERT_TRUE(waitFor([this] { return video.stage() == Stage::Held; }));
    begin(1); // the next guest
    start();
    EXPECT_EQ(video.stage(), Stage::Held) << "one after the other";

    // Nothing is called on the video after this, so the save has to be tried again without the
    // test's help.
    bringDisksBack();
    ASSERT_TRUE(waitFor([this] { return !saved.isEmpty(); }));
    const QString path = saved[0][0].toString();
    EXPECT_TRUE(path.startsWith(guest.folder + "/视频/")) << path.toStdString();
    EXPECT_EQ(readFile(path), "a video");
    // The cover has the film's name with another ending: chopped(4) takes off ".mp4" before ".jpg"
    // is added.
    EXPECT_FALSE(readFile(path.chopped(4) + ".jpg").isEmpty()) << "its cover";
    EXPECT_EQ(photosOfBatch({guest.folder}, guest.batch, {PhotoKind::Videos}).size(), 1);
}

// Both landscape designs differ only in what designWith got, so orientation alone does not bring
// the overlay: 1 across is framed, 2 across is not.
TEST_F(SessionVideoTest, IsFramedWhereTheWholeGroupIsSeen) {
    Template across = designWith(1), several = designWith(2);
    across.orientation = several.orientation = CanvasOrientation::Landscape;
    const struct {
        const char *name;
        const Template &design;
        bool isFramed;
    } cases[] = {{"across", across, true}, {"upright", flow.design(), false}, {"several", several, false}};
    for (const auto &[name, design, isFramed] : cases) {
        video.start(flow, "played:1", design, {});
        ASSERT_TRUE(waitFor([this] { return video.stage() == Stage::Recording; }));
        // Each start replaces wish as a whole, so an overlay from the round before cannot show up
        // here.
        EXPECT_EQ(wish.contains("overlay"), isFramed) << name;
        // Back to Idle first, so the next round does not start into a recording that still runs.
        video.discard();
        ASSERT_TRUE(waitFor([this] { return video.stage() == Stage::Idle; }));
    }
}

// Who deletes the video deletes the guest's picture, too.
TEST_F(SessionVideoTest, TakesItsCoverAlongWhereTheDiskHasRoomForThatOnly) {
    // 2 << 20 bytes are 2 MiB, twice the 1 << 20 given to FullDisk below, so the film is too large
    // while the small cover fits.
    film = QByteArray(2 << 20, 'v');
    start();
    ASSERT_TRUE(waitFor([this] { return video.stage() == Stage::Recording; }));
    std::optional<FullDisk> photoDisk(1 << 20);
    // Declared after photoDisk and so destroyed before it. That cuts the connection while the
    // optional its lambda resets still exists.
    const QObject untilTheEnd;
    // The limit falls as soon as the folders report a problem, so the film fails in the first
    // folder and fits into the second.
    QObject::connect(&folders, &EventFolders::problemChanged, &untilTheEnd, [&] { photoDisk.reset(); });
    video.stop();
    ASSERT_TRUE(waitFor([this] { return !saved.isEmpty(); }));
    const QString path = saved[0][0].toString();
    EXPECT_TRUE(path.startsWith(roots[1])) << path.toStdString();
    EXPECT_TRUE(QFile::exists(path.chopped(4) + ".jpg"));
    // The cover that was already written to the first folder has to go. The pattern "*.jpg*" and
    // the Hidden flag also find leftovers with a longer or a hidden name.
    EXPECT_TRUE(waitFor([this] {
        return !QDirIterator(roots[0], {"*.jpg*"}, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories).hasNext();
    }));
}

// Whatever has happened, the next guest can record, and each video that was saved lies whole in an album.
TEST_F(SessionVideoTest, IsNeverStuck) {
    // A fixed seed gives the same order of events in each run; only the timing between them
    // varies.
    std::mt19937 random(5);
    bool areDisksThere = true;
    // Start stands here three times and stop twice among twelve entries, so about one step in four
    // starts a recording. The entry for the disks flips areDisksThere and acts on its old value:
    // true takes them away, false brings them back.
    const std::function<void()> events[] = {
        [this] { start(); },
        [this] { start(); },
        [this] { start(); },
        [this] { video.stop(); },
        [this] { video.stop(); },
        [this] { video.discard(); },
        [this] { isRecorderBroken = !isRecorderBroken; },
        [this] { played.plug(!played.plugged); },
        [&] { std::exchange(areDisksThere, !areDisksThere) ? takeDisksAway() : bringDisksBack(); },
        [this] { flow.begin(designWith(2)); },
        [this] {
            // The qualified name is needed because the local array hides the fixture's member. The
            // id is copied, as the event it belongs to is being removed.
            if (const Event *event = PlayedSession::events.activeEvent())
                async::wait(PlayedSession::events.remove(QString(event->id)));
        },
        [this] { display.setRotation(PreviewDisplaySettings::Clockwise); },
    };
    for (int step = 0; step < 120; ++step) {
        events[random() % std::size(events)]();
        // Waits 0 to 29 ms with the event loop running, so that events also land in the middle of
        // a start or a save.
        QTest::qWait(int(random() % 30));
    }
    // Undoes each lasting disturbance first; the last recording then has to succeed, whatever
    // state the steps left behind.
    isRecorderBroken = false;
    if (!areDisksThere) bringDisksBack();
    if (!played.plugged) played.plug(true);
    video.discard();
    ASSERT_TRUE(waitFor([this] { return video.stage() == Stage::Idle; }));
    // Counted at Idle, so the one more that is expected can only be the recording that follows.
    const auto before = saved.size();
    start();
    ASSERT_TRUE(waitFor([this] { return video.stage() == Stage::Recording; }));
    video.stop();
    EXPECT_TRUE(waitFor([&] { return saved.size() == before + 1; }));
    // A saved film that is cut short or gone makes this number too small, one that was written
    // twice makes it too large.
    int whole = 0;
    for (QDirIterator files(folder.path(), {"*.mp4"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
        whole += readFile(files.next()) == "a video";
    EXPECT_EQ(whole, saved.size());
}
