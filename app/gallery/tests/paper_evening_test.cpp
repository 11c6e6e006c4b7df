/*
 * Follows one evening of printing and compares, after each step, the sheets that the print server
 * put into its folder with what the gallery, the event, the print queue and the paper card say.
 * Evening builds the services on one folder and joins them; PaperEvening holds it, so that the
 * test can end it and start another on the same folder. Small files in the printer's folder make
 * the server fail, run out of paper or hold a job back. The numbers are totals since the test
 * began, so the steps depend on their order.
 */
#include "base/files.h"
#include "gallery/gallery_printing.h"
#include "gallery/gallery_service.h"
#include "photos/tests/booth.h"
#include "platform/app_paths/app_paths.h"
#include "print_screens/paper/paper_stock_model.h"
#include "print_screens/queue/print_task_monitor_model.h"
#include "printing/printer_choice.h"
#include "printing/tests/print_booth.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// All that says how many sheets came out, on the machine's print server, joined as in the program.
struct Evening {
    explicit Evening(const QString &folder) : booth(folder), prints(folder + "/history") {
        async::wait(locale.choose("zh-CN"));
        async::wait(templates.ensureLoaded());
        prints.service.setReprintRoute([this](const PrintJobRef &record, int copies, const QByteArray &picture) {
            return printersForReprint(profiles, prints.service, templates, record, copies, picture);
        });
        gallery.countPrintsOf(prints.service);
        // The job is copied, because the detached booking may go on after the signal has returned.
        // The event's count is set from the history and not added to, so hearing of a job twice
        // doesn't count it twice.
        QObject::connect(&prints.service, &PrinterService::jobEnded, &paper, [this](const PrintJob &job) {
            async::detach(&paper, paper.bookEnded(std::make_shared<PrintJob>(job)), [](const Problem &) {});
            booth.events.setPrintedCount(job.eventId, prints.store.history().printedCopies(job.eventId));
        });
        // Comes after the connection above, so that a job that ends during the start is booked,
        // too.
        async::wait(prints.service.takeOutForgotten());
        async::wait(prints.service.warmUp());
        async::wait(gallery.refresh());
        if (const Event *event = booth.events.activeEvent())
            booth.events.setPrintedCount(event->id, prints.store.history().printedCopies(event->id));
    }
    ~Evening() {
        // Stops the service first and then waits for the tasks still under way, since they use the
        // members that are destroyed next.
        prints.service.stop();
        EXPECT_TRUE(async::finishAll(20s));
    }

    // The order of the members matters: later ones hold references to earlier ones, and are
    // destroyed before them.
    Booth booth;
    PrintBooth prints;
    PaperLedger paper{booth.folder + "/paper", prints.store};
    PrinterProfileService profiles{booth.preferences};
    TemplateService templates{booth.preferences, booth.folder + "/templates"};
    NoticeService notices;
    LocaleService locale{booth.preferences, AppPaths::shipped("lib/l10n")};
    const PrintDesk desk{prints.service, profiles, notices, locale};
    GallerySidecars sidecars{booth.preferences};
    GalleryService gallery{booth.events, booth.folders, booth.composites,
                           sidecars,     prints.store,  booth.folder + "/cache/list"};
    GalleryPrinting ordering{{desk, templates, booth.events}};
    PaperStockModel card{paper, desk, "mac_cups:photo", "photo"};
    PrintTaskMonitorModel queue{desk, booth.events};

    GalleryPrinting::Ordered order(const QString &path, int copies = 1) {
        const GalleryPrinting::Order order{path, booth.events.activeEvent()->id, {}, {profileOf("photo")}, copies};
        return async::wait(ordering.print(order, notices.answer()));
    }
    const PrintJob &newest() const { return *prints.store.history().records().back(); }
};

struct PaperEvening : testing::Test {
    PrintServer &server = PrintServer::running();
    QTemporaryDir folder;
    std::unique_ptr<Evening> evening;
    QStringList photos;
    // Sheets that already lie in the printer's folder are subtracted later. This needs server,
    // which is therefore declared above.
    qsizetype before = sheets();

    qsizetype sheets() const { return QDir(server.folder("photo")).entryList({"job-*.pdf"}).size(); }
    QString trouble(const char *name) const { return server.folder("photo") + "/" + name; }

    // The numbers: each photo's in the gallery, the event's, the printed jobs, the paper that is used.
    QList<qint64> told() const {
        QList<qint64> numbers;
        for (const QString &photo : photos) {
            // A photo that the gallery doesn't know gives -1, which can't pass for "not printed
            // yet".
            const GalleryItemRef print = evening->gallery.find(photo);
            numbers << (print ? evening->gallery.printCount(*print) : -1);
        }
        const Event *event = evening->booth.events.activeEvent();
        return numbers << event->printedCount << evening->queue.counts()[PrintTaskMonitorModel::Printed]
                       << evening->card.consumed();
    }
    // Takes the sheets wanted of each photo since the beginning; the three other numbers must
    // equal their sum. {1, 1, 3} thus wants 5 new files in the folder and told() to be {1, 1, 3,
    // 5, 5, 5}. The counts may follow the sheets by up to 15 seconds, and when that limit passes,
    // the last line shows which number is wrong.
    void expect(const char *step, const QList<qint64> &ofPhotos) {
        const qint64 all = std::accumulate(ofPhotos.begin(), ofPhotos.end(), qint64(0));
        const QList<qint64> wanted = ofPhotos + QList<qint64>{all, all, all};
        EXPECT_TRUE(waitFor([&] { return sheets() - before == all; })) << step << " " << sheets() - before;
        const QDeadlineTimer limit(15s);
        EXPECT_TRUE(waitFor([&] { return told() == wanted || limit.hasExpired(); }));
        EXPECT_EQ(told(), wanted) << step;
    }
    bool isOver() const { return evening->newest().isOver(); }
    void restart() {
        // The old evening must be gone before the new one opens its folder. Assigning alone would
        // build the new one first.
        evening.reset();
        evening = std::make_unique<Evening>(folder.path());
    }
};

} // namespace

TEST_F(PaperEvening, EveryCountSaysWhatLiesInTheTray) {
    evening = std::make_unique<Evening>(folder.path());
    QDir(folder.path()).mkdir("photos");
    evening->booth.setRoot(folder.filePath("photos"));
    const Event wedding = evening->booth.add("婚礼");
    async::wait(evening->booth.events.activate(wedding.id));
    for (const QColor colour : {Qt::red, Qt::green, Qt::blue}) {
        QImage picture(300, 450, QImage::Format_RGB32);
        picture.fill(colour);
        QBuffer file;
        picture.save(&file, "JPEG");
        photos << async::wait(evening->booth.composites.save({.content = file.data(), .eventId = wedding.id}));
    }
    async::wait(evening->gallery.refresh());
    expect("the evening begins", {0, 0, 0});

    evening->order(photos[0]);
    expect("one print", {1, 0, 0});

    replaceFile(trouble("exit-code"), "1");
    evening->order(photos[1]);
    EXPECT_TRUE(waitFor([&] { return isOver(); }));
    expect("a jam", {1, 0, 0});
    QFile::remove(trouble("exit-code"));
    // The jam brought no sheet, so the second photo gets its first one from this.
    async::wait(evening->prints.service.resubmit(recordKey(evening->newest())));
    expect("ordered anew", {1, 1, 0});

    // One sheet is left for three copies: one comes out and two wait, until both files are
    // removed.
    replaceFile(trouble("sheets"), "1");
    evening->order(photos[2], 3);
    expect("the paper ends", {1, 1, 1});
    EXPECT_EQ(evening->queue.counts()[PrintTaskMonitorModel::Waiting], 2);
    ASSERT_TRUE(waitFor([&] { return QFile::exists(trouble("paper-out")); }));
    QFile::remove(trouble("sheets"));
    QFile::remove(trouble("paper-out"));
    expect("new paper", {1, 1, 3});

    // The booth goes off while a sheet comes out.
    replaceFile(trouble("no-memory"), {});
    evening->order(photos[0]);
    ASSERT_TRUE(waitFor([&] { return evening->newest().id.startsWith("photo-"); }));
    QString key = recordKey(evening->newest());
    restart();
    expect("next start", {1, 1, 3});
    QFile::remove(trouble("no-memory"));
    EXPECT_TRUE(waitFor([&] { return sheets() - before == 6; }));
    // The key was taken before the restart and still finds its job. Ordering it again must fail,
    // or a seventh sheet would come out.
    EXPECT_THROW(async::wait(evening->prints.service.resubmit(key)), Problem) << "it is out";
    expect("the sheet is out", {2, 1, 3});

    // It goes off without paper, and starts with paper.
    replaceFile(trouble("paper-out"), {});
    evening->order(photos[1]);
    key = recordKey(evening->newest());
    // Goes off only when the lack of paper has been noticed. The job is then ordered again by its
    // key and must give one sheet, not two.
    ASSERT_TRUE(waitFor([&] { return evening->prints.service.obstacleOf(key) == Obstacle::NoPaper; }));
    restart();
    QFile::remove(trouble("paper-out"));
    async::wait(evening->prints.service.resubmit(key));
    expect("what was left", {2, 2, 3});
}
