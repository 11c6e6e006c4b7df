/*
 * Measures how long photographers' photos take and what they cost the booth. The first benchmark
 * that runs creates the one Figures object, whose constructor does all the measuring: single
 * photos and cards, then a return from retouching, then a start with many finished jobs. Each
 * benchmark only reports one of the stored numbers, with its goal as a counter beside it. Photos
 * and booths lie in a temporary folder, which goes with the object.
 */
#include "gallery/tests/large_photo.h"
#include "gallery/tests/measures.h"
#include "photographer/tests/photographer_booth.h"
#include "printing/printer_choice.h"
#include "testing/wait.h"

#include <benchmark/benchmark.h>
#include <sys/stat.h>
#include <unistd.h>

// Photos of 24 megapixels: one sent alone, one that comes back from its retoucher, and a card of 40 while a guest is at
// the booth. PHOTOGRAPHER_PHOTOS takes another number. Then a booth with 40,000 finished jobs starts.

namespace {

struct Figures {
    double answer = 0, ordered = 0, back = 0;          // s
    double card = 0, memory = 0, guest = 0, touch = 0; // times, MB, s, ms
    double start = 0, startMemory = 0;                 // s, MB

    Figures() {
        becomeBooth();
        for (int i = 0; i < photos_.size(); ++i)
            writeLargePhoto(photos_[i] = folder_.filePath("photo-" + QString::number(i) + ".jpg"), i + 1);
        measurePhotos();
        measureReturn();
        measureStart();
    }

private:
    // The order matters: single photos first, then the guests' prints that serve as a yardstick,
    // then a card by itself, and at last a card with guests beside it.
    void measurePhotos() {
        PhotographerBooth booth(folder_.filePath("booth"));
        const Event party = booth.addParty();
        const int photos = qEnvironmentVariable("PHOTOGRAPHER_PHOTOS", "40").toInt();
        // Sent and printed before anything is timed, so that what happens only the first time
        // isn't counted.
        send(booth, party, "warm", photos_[0]);
        waitFor([&] { return booth.ordered("warm") == 1; });
        // Ends when the ingest has taken the job. The next figure goes on from there until the
        // print is in the history.
        answer = secondsOf([&] { send(booth, party, "alone", photos_[1]); });
        ordered = secondsOf([&] { waitFor([&] { return booth.ordered("alone") == 1; }); });

        std::vector<double> guests; // how long each waits for the finished print
        // The yardstick: as many photos, composed and ordered one after another without the
        // watcher. If this takes 50 s and the card 60 s, `card` is 1.2.
        const double alone = secondsOf([&] {
            for (int i = 0; i < photos; ++i) {
                QByteArray image;
                guests.push_back(secondsOf([&] { image = compose(booth, party, i); }));
                order(booth, party, i, image);
            }
        });
        const double usually = median(guests);
        guests.clear();

        // Started only now, so that it doesn't run beside the yardstick.
        async::wait(booth.watcher.start());
        Memory::forget();
        const double memoryBefore = Memory::most();
        card = takeCard(booth, "A", photos, [] {}) / alone;
        // What the card adds to the highest use, not the whole process.
        memory = Memory::most() - memoryBefore;

        QElapsedTimer sinceGuest;
        sinceGuest.start();
        takeCard(booth, "B", photos, [&] {
            // At most three guests, each at least a second after the one before has got the print.
            if (sinceGuest.elapsed() < 1000 || guests.size() == 3) return;
            // The pipeline asks for this through its services, and so learns that a guest is
            // there.
            booth.isServing = true;
            // Goes on counting after the yardstick: with 40 photos these guests are 40, 41 and 42,
            // so no source tag comes twice.
            guests.push_back(secondsOf([&] { compose(booth, party, photos + int(guests.size())); }));
            booth.isServing = false;
            sinceGuest.start();
        });
        // If the card was done before a guest came, there is no median to take.
        guest = guests.empty() ? 0 : median(guests) - usually;
    }

    // From the copying to the last order.
    double takeCard(PhotographerBooth &booth, const QString &name, int photos, const std::function<void()> &meanwhile) {
        const size_t before = booth.history.history().records().size();
        // A card larger than the eight photos repeats them under new names: the ninth file,
        // A_8.jpg, is photo 0 again.
        for (int i = 0; i < photos; ++i)
            QFile::copy(photos_[i % photos_.size()],
                        QStringLiteral("%1/%2_%3.jpg").arg(booth.watcher.inbox(), name).arg(i));
        return secondsOf([&] {
            QElapsedTimer turn;
            while (booth.history.history().records().size() < before + size_t(photos)) {
                // Only the handling of events is timed, not the sleep or a guest's composing. The
                // longest turn of both cards counts, since that is how long a touch might wait.
                turn.start();
                QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
                touch = std::max(touch, double(turn.nsecsElapsed()) / 1e6);
                QThread::usleep(500);
                meanwhile();
            }
        });
    }

    // With the booth's own waits.
    void measureReturn() {
        // The default pace needs two equal looks, 1.5 s apart, so about 3 s of this figure are
        // waiting.
        PhotographerBooth booth(folder_.filePath("retouching"), SettlingFiles::Pace());
        const Event party = booth.addParty("thirdParty");
        send(booth, party, "away", photos_[0]);
        // The photo must be out before its retouched one is put into the return folder.
        waitFor([&] { return booth.job(party, "away").phase == JobPhase::AwaitingRetouch; });
        QFile::copy(photos_[1], party.thirdPartyRetouchOutDir + "/0001_edited.jpg");
        back = secondsOf([&] { waitFor([&] { return booth.ordered("away") == 1; }); });
    }

    void measureStart() {
        const QString jobs = folder_.filePath("season/photographer_jobs");
        QDir().mkpath(jobs + "/first");
        replaceFile(jobs + "/open.json", "[]");
        // Blanks before the object are valid JSON: the file has about 2 KB and still says that the
        // job is done.
        replaceFile(jobs + "/first/job.json", QByteArray(2000, ' ') + R"({"phase":"done"})");
        // Hard links to one file make 40,000 jobs quickly and with little space. The file system
        // must allow so many links; ext4 stops at 65,000.
        for (int i = 0; i < 40'000; ++i) {
            const QByteArray job = QFile::encodeName(jobs + "/" + QString::number(i));
            ::mkdir(job.constData(), 0700);
            ::link(QFile::encodeName(jobs + "/first/job.json").constData(), (job + "/job.json").constData());
        }
        PhotographerBooth booth(folder_.filePath("season"));
        // Taken when the booth is built but not started, so that only the start's own memory
        // counts. The division turns bytes into MB.
        const double before = double(readProcessMemory()->resident) / (1 << 20);
        bool isOpen = false;
        // Connected before the start, or the signal could be missed and the wait below would have
        // nothing to end it.
        QObject::connect(&booth.watcher, &PhotographerWatcher::inboxChanged, [&] { isOpen = true; });
        start = secondsOf([&] {
            async::wait(booth.pipeline.resume());
            async::wait(booth.watcher.start());
            waitFor([&] { return isOpen; });
        });
        startMemory = double(readProcessMemory()->resident) / (1 << 20) - before;
    }

    // The same print as a guest gets it, without all that a photographer's photo needs beside it.
    static QString idOf(int number) { return "one-" + QString::number(number); }
    QByteArray compose(PhotographerBooth &booth, const Event &party, int number) {
        const Template design = *booth.templates.findTemplate(party.photographerTemplateIds.first());
        const PrintOptions options{.eventId = party.id, .sourceTag = idOf(number)};
        return async::wait(
            booth.composer.composeWithCodes(design, {readFile(photos_[number % photos_.size()])}, options));
    }
    static void order(PhotographerBooth &booth, const Event &party, int number, const QByteArray &image) {
        PrintRequest request;
        request.image = image;
        request.profiles = {plainProfile(photoPrinters(booth.printerList.printers()).first())};
        request.sessionRef = "pho_" + idOf(number);
        request.eventId = party.id;
        async::wait(booth.printers.submitPrint(request));
    }
    // Does by hand what the watcher does for a card: the photo is copied first, because the job
    // names its path, and the call returns when the ingest has taken it.
    static void send(PhotographerBooth &booth, const Event &party, const QString &id, const QString &photo) {
        PhotographerJob job;
        job.id = id;
        job.eventId = party.id;
        job.source = PhotographerSource::Lan;
        job.receivedAt = QDateTime::currentDateTime();
        QDir().mkpath(booth.jobs.incomingFolder());
        job.photos = {booth.jobs.incomingFolder() + "/" + id + ".jpg"};
        QFile::copy(photo, job.photos.first());
        async::wait(booth.ingest.take(job));
    }
    // Sorts its own copy. Of four values it gives the third; an empty list isn't allowed.
    static double median(std::vector<double> values) {
        std::sort(values.begin(), values.end());
        return values[values.size() / 2];
    }

    const QTemporaryDir folder_;
    QStringList photos_ = QStringList(8);
};

// Initialising this constant registers the benchmarks before main() runs; its value isn't used.
[[maybe_unused]] const auto registered = [] {
    const auto add = [](const char *name, double goal, double Figures::*figure, const char *unit) {
        benchmark::RegisterBenchmark(name,
                                     [=](benchmark::State &state) {
                                         // Shared by all the benchmarks, and made when one first
                                         // runs, so that merely listing them measures nothing.
                                         static const Figures figures;
                                         for (auto _ : state)
                                             state.SetIterationTime(figures.*figure);
                                         state.SetLabel(unit);
                                         state.counters["goal"] = goal;
                                     })
            ->UseManualTime()
            ->Iterations(1)
            ->Unit(benchmark::kSecond);
    };
    add("photographer/upload_to_its_number", 0.15, &Figures::answer, "s");
    add("photographer/number_to_printer", 1, &Figures::ordered, "s");
    add("photographer/retouched_to_printer", 5, &Figures::back, "s");
    add("photographer/card_to_composing_alone", 1.3, &Figures::card, "times");
    add("photographer/card_memory", 200, &Figures::memory, "MB");
    add("photographer/guests_print_later_by", 0.3, &Figures::guest, "s");
    add("photographer/longest_held", 8, &Figures::touch, "ms");
    add("photographer/start_with_40000_jobs", 1, &Figures::start, "s");
    add("photographer/memory_of_40000_jobs", 30, &Figures::startMemory, "MB");
    return true;
}();

} // namespace
