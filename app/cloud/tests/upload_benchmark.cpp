/*
 * Measures how fast and how sparingly photos get from a booth to the storage. Each benchmark sets
 * up an Evening, shoots or queues photos and waits in an event loop until enough uploads have
 * succeeded. All of them report by manual time, and only the first reports a real duration: the
 * second gives a ratio to curl and the third a number of bytes, so their labels tell the unit.
 */
#include "cloud/tests/upload_booth.h"

#include <QElapsedTimer>
#include <QProcess>
#include <QRandomGenerator>
#include <QTest>
#include <benchmark/benchmark.h>

namespace {

// Fills whole 32-bit words, so a size that is no multiple of four leaves up to three zero bytes at
// the end. 3'000'000 bytes are 750'000 words.
QByteArray photoOf(int bytes) {
    QByteArray photo(bytes, 0);
    QRandomGenerator::global()->fillRange(reinterpret_cast<quint32 *>(photo.data()), bytes / 4);
    return photo;
}

// A booth with its server, and a guest at it.
struct Evening {
    // The server has to be named in the environment before the booth is made. As booth is declared
    // after server and folder, it is also destroyed before them.
    explicit Evening(MakerServer::Network network = MakerServer::Plain) : server(network) {
        useServer(server);
        booth = std::make_unique<UploadBooth>(server, folder.path());
        guest = booth->guest(booth->add("婚礼"));
        booth->shoot(guest, "which starts the storage", 1'000'000); // no other photo's number
        waitFor(1);
    }
    // Looks at the count only after an attempt has ended, so call it while an upload is still to
    // come; otherwise the loop has nothing to wake it.
    void waitFor(int photos) {
        QEventLoop loop; // qWaitFor() sleeps between events
        const auto look = [&] {
            if (booth->uploads.count(UploadStatus::Success) >= photos) loop.quit();
        };
        // Queued, so the count is read once the code that emits the signal has returned.
        QObject::connect(&booth->uploads, &CloudUpload::attempted, &loop, look, Qt::QueuedConnection);
        loop.exec();
    }

    MakerServer server;
    QTemporaryDir folder;
    std::unique_ptr<UploadBooth> booth;
    PhotoGroup guest;
};

void savedPrint(benchmark::State &state) {
    Evening evening;
    const QByteArray print = photoOf(3'000'000);
    // The photo from Evening's constructor is already up, so the first round shoots number 1 and
    // waits for two successes.
    int photos = 1;
    for (auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        evening.booth->shoot(evening.guest, print, photos);
        evening.waitFor(++photos);
        state.SetIterationTime(double(timer.nsecsElapsed()) / 1e9);
    }
    state.counters["goal"] = 1000;
}
BENCHMARK(savedPrint)
    ->Name("uploads/saved_print_to_storage")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(10);

// curl gets its addresses beforehand and needs to remember nothing.
double secondsOfCurl(Evening &evening, const QStringList &paths) {
    QJsonArray wishes;
    for (int i = 0; i < paths.size(); ++i)
        wishes << QJsonObject{{"key", QStringLiteral("events/%1/original/curl%2.jpg").arg(evening.guest.batch).arg(i)},
                              {"contentType", "image/jpeg"},
                              {"size", 1}};
    const VendorCall call{.method = "POST", .path = "/api/oss/presign", .body = {{"keys", wishes}}};
    const QJsonArray items = async::wait(evening.booth->api.askAsMachine(call))["items"].toArray();
    QByteArray config;
    // Files and signed addresses are paired by position, so the answer has to keep the order of
    // the wishes.
    for (int i = 0; i < paths.size(); ++i)
        config += "upload-file = \"" + paths[i].toUtf8() + "\"\nurl = \"" + items[i]["uploadUrl"].toString().toUtf8() +
                  "\"\n";
    replaceFile(evening.folder.filePath("curl"), config);
    QElapsedTimer timer;
    timer.start();
    QProcess::execute("curl", {"--silent", "--fail", "--parallel", "--parallel-max", "2", "--header",
                               "Content-Type: image/jpeg", "--config", evening.folder.filePath("curl")});
    return double(timer.elapsed()) / 1000;
}

// Over a line that takes 10 MB/s from each upload, which few venues have.
void thousandPhotos(benchmark::State &state) {
    const int count = qEnvironmentVariable("KIOSK_PHOTOS", "1000").toInt();
    for (auto _ : state) {
        Evening evening(MakerServer::Breakable);
        evening.server.line("slow", 10'000'000);
        // Without a sink the photos only land on the disk. Curl then has the line to itself, and
        // the same files are queued by hand afterwards.
        evening.booth->archive.setUploadSink(nullptr);
        QStringList paths;
        for (int i = 1; i <= count; ++i)
            paths << evening.booth->shoot(evening.guest, photoOf(2'000'000), i);
        const double curl = secondsOfCurl(evening, paths);
        QElapsedTimer timer;
        timer.start();
        for (const QString &path : std::as_const(paths))
            evening.booth->uploads.enqueueUpload({evening.guest.batch, "beauty", path, evening.guest.event.eventId});
        // One more than was queued, for the photo that started the storage.
        evening.waitFor(count + 1);
        // The quotient stands in for the seconds: 13 seconds against 10 of curl are reported as
        // 1.3, which is just the goal.
        state.SetIterationTime(double(timer.elapsed()) / 1000 / curl);
    }
    state.SetLabel("times_curl");
    state.counters["goal"] = 1.3;
}
BENCHMARK(thousandPhotos)->Name("uploads/1000_photos")->Unit(benchmark::kSecond)->UseManualTime()->Iterations(1);

void writtenForOneUpload(benchmark::State &state) {
    Evening evening;
    const QString queue = evening.folder.filePath("upload_queue.json");
    // The booth has to be gone before its queue file is replaced; the one made below reads the new
    // list when it starts.
    evening.booth.reset();
    UploadList many;
    for (int i = 0; i < 50'000; ++i) {
        // Five photos share a batch, so the 50'000 tasks make 10'000 batches; number 12 falls into
        // 20240815_000002.
        const BatchId batch = QStringLiteral("20240815_%1").arg(i / 5, 6, 10, QChar('0'));
        UploadTask task{batch, "beauty", "/photos/D" + QString::number(i) + ".jpg"};
        task.key = uploadKey(batch, task.kind, task.path);
        task.status = UploadStatus::Success;
        many.put(std::make_shared<UploadTask>(task));
    }
    replaceFile(queue, many.toJson());
    evening.booth = std::make_unique<UploadBooth>(evening.server, evening.folder.path());
    const auto logged = [&] { return QFileInfo(queue + ".log").size(); };
    int photos = 50'000;
    for (auto _ : state) {
        const qint64 before = logged(), fileBefore = QFileInfo(queue).size();
        evening.booth->shoot(evening.guest, "photo", photos);
        evening.waitFor(++photos);
        // Leaves time for what is written after the success is announced, so that it counts for
        // this upload.
        QTest::qWait(200);
        // An upload should only add to the log. A changed size of the main file shows that all
        // tasks were written again, which the log's growth would not tell.
        if (QFileInfo(queue).size() != fileBefore) state.SkipWithError("the whole file was written");
        state.SetIterationTime(double(logged() - before));
    }
    state.SetLabel("bytes");
    state.counters["goal"] = 4096;
}
BENCHMARK(writtenForOneUpload)
    ->Name("uploads/written_for_one_of_50000")
    ->Unit(benchmark::kSecond)
    ->UseManualTime()
    ->Iterations(5);

} // namespace
