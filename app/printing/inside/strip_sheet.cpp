/*
 * Settles the driver options for a sheet of two strips and draws the same photo twice on one PDF
 * page. withStripSheet has to come first: it checks the offer and stores paper, cutter, resolution
 * and page size in the profile. stripOptions and renderStripSheet only read those settled values,
 * so the pixels, the page and the options sent along agree. An empty list of choices means that
 * the driver didn't say, and isn't taken as a refusal.
 */
#include "printing/inside/strip_sheet.h"

#include "pictures/photo_codec.h"
#include "platform/pdf_page_writer/pdf_page_writer.h"

#include <cmath>

namespace {

const QString paperOption = "PageSize", cutterOption = "Cutter", resolutionOption = "Resolution", cut = "2Inch";
constexpr double mmPerInch = 25.4, pointsPerInch = 72;
constexpr QSizeF stripInches{6, 2};

QStringList choicesOf(const DriverOffer &offer, const QString &option) {
    for (const DriverOption &offered : offer.options)
        if (offered.name == option) return offered.choices;
    return {};
}

// The profile's own choice wins, then the first offered paper that counts as 4x6, then a fixed
// name. The result must be on the driver's list, if there is one, and must be a 4x6 paper in
// either case.
QString paperOf(const DriverOffer &offer, const QMap<QString, QString> &chosen) {
    const QStringList papers = choicesOf(offer, paperOption);
    const auto fits = [](const QString &name) { return matchesPaper(name, "4x6"); };
    const auto first = std::find_if(papers.begin(), papers.end(), fits);
    const QString paper = chosen.value(paperOption, first == papers.end() ? "dnp6x4" : *first);
    if (!papers.isEmpty() && !papers.contains(paper)) throw Problem("打印机不支持纸张 " + paper, outdatedSettings);
    if (!fits(paper)) throw Problem("双联 2×6 必须使用 4×6 纸张");
    return paper;
}

// The profile's own resolution wins. Without one and without a dpi, the printer's present choice
// is taken, or else the first offered. With a dpi, the larger side decides: 600 picks 300x600dpi
// and not 300x300dpi. The result is checked against the list at the end, whichever way it was
// found.
QString resolutionOf(const DriverOffer &offer, const QMap<QString, QString> &chosen, const QString &paper, int dpi) {
    QStringList offered = choicesOf(offer, resolutionOption);
    const QString usual = offer.chosen.value(resolutionOption);
    if (offered.isEmpty() && paper.toLower().startsWith("dnp")) offered = {"300x300dpi", "300x600dpi"};
    QString resolution = chosen.value(resolutionOption);
    if (resolution.isEmpty() && dpi < 1) resolution = usual.isEmpty() ? offered.value(0) : usual;
    if (resolution.isEmpty() && !offered.isEmpty()) {
        const auto fits = [dpi](const QString &choice) {
            const QSize both = parseResolution(choice);
            return std::max(both.width(), both.height()) == dpi;
        };
        const auto found = std::find_if(offered.begin(), offered.end(), fits);
        if (found == offered.end()) throw Problem(QString("打印机不支持 %1 DPI，请选择驱动支持的分辨率").arg(dpi));
        resolution = *found;
    }
    // Reached when there is no list to choose from: a dpi of 0 gives 300x300dpi, 600 gives
    // 600x600dpi.
    if (resolution.isEmpty()) resolution = QString("%1x%1dpi").arg(dpi < 1 ? 300 : dpi);
    if (!offered.isEmpty() && !offered.contains(resolution))
        throw Problem("打印机不支持分辨率 " + resolution, outdatedSettings);
    return resolution;
}

// The middle of the photo in a strip's proportions, lying.
QImage strip(const QByteArray &photo, const QSize &size) {
    const QImage image = decodePhoto(photo);
    const bool lies = image.width() > image.height();
    const double aspect = lies ? 3 : 1.0 / 3;
    // The largest part with sides of 3 to 1 that fits. A photo of 1800x1200 gives 1800x600, taken
    // from 300 pixels down; an upright one of 1200x1800 gives 600x1800 and is turned below. A
    // square photo counts as upright.
    const QSize part(std::min(image.width(), int(std::lround(image.height() * aspect))),
                     std::min(image.height(), int(std::lround(image.width() / aspect))));
    // Rounding can leave nothing: a photo of 1x1 gets a width of 0.
    if (part.isEmpty()) throw Problem("双联打印图像尺寸无效");
    const QRect middle(QPoint((image.width() - part.width()) / 2, (image.height() - part.height()) / 2), part);
    return image.copy(middle)
        .transformed(QTransform().rotate(lies ? 0 : 90))
        .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .convertToFormat(QImage::Format_RGB888);
}

} // namespace

PrinterProfile adaptedToStrips(PrinterProfile profile, bool strips) {
    if (strips) {
        profile.paperSize = "4x6";
        profile.printMode = stripMode;
        profile.duplex = false;
    } else if (profile.printMode == stripMode) {
        profile.printMode = "standard";
    }
    return profile;
}

PrinterProfile withStripSheet(PrinterProfile profile, const DriverOffer &offer) {
    const QMap<QString, QString> chosen = profile.ppdOverrides; // what the profile says itself
    const QString paper = paperOf(offer, chosen);
    const QStringList cuts = choicesOf(offer, cutterOption);
    if (!cuts.isEmpty() && !cuts.contains(cut)) throw Problem("此打印机不支持 2-inch 裁切");
    // The paper has to lie, at least 6 inches wide and 4 high. One whose name reads as 4 wide and
    // 6 high passes paperOf but is refused here.
    const QSizeF inches = parseDriverPaperName(paper);
    if (inches.width() < stripInches.width() || inches.height() < 2 * stripInches.height())
        throw Problem("纸张不足以容纳双联 2×6");
    profile.ppdOverrides[paperOption] = paper;
    profile.ppdOverrides[cutterOption] = cut;
    profile.ppdOverrides[resolutionOption] = resolutionOf(offer, chosen, paper, profile.outputDpi);
    profile.ppdOverrides[reserved_option::ticket] = offer.ticket;
    profile.driverPaper = {paper, inches.width() * mmPerInch, inches.height() * mmPerInch, 3};
    return profile;
}

QMap<QString, QString> stripOptions(const PrinterProfile &settled) {
    QMap<QString, QString> options;
    for (const QString &name : {paperOption, cutterOption, resolutionOption})
        options[name] = settled.ppdOverrides[name];
    return options;
}

QByteArray renderStripSheet(const QByteArray &photo, const PrinterProfile &settled) {
    if (settled.scalePercent < 1 || !settled.driverPaper) throw Problem("双联对齐参数无效");
    // Both directions count on their own: 300x600dpi makes a strip of 1800x1200 pixels, which the
    // page squeezes back to 6 by 2 inches.
    const QSize dpi = parseResolution(settled.ppdOverrides[resolutionOption]);
    const QImage image =
        strip(photo, {int(stripInches.width()) * dpi.width(), int(stripInches.height()) * dpi.height()});
    const QSizeF page = QSizeF(settled.driverPaper->widthMm, settled.driverPaper->heightMm) / mmPerInch * pointsPerInch;
    const QSizeF size = stripInches * pointsPerInch * settled.scalePercent / 100;
    const double x = (page.width() - size.width()) / 2 + settled.offsetX / mmPerInch * pointsPerInch;
    // PDF measures upwards from the bottom, so a positive offsetY is subtracted to move the strips
    // down. On a page of 432x288 points at 90 percent, each strip is 388.8x129.6 and the lower one
    // starts at 14.4. They then meet at 144, the middle of the page.
    const double y = (page.height() - 2 * size.height()) / 2 - settled.offsetY / mmPerInch * pointsPerInch;

    PdfPageWriter writer(page.width(), page.height());
    // The row length is passed along because QImage pads rows to whole groups of four bytes.
    for (const double bottom : {y, y + size.height()})
        writer.addPixels(image.constBits(), size_t(image.bytesPerLine()), image.width(), image.height(),
                         {size.width(), 0, 0, size.height(), x, bottom});
    return QByteArray::fromStdString(writer.finish());
}
