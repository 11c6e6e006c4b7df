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
    bool (*isNeeded)(const PrintOrder &order, const PrintDriver &driver);
    // Makes the result from the order's file, and notes in the order what is settled by that.
    void (*apply)(PrintOrder &order, const Place &place);
};

bool isStripSheet(const PrintOrder &order, const PrintDriver &driver) {
    return order.profile.printMode == stripMode && driver.laysOutItself();
}

// It holds its colours, its strips and its layout.
bool isFinished(const PrintOrder &order) {
    QFile file(order.file);
    return file.open(QIODevice::ReadOnly) && file.read(5) == "%PDF-";
}

// Print servers know no HEIC.
bool isPhonePhoto(const PrintOrder &order, const PrintDriver &) {
    QFile file(order.file);
    const QByteArray format = file.open(QIODevice::ReadOnly) ? photoFormat(file.read(64)) : QByteArray();
    return format == "heic" || format == "heif" || format == "avif";
}

const PrintStep steps[] = {
    {"photo", isPhonePhoto,
     [](PrintOrder &order, const Place &place) {
         replaceFile(place.result, compressJpeg(decodePhoto(readFile(order.file)), 97));
     }},
    {"colours",
     [](const PrintOrder &order, const PrintDriver &) {
         return order.profile.iccEnabled && !isPanoramaMode(order.profile.printMode);
     },
     [](PrintOrder &order, const Place &place) {
         const QByteArray printer = IccProfileStore(place.iccFolder).load(order.profile.iccFile);
         replaceFile(place.result, convertForPrinter(readFile(order.file), printer, order.profile.iccIntent));
         order.profile.ppdOverrides[reserved_option::iccManaged] = "true";
     }},
    {"strips", isStripSheet,
     [](PrintOrder &order, const Place &place) {
         replaceFile(place.result, renderStripSheet(readFile(order.file), order.profile));
         order.options = stripOptions(order.profile);
     }},
    {"layout", [](const PrintOrder &, const PrintDriver &driver) { return !driver.laysOutItself(); },
     [](PrintOrder &order, const Place &place) {
         replaceFile(place.result, preparePrintImage(readFile(order.file), order.profile, order.autoRotate));
     }},
};

} // namespace

QCoro::Task<PrintOrder> prepareForPrinter(PrintOrder order, const PrintDriver *driver, QString iccFolder,
                                          QString folder) {
    if (isFinished(order)) {
        if (isStripSheet(order, *driver)) order.options = stripOptions(order.profile);
        co_return order;
    }
    for (const PrintStep &step : steps) {
        if (!step.isNeeded(order, *driver)) continue;
        const Place place{folder + "/" + step.name, iccFolder};
        const auto work = [apply = step.apply, order, place] {
            PrintOrder prepared = order;
            apply(prepared, place);
            prepared.file = place.result;
            return prepared;
        };
        order = co_await async::inWorker(work);
    }
    co_return order;
}
