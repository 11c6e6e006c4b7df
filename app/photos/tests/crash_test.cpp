/*
 * Checks that whatever a booth has reported as done is still there after its process was killed.
 * serveGuests() saves photos, tasks and events and notes each one in a file of promises once the
 * call has returned. The second test runs this in two child processes on one folder, kills them in
 * each round and starts them again. checkEverything() then opens the same folder with new services
 * and compares it with the promises.
 */
#include "photos/capture_task_store.h"
#include "photos/tests/booth.h"

#include <QCryptographicHash>
#include <QDir>
#include <QProcess>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

// Two booths work on one folder and are killed again and again. KIOSK_KILLS sets how often; the 1 000 of a release run
// take some minutes.

namespace {

const EventManifest sharedEvent{"evt-shared", "两台机器的婚礼"};

// Begins with its own hash, so that half a photo is noticed.
QByteArray shoot(QRandomGenerator &random) {
    QByteArray picture(random.bounded(1000, 400'000), 0);
    // Whole words of four bytes are filled; up to three bytes at the end stay zero. The hash
    // covers them as well.
    random.generate(reinterpret_cast<quint32 *>(picture.data()),
                    reinterpret_cast<quint32 *>(picture.data()) + picture.size() / 4);
    return QCryptographicHash::hash(picture, QCryptographicHash::Sha1).toHex() + picture;
}

// The hash takes 40 hex digits. The size is tested first because first() and sliced() need that
// many bytes.
bool isWhole(const QByteArray &photo) {
    return photo.size() > 40 &&
           photo.first(40) == QCryptographicHash::hash(photo.sliced(40), QCryptographicHash::Sha1).toHex();
}

// What the booth has told the guest. A line reaches the file before the next step begins.
class Promises {
public:
    // Appending keeps the promises of the processes killed before. Each line goes to the system by
    // a single write without a buffer in the process, so a kill can't take it back.
    explicit Promises(const QString &path)
        : file_(::open(QFile::encodeName(path).constData(), O_WRONLY | O_CREAT | O_APPEND, 0600)) {}
    ~Promises() { ::close(file_); }
    void add(const QString &kind, const QString &what) {
        const QByteArray line = (kind + " " + what + "\n").toUtf8();
        ASSERT_EQ(::write(file_, line.constData(), line.size()), line.size());
    }

private:
    int file_;
};

// Serves without end if guests is -1, since the count up from 0 never meets it.
void serveGuests(const QString &folder, const QString &name, int guests) {
    Booth booth(folder, name + ".sqlite");
    booth.setRoot(folder + "/photos");
    CaptureTaskStore tasks(folder + "/" + name);
    Promises promises(folder + "/" + name + ".promises");
    // Seeded by the process id, so that two booths at work at the same time don't shoot the same
    // pictures.
    QRandomGenerator random(::getpid());
    for (int guest = 0; guest != guests; ++guest) {
        // Guests 0, 5, 10 and so on also bring a new event, so that events are written in between
        // the photos.
        if (guest % 5 == 0) promises.add("event", booth.add("派对").id);
        const PhotoGroup group = async::wait(booth.archive.startGroup(sharedEvent));
        for (int index = 1; index <= 3; ++index) {
            // The save has returned before the promise is written. A kill in between leaves a
            // photo that nobody was told of, which is allowed.
            promises.add("photo", booth.save(group, shoot(random), index).path);
            const CaptureTask task = async::wait(tasks.registerTask(
                std::nullopt, group.event.eventId, QStringLiteral("%1-%2").arg(group.batch).arg(index)));
            promises.add("task", task.taskId);
        }
    }
}

QStringList promised(const QString &folder, const QString &booth, const QString &kind) {
    QStringList found;
    for (const QString &line : QString::fromUtf8(readFile(folder + "/" + booth + ".promises")).split('\n'))
        if (line.startsWith(kind + " ")) found << line.mid(kind.size() + 1);
    return found;
}

void checkEverything(const QString &folder) {
    // Shared by both booths: neither a path nor a number may occur twice, whichever of them made
    // it.
    QSet<QString> numbers, paths;
    for (const QString &name : {QStringLiteral("first"), QStringLiteral("second")}) {
        const Booth booth(folder, name + ".sqlite");
        for (const QString &id : promised(folder, name, "event"))
            EXPECT_TRUE(booth.events.find(id)) << id.toStdString();
        for (const QString &path : promised(folder, name, "photo")) {
            EXPECT_TRUE(isWhole(readFile(path))) << path.toStdString();
            EXPECT_FALSE(paths.contains(path)) << path.toStdString();
            paths << path;
        }
        CaptureTaskStore tasks(folder + "/" + name);
        async::wait(tasks.ensureLoaded());
        QStringList kept; // the newest 500, among them some that nobody was told of
        for (const CaptureTask &task : tasks.tasksOfEvent(sharedEvent.eventId))
            kept << task.taskId;
        // Below 500 tasks nothing may be missing: the empty text is smaller than each id, so the
        // first test below never excuses one. From 500 on, ids that sort before the oldest kept
        // may have been dropped.
        const QString oldest = kept.size() < 500 ? QString() : *std::min_element(kept.begin(), kept.end());
        for (const QString &id : promised(folder, name, "task"))
            EXPECT_TRUE(id < oldest || kept.contains(id)) << id.toStdString();
    }
    for (const QString &eventFolder : findEventFolders(sharedEvent.eventId, {folder + "/photos"}))
        for (const FoundPhoto &photo : photosIn(eventFolder, {PhotoKind::Original})) { // also those nobody was told of
            EXPECT_TRUE(isWhole(readFile(photo.path))) << photo.path.toStdString();
            const auto name = PhotoName::parse(QFileInfo(photo.path).fileName());
            ASSERT_TRUE(name) << photo.path.toStdString();
            EXPECT_FALSE(numbers.contains(name->number)) << photo.path.toStdString();
            numbers << name->number;
        }
    EXPECT_GE(numbers.size(), paths.size()); // fewer: some went elsewhere without need
}

} // namespace

// Serves a few guests, or, as the child of the test below, all that come until it is killed.
TEST(Crash, BoothAtWork) {
    const QString folder = qEnvironmentVariable("KIOSK_BOOTH_FOLDER");
    // The environment variable tells the child from an ordinary run of this test.
    if (!folder.isEmpty()) return serveGuests(folder, qEnvironmentVariable("KIOSK_BOOTH"), -1);
    const QTemporaryDir own;
    serveGuests(own.path(), "first", 2);
    checkEverything(own.path());
}

TEST(Crash, KillsCostNothingThatWasPromised) {
    const QTemporaryDir folder;
    QRandomGenerator random(6);
    const int kills = qEnvironmentVariable("KIOSK_KILLS", "8").toInt();
    // Each round kills two processes, so 8 kills make four rounds.
    for (int kill = 0; kill < kills; kill += 2) {
        QProcess booths[2];
        for (int i = 0; i < 2; ++i) {
            QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
            environment.insert("QT_QPA_PLATFORM", "offscreen");
            environment.insert("KIOSK_BOOTH_FOLDER", folder.path());
            environment.insert("KIOSK_BOOTH", i == 0 ? "first" : "second");
            booths[i].setProcessEnvironment(environment);
            booths[i].setStandardOutputFile(QProcess::nullDevice());
            booths[i].setStandardErrorFile(QProcess::nullDevice());
            // The test program starts itself again, limited to the test above.
            booths[i].start(QCoreApplication::applicationFilePath(), {"--gtest_filter=Crash.BoothAtWork"});
        }
        // The first one dies at work, the second one anywhere, also while it starts.
        const auto promises = [&] { return QFileInfo(folder.filePath("first.promises")).size(); };
        // Waits until the first booth has written a new promise. The wait of 5 ms is both the
        // pause and the check that the process is still running.
        for (const qint64 before = promises(); promises() == before;)
            ASSERT_FALSE(booths[0].waitForFinished(5)) << "it ended by itself";
        for (QProcess &booth : booths) {
            // A random delay of less than 200 ms moves the kill to a different point of the work.
            booth.waitForFinished(random.bounded(0, 200));
            booth.kill();
            // The process must be gone before the next round or the final check uses the folder.
            booth.waitForFinished();
        }
    }
    checkEverything(folder.path());
}
