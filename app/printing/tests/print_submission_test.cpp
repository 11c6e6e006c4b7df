/*
 * Follows orders through the real printer service with drivers that are only played. A driver
 * writes what it is asked to do into a shared log, and reports whatever state the test has given
 * it. The service polls that state at short intervals, so the test changes it and waits until the
 * log or the stored job shows the effect.
 */
#include "base/wait.h"
#include "printing/printer_service.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Prints only some modes of the printer "usb:DS620", until the test lets its jobs end.
struct PlayedDriver : PrintDriver {
    QString name, mode;
    // Shared by both drivers and owned by the test, so it must outlive them; one list also proves
    // the order between them.
    QStringList &log;
    // One state for all jobs of the driver: once it is Done, a later job is over as soon as it is
    // polled.
    DriverJobState state;

    PlayedDriver(QString name, QString mode, QStringList &log)
        : name(std::move(name)), mode(std::move(mode)), log(log) {}
    QString id() const override { return name; }
    bool laysOutItself() const override { return true; }
    // Compares the beginning only, so "ds620_panorama" also covers "ds620_panorama_3".
    bool serves(const QString &, const QString &printMode) const override { return printMode.startsWith(mode); }
    QCoro::Task<QList<PrinterInfo>> listPrinters() override {
        // Only one driver lists the printer; the other prints on it without naming it.
        co_return name == "usb" ? QList{PrinterInfo{.id = "usb:DS620", .name = "DS620"}} : QList<PrinterInfo>();
    }
    QCoro::Task<QString> submit(PrintOrder) override {
        log << name + " prints";
        co_return "DS620-" + QString::number(log.size());
    }
    QCoro::Task<DriverJobState> jobState(QString, QString) override { co_return DriverJobState(state); }
    QCoro::Task<DriverJobState> stateOfOrder(QString, QString) override { co_return DriverJobState(state); }
    QCoro::Task<> cancel(QString, QString) override {
        log << name + " cancels";
        state = {PrintJobStatus::Cancelled, {}};
        co_return;
    }
};

} // namespace

// A panorama is a row of prints without a cut, and has a driver of its own.
TEST(PrintSubmission, GivesAPanoramaItsDriverAndThePrinterAlone) {
    const QTemporaryDir folder;
    PrintHistoryStore store(folder.path());
    QStringList log;
    // Kept as plain pointers to change the states later. The list owns the drivers, so they are
    // valid as long as `printers` lives.
    auto *panoramas = new PlayedDriver("tintpress", "ds620_panorama", log), *photos = new PlayedDriver("usb", "", log);
    std::vector<std::unique_ptr<PrintDriver>> drivers;
    drivers.emplace_back(panoramas);
    drivers.emplace_back(photos);
    PrinterList printers(std::move(drivers));
    PrinterService service(store, printers, {}, {.jobs = 20ms, .printers = 50ms});

    const auto order = [&](const QString &mode) {
        PrintRequest request;
        request.image = "a photo";
        const QString paper = mode == "standard" ? "4x6" : "6x20";
        request.profiles = {PrinterProfile{.printerId = "usb:DS620", .paperSize = paper, .printMode = mode}};
        async::wait(service.submitPrint(request));
        return recordKey(*store.history().records().back());
    };
    const auto job = [&](const QString &key) { return *store.history().byKey(key); };
    // The whole log must match, so a print too many or too early fails as well.
    const auto sees = [&](const QStringList &wanted) { return waitFor([&] { return log == wanted; }); };
    order("standard");
    const QString panorama = order("ds620_panorama_3"), behind = order("standard");
    ASSERT_TRUE(sees({"usb prints"}));
    photos->state.status = PrintJobStatus::Done;
    ASSERT_TRUE(sees({"usb prints", "tintpress prints"}));
    panoramas->state.completedCopies = 0;
    // What the driver can't vouch for has to reach the stored job as uncertain paper.
    panoramas->state.uncertainUnits = 2;
    EXPECT_TRUE(waitFor([&] { return job(panorama).paperUncertainUnits == 2; }));
    // The panorama needs the whole printer, so this photo waits although the other driver is idle.
    EXPECT_EQ(job(behind).status, PrintJobStatus::Queued);
    // Frees the printer, which lets the photo behind start.
    async::wait(service.cancelJob(panorama));
    EXPECT_TRUE(sees({"usb prints", "tintpress prints", "tintpress cancels", "usb prints"}));
    EXPECT_TRUE(waitFor([&] { return job(behind).isOver(); }));
    // Stops the service before the remaining tasks are awaited, while the store and the drivers
    // still exist.
    service.stop();
    EXPECT_TRUE(async::finishAll(5s));
}
