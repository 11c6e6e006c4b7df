// Times the road from an order to the job in the print server: see benchmarks/printing-cups.
// print_timing FOLDER PHOTO ICC

#include "base/wait.h"
#include "platform/cups_client/cups_client.h"
#include "print_booth.h"
#include "printing/icc/icc_print_converter.h"
#include "runner/printing/print_document.h"
#include "timing.h"

#include <QBuffer>
#include <QFile>
#include <QGuiApplication>
#include <QImage>

namespace {

// A photo of this size with its colours converted for a printer: what that adds to a print.
double conversion(const QImage &photo, const QSize &size, const QByteArray &printer) {
    // The scaling and the JPEG are made once, outside the measured part, so the median holds the
    // conversion alone. The aspect ratio is ignored to get exactly the wanted number of pixels.
    QByteArray jpeg;
    QBuffer file(&jpeg);
    file.open(QIODevice::WriteOnly);
    photo.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).save(&file, "JPEG", 92);
    return median([&] { convertForPrinter(jpeg, printer, 1); });
}

// So many as a booth's print server has after some days.
void endJobs(int count) {
    // The jobs are held so that none prints, and are then cancelled together: the queue is empty,
    // but the server has handled them.
    const QString command = "for i in $(seq " + QString::number(count) +
                            "); do lp -d second -H hold /etc/hostname; done > /dev/null; cancel -a second";
    if (std::system(command.toUtf8()) != 0) qFatal("no jobs");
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
    // Runs until the outcome of the order is there, sleeping between events. An order without a
    // job id ends the program, since its time would mean nothing.
    const auto print = [&] {
        const SubmissionReceipt receipt = async::wait(booth.service.submitPrint(request));
        while (!receipt.outcome.isFinished())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        if (receipt.outcome.result().jobId.isEmpty()) qFatal("nothing was printed");
    };
    // One print outside the measurement, so that what happens only the first time doesn't count.
    print();
    // Making the document is measured by itself and subtracted: if a print took 90 and its
    // document 30, 60 would be told.
    const double document = median([&] { makePrintDocument(path, {"4x6", {288, 432}, false}, {}); });
    tell("submit_above_pdf", median(print) - document, 80);
    endJobs(500);
    tell("submit_above_pdf_after_500_jobs", median(print) - document, 80);
    // The time depends on the number of queues, so anything but ten ends the run.
    tell("list_ten_queues", median([] {
             if (CupsClient().queues().size() != 10) qFatal("these are not ten queues");
         }),
         20);
    QFile colours(application.arguments().value(3));
    if (!colours.open(QIODevice::ReadOnly)) return 1;
    const QByteArray printer = colours.readAll();
    const QImage image = QImage::fromData(request.image);
    tell("icc_1200x1800", conversion(image, {1200, 1800}, printer), 250);
    // Eight times the pixels of the smaller picture: 17.28 million against 2.16.
    tell("icc_3600x4800", conversion(image, {3600, 4800}, printer), 1500);
    booth.service.stop();
    async::finishAll(std::chrono::seconds(5));
}
