// Times the road from an order to the job in the print server: see benchmarks/printing-cups.
// print_timing FOLDER PHOTO

#include "base/wait.h"
#include "platform/cups_client/cups_client.h"
#include "print_booth.h"
#include "runner/printing/print_document.h"

#include <QElapsedTimer>
#include <QFile>
#include <QGuiApplication>
#include <cstdio>

namespace {

double median(const std::function<void()> &work) {
    std::array<double, 5> times;
    for (double &time : times) {
        QElapsedTimer timer;
        timer.start();
        work();
        time = double(timer.nsecsElapsed()) / 1e6;
    }
    std::sort(times.begin(), times.end());
    return times[2];
}

void tell(const char *name, double value, double goal) {
    std::printf("printing %s %.2f ms %.0f %s\n", name, value, goal, value <= goal ? "met" : "missed");
}

} // namespace

int main(int argc, char **argv) {
    const QGuiApplication application(argc, argv);
    const QString folder = application.arguments().value(1), path = application.arguments().value(2);
    QFile photo(path);
    if (!photo.open(QIODevice::ReadOnly)) return 1;

    PrintBooth booth(folder);
    PrintRequest request;
    request.image = photo.readAll();
    request.profiles = {profileOf("photo")};
    async::wait(booth.service.warmUp());
    const auto print = [&] {
        const SubmissionReceipt receipt = async::wait(booth.service.submitPrint(request));
        while (!receipt.outcome.isFinished())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        if (receipt.outcome.result().jobId.isEmpty()) qFatal("nothing was printed");
    };
    print();
    const double document = median([&] { makePrintDocument(path, {"4x6", {288, 432}, false}, {}); });
    tell("submit_above_pdf", median(print) - document, 80);
    tell("list_ten_queues", median([] {
             if (CupsClient().queues().size() != 10) qFatal("these are not ten queues");
         }),
         20);
    booth.service.stop();
    async::finishAll(std::chrono::seconds(5));
}
