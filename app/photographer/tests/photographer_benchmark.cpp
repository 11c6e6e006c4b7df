#include "gallery/tests/large_photo.h"
#include "photographer/tests/photographer_booth.h"
#include "printing/printer_choice.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <benchmark/benchmark.h>

// Photos of 24 megapixels, one sent alone and then a card of 40. PHOTOGRAPHER_PHOTOS takes another number.

namespace {

double secondsOf(const std::function<void()> &work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

void waitFor(const std::function<bool()> &isDone) {
    while (!isDone())
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents, 5);
}

struct Figures {
    double answer = 0, order = 0, card = 0; // s, s, times

    Figures() {
        static int count = 1;
        static char name[] = "benchmark", *arguments[] = {name};
        qputenv("QT_QPA_PLATFORM", "offscreen");
        if (!qApp) new QGuiApplication(count, arguments);
        const QTemporaryDir folder;
        PhotographerBooth booth(folder.path());
        const Event party = booth.addParty();
        const int photos = qEnvironmentVariable("PHOTOGRAPHER_PHOTOS", "40").toInt();
        for (int i = 0; i < 8; ++i)
            writeLargePhoto(photo(folder, i), i + 1);

        send(booth, party, "warm", photo(folder, 0));
        waitFor([&] { return booth.ordered("warm") == 1; });
        answer = secondsOf([&] { send(booth, party, "alone", photo(folder, 1)); });
        order = secondsOf([&] { waitFor([&] { return booth.ordered("alone") == 1; }); });

        const double alone = secondsOf([&] {
            for (int i = 0; i < photos; ++i) {
                const QString id = "one-" + QString::number(i);
                const Template design = *booth.templates.findTemplate(party.photographerTemplateIds.first());
                const PrintOptions options{.eventId = party.id, .sourceTag = id};
                PrintRequest request;
                request.image =
                    async::wait(booth.composer.composeWithCodes(design, {readFile(photo(folder, i % 8))}, options));
                request.profiles = choosePrinters({}, booth.printerList.printers());
                request.sessionRef = "pho_" + id;
                request.eventId = party.id;
                async::wait(booth.printers.submitPrint(request));
            }
        });
        async::wait(booth.watcher.start());
        const size_t before = booth.history.history().records().size();
        for (int i = 0; i < photos; ++i)
            QFile::copy(photo(folder, i % 8), QStringLiteral("%1/IMG_%2.jpg").arg(booth.watcher.inbox()).arg(i));
        card = secondsOf([&] {
                   waitFor([&] { return booth.history.history().records().size() >= before + size_t(photos); });
               }) /
               alone;
    }

private:
    static QString photo(const QTemporaryDir &folder, int number) {
        return folder.filePath("photo-" + QString::number(number) + ".jpg");
    }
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
};

[[maybe_unused]] const auto registered = [] {
    const auto add = [](const char *name, double goal, double Figures::*figure) {
        benchmark::RegisterBenchmark(name,
                                     [=](benchmark::State &state) {
                                         static const Figures figures;
                                         for (auto _ : state)
                                             state.SetIterationTime(figures.*figure);
                                         state.counters["goal"] = goal;
                                     })
            ->UseManualTime()
            ->Iterations(1)
            ->Unit(benchmark::kSecond);
    };
    add("photographer/upload_to_its_number", 0.15, &Figures::answer);
    add("photographer/number_to_printer", 1, &Figures::order);
    add("photographer/card_to_composing_alone", 1.3, &Figures::card); // times, shown as "s"
    return true;
}();

} // namespace
