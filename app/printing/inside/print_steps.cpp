/*
 * Runs an order's file through a fixed table of steps, in a worker. Each step that is needed reads
 * order.file and writes a new file named after itself into the folder, which then becomes
 * order.file for the next. Steps also note in the order what their result has settled. A file that
 * is already a PDF passes through unchanged and only gets the notes.
 */
#include "printing/inside/print_steps.h"

#include "base/files.h"
#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "printing/icc/icc_print_converter.h"
#include "printing/icc/icc_profile_store.h"
#include "printing/inside/print_rendering.h"
#include "printing/inside/strip_sheet.h"

namespace {

struct Place {
    QString result, iccFolder;
};

struct PrintStep {
    const char *name; // also of its file
    // Asked just before the step's turn, so it sees the file and settings as the earlier steps
    // left them.
    bool (*isNeeded)(const PrintOrder &order, bool driverLaysOut);
    // Makes the result from the order's file, and notes in the order what is settled by that.
    void (*apply)(PrintOrder &order, const Place &place);
};

bool isStripSheet(const PrintOrder &order, bool driverLaysOut) {
    return order.profile.printMode == stripMode && driverLaysOut;
}

bool hasOwnColours(const PrintOrder &order, bool) {
    return order.profile.iccEnabled && !isPanoramaMode(order.profile.printMode);
}

// It holds its colours, its strips and its layout.
bool isFinished(const PrintOrder &order) {
    QFile file(order.file);
    return file.open(QIODevice::ReadOnly) && file.read(5) == "%PDF-";
}

// Print servers know no HEIC.
bool isPhonePhoto(const PrintOrder &order, bool) {
    QFile file(order.file);
    const QByteArray format = file.open(QIODevice::ReadOnly) ? photoFormat(file.read(64)) : QByteArray();
    return format == "heic" || format == "heif" || format == "avif";
}

// The order matters: colours are converted while the file is still a picture, since the strip step
// turns it into a PDF. Strips and layout exclude each other, as the first needs a driver that lays
// out itself and the second one that doesn't.
const PrintStep steps[] = {
    {"photo", isPhonePhoto,
     [](PrintOrder &order, const Place &place) {
         replaceFile(place.result, compressJpeg(decodePhoto(readFile(order.file)), 97));
     }},
    {"colours", hasOwnColours,
     [](PrintOrder &order, const Place &place) {
         const QByteArray printer = IccProfileStore(place.iccFolder).load(order.profile.iccFile);
         replaceFile(place.result, convertForPrinter(readFile(order.file), printer, order.profile.iccIntent));
         // Set only once the converted file is written. A missing or changed colour profile throws
         // before that and ends the whole preparation.
         order.profile.ppdOverrides[reserved_option::iccManaged] = "true";
     }},
    {"strips", isStripSheet,
     [](PrintOrder &order, const Place &place) {
         replaceFile(place.result, renderStripSheet(readFile(order.file), order.profile));
         order.options = stripOptions(order.profile);
     }},
    {"layout", [](const PrintOrder &, bool driverLaysOut) { return !driverLaysOut; },
     [](PrintOrder &order, const Place &place) {
         replaceFile(place.result, preparePrintImage(readFile(order.file), order.profile, order.autoRotate));
     }},
};

PrintOrder prepared(PrintOrder order, bool driverLaysOut, const QString &iccFolder, const QString &folder) {
    if (isFinished(order)) {
        // The same notes that the skipped steps would have left, so a finished document goes to
        // the driver with the same options as a fresh one.
        if (isStripSheet(order, driverLaysOut)) order.options = stripOptions(order.profile);
        if (hasOwnColours(order, driverLaysOut)) order.profile.ppdOverrides[reserved_option::iccManaged] = "true";
        return order;
    }
    for (const PrintStep &step : steps) {
        if (!step.isNeeded(order, driverLaysOut)) continue;
        const Place place{folder + "/" + step.name, iccFolder};
        step.apply(order, place);
        order.file = place.result;
    }
    return order;
}

} // namespace

QCoro::Task<PrintOrder> prepareForPrinter(PrintOrder order, const PrintDriver *driver, QString iccFolder,
                                          QString folder) {
    // The driver is asked here, before the work is handed over. The worker gets copies and doesn't
    // touch the driver.
    const auto work = [order, driverLaysOut = driver->laysOutItself(), iccFolder, folder] {
        return prepared(order, driverLaysOut, iccFolder, folder);
    };
    co_return co_await async::inWorker(work);
}
