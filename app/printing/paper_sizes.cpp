/*
 * Translates between names and measures of paper: nominal sizes in inches, drivers' pages in
 * millimetres or points, and names such as dnp6x4. Driver papers are matched through nearestOf(),
 * which compares short side with short and long with long, so it doesn't matter which way a sheet
 * lies. The panorama functions share the list of panoramaModes(), and printers are recognised by
 * patterns in their names. Tables and patterns are built once, at first use.
 */
#include "printing/paper_sizes.h"

#include "base/json.h"
#include "base/problem.h"

#include <QMap>
#include <QRegularExpression>
#include <cmath>
#include <stdexcept>

namespace {

constexpr double mmPerInch = 25.4;

const QMap<QString, QSizeF> &nominalPapers() {
    static const QMap<QString, QSizeF> papers{
        {"4x6", {6, 4}},   {"2x6", {6, 2}}, {"5x7", {7, 5}},   {"6x8", {8, 6}},       {"6x14", {14, 6}},
        {"6x20", {20, 6}}, {"5x5", {5, 5}}, {"8x10", {10, 8}}, {"A4", {11.69, 8.27}}, {"Postcard", {5.83, 4.13}}};
    return papers;
}

// The finished sheet. Some drivers add to their page what the printer cuts off, and name it by the points that are
// left: w288h432, or w288h432-div2 if it is cut once more.
QSizeF finishedMm(const DriverPaper &paper) {
    static const QRegularExpression points(R"(^w(\d+)h(\d+)(?:-div\d+|-w.*)?$)");
    // 288 points are 288 × 25.4 / 72 = 101.6 mm and 432 are 152.4 mm, so w288h432 counts as 4×6
    // whatever widthMm and heightMm say.
    constexpr double mmPerPoint = mmPerInch / 72;
    const auto match = points.match(paper.name);
    return match.hasMatch() ? QSizeF(match.captured(1).toInt(), match.captured(2).toInt()) * mmPerPoint
                            : QSizeF(paper.widthMm, paper.heightMm);
}

// Of the named papers the one that is nearest to a driver's, by at most 5 mm a side; empty if none is.
QString nearestOf(const QStringList &names, const DriverPaper &paper) {
    constexpr double most = 5;
    const QSizeF finished = finishedMm(paper);
    const auto [shortSide, longSide] = std::minmax({finished.width(), finished.height()});
    QString nearest;
    // Two sides of at most 5 mm each can't exceed this, so the first name that fits gets in. At a
    // tie the later name wins.
    double least = 2 * most;
    for (const QString &name : names) {
        // The nominal 4.13 inches of a Postcard would be 104.9 mm; the match is made with 100 mm
        // instead.
        const QSizeF mm = name == "Postcard" ? QSizeF(100, 148) : parseDriverPaperName(name) * mmPerInch;
        const auto [shorter, longer] = std::minmax({mm.width(), mm.height()});
        const double across = std::abs(shorter - shortSide), along = std::abs(longer - longSide);
        if (across > most || along > most || across + along > least) continue;
        nearest = name;
        least = across + along;
    }
    return nearest;
}

// Ignoring case matters for the edges too: [^a-z0-9] then also refuses a capital letter next to
// the model's name.
QRegularExpression model(const char *pattern) {
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption);
}

} // namespace

DriverPaper DriverPaper::fromJson(const QJsonObject &object) {
    // A missing or null orientation means portrait, while a text gives 0 and is refused below.
    const QJsonValue orientation = object["orientation"];
    const DriverPaper paper{json::text(object, u"name"), json::number(object, u"widthMm"),
                            json::number(object, u"heightMm"),
                            orientation.isUndefined() || orientation.isNull() ? 3 : int(orientation.toDouble())};
    // Written as !(x > 0), the checks refuse NaN as well.
    if (paper.name.isEmpty() || !(paper.widthMm > 0) || !(paper.heightMm > 0) || paper.orientation < 3 ||
        paper.orientation > 6)
        throw Problem("驱动返回的纸张信息无效");
    return paper;
}

QJsonObject DriverPaper::toJson() const {
    return {{"name", name}, {"widthMm", widthMm}, {"heightMm", heightMm}, {"orientation", orientation}};
}

QSizeF nominalPaperInches(const QString &paperSize) { return nominalPapers().value(paperSize, {6, 4}); }
bool isNominalPaper(const QString &paperSize) { return nominalPapers().contains(paperSize); }

QSizeF printedPaperInches(const QString &paperSize, const std::optional<DriverPaper> &driverPaper) {
    if (!driverPaper) return nominalPaperInches(paperSize);
    return {driverPaper->widthMm / mmPerInch, driverPaper->heightMm / mmPerInch};
}

QString nearestPaperName(const DriverPaper &paper) {
    // Postcard isn't on this list: 100 × 148 mm is 1.6 and 4.4 mm off 4x6 and gets that name. A
    // 6×14 page is near none of these and keeps the driver's name.
    const QString nominal = nearestOf({"2x6", "4x6", "5x7", "6x8", "5x5", "8x10", "A4"}, paper);
    return nominal.isEmpty() ? paper.name : nominal;
}

// nearestOf() parses these names, so each must be one that parseDriverPaperName() knows, or it
// throws.
QStringList rollsOf(const QString &printer) {
    if (isQw410Printer(printer)) return {"4x6", "4.5x6", "4.5x8"};
    QStringList rolls{"4x6", "2x6", "Postcard", "5x7", "6x8", "5x5", "8x10", "A4"};
    if (isRx1Printer(printer)) rolls << "3.5x5";
    return rolls;
}

QString rollFor(const DriverPaper &paper, const QString &printer) {
    // For example, w144h432 is 50.8 × 152.4 mm and so 2x6, which becomes 4x6 for a DS620.
    const QString roll = nearestOf(rollsOf(printer), paper);
    return roll == "2x6" && isDs620Printer(printer, {}) ? "4x6" : roll; // it cuts single strips off whole sheets
}

bool needsRotation(const QSize &picture, const QSizeF &paper) {
    if (paper.width() == paper.height()) return false;
    if (picture.isEmpty()) return true;
    // A square picture counts as lying, so it gets a turn on upright paper and none on a lying
    // one.
    return (picture.width() >= picture.height()) != (paper.width() > paper.height());
}

QSizeF parseDriverPaperName(const QString &name) {
    // Dye-sublimation printers print a little over the edge: pixels at 300 dpi.
    static const QMap<QString, QSize> dyeSublimation{
        {"dnp6x4", {1844, 1240}},  {"dnp6x8", {1844, 2436}}, {"dnp5x7", {1548, 2138}},   {"dnp5x5", {1548, 1540}},
        {"dnp6x6", {1844, 1836}},  {"dnp6x9", {1844, 2740}}, {"dnp6x4.5", {1844, 1386}}, {"dnp5x3.5", {1548, 1088}},
        {"dnp8x10", {2436, 3000}}, {"dnp8x12", {2436, 3600}}};
    static const QRegularExpression lengths(R"(^(?:dnp|ds)?(\d+(?:\.\d+)?)x(\d+(?:\.\d+)?)$)");
    // Looked up first, since the pattern below would take dnp6x4 for a bare 6 × 4 inches; the
    // table gives 1844 / 300 = 6.15 by 4.13.
    if (const auto found = dyeSublimation.find(name); found != dyeSublimation.end()) return QSizeF(*found) / 300;
    if (name == "A4") return QSizeF(210, 297) / mmPerInch;
    if (name == "Postcard") return {5.83, 4.13};
    const auto match = lengths.match(name);
    if (!match.hasMatch()) throw Problem("无法识别纸张尺寸 " + name);
    return {match.captured(1).toDouble(), match.captured(2).toDouble()};
}

QSize parseResolution(const QString &text) {
    static const QRegularExpression form(R"(^(\d+)(?:x(\d+))?(?:dpi)?$)");
    const auto match = form.match(text);
    if (!match.hasMatch()) throw Problem("无法识别分辨率 " + text);
    const QString second = match.captured(2);
    // One number stands for both directions: 600dpi is 600 × 600. A number too big for an int
    // becomes 0 and fails the check below.
    const QSize dpi(match.captured(1).toInt(), (second.isEmpty() ? match.captured(1) : second).toInt());
    if (std::min(dpi.width(), dpi.height()) < 1 || std::max(dpi.width(), dpi.height()) > 2400)
        throw Problem("分辨率超出有效范围");
    return dpi;
}

bool matchesPaper(const QString &choice, const QString &wanted) {
    // The numbers are compared as sorted text: dnp6x4 and 4x6 both give 4 and 6, but 4.0x6 doesn't
    // match 4x6.
    const auto lengths = [](const QString &name) {
        static const QRegularExpression number(R"(\d+(?:\.\d+)?)");
        QStringList found;
        for (const auto &match : number.globalMatch(name))
            found << match.captured();
        found.sort();
        return found;
    };
    return lengths(choice) == lengths(wanted);
}

const QList<PanoramaMode> &panoramaModes() {
    // These millimetres have the short side first, while nominalPaperInches() gives 14 × 6 for the
    // same paper.
    static const QList<PanoramaMode> modes{{"ds620_panorama_2", 2, "6x14", {152.4, 355.6}},
                                           {"ds620_panorama_3", 3, "6x20", {152.4, 508.0}}};
    return modes;
}

const PanoramaMode *panoramaMode(const QString &printMode) {
    for (const PanoramaMode &mode : panoramaModes())
        if (mode.printMode == printMode) return &mode;
    return nullptr;
}

int panelsPerPrint(const QString &printMode) {
    const PanoramaMode *mode = panoramaMode(printMode);
    return mode ? mode->panels : 1;
}

// Goes by the prefix alone: for ds620_panorama_4 this is true, yet panoramaMode() gives null and
// panelsPerPrint() 1.
bool isPanoramaMode(const QString &printMode) { return printMode.startsWith("ds620_panorama_"); }
bool isPanoramaPaper(const QString &paperSize) { return paperSize == "6x14" || paperSize == "6x20"; }

QString panoramaPaperOf(const QSizeF &inches) {
    for (const PanoramaMode &mode : panoramaModes()) {
        const QSizeF paper = nominalPaperInches(mode.paperSize);
        // QSizeF compares with a small tolerance, so inches worked out from millimetres still
        // match.
        if (inches == paper || inches == paper.transposed()) return mode.paperSize;
    }
    return {};
}

QString panoramaShapedLike(const QSize &picture) {
    constexpr double rounding = 0.001; // a long photo from a phone is no panorama
    const auto [shortSide, longSide] = std::minmax({picture.width(), picture.height()});
    for (const PanoramaMode &mode : panoramaModes()) {
        const QSizeF paper = nominalPaperInches(mode.paperSize);
        // For 6x14 a short side of 1200 pixels asks for 1200 × 14 / 6 = 2800, give or take less
        // than 2.8. A picture of 0 × 0 never fits, as 0 is not less than 0.
        const double fitting = shortSide * paper.width() / paper.height();
        if (std::abs(longSide - fitting) < fitting * rounding) return mode.paperSize;
    }
    return {};
}

// Asked for each print of a year, so no pattern is made twice.
bool isDs620Printer(const QString &printerId, const QString &printerName) {
    static const QRegularExpression ds620 = model(R"((^|[^a-z0-9])(?:dp[\s_-]*)?ds[\s_-]*620(?:\(a\))?($|[^a-z0-9]))");
    // The blank keeps id and name apart, so that each has its own edges: DP-DS620 matches, DS6200
    // doesn't.
    return ds620.match(printerId + " " + printerName).hasMatch();
}

bool isQw410Printer(const QString &printer) {
    static const QRegularExpression qw410 = model(R"((^|[^a-z0-9])(?:dnp[\s_-]*)?qw[\s_-]*410($|[^a-z0-9]))");
    return qw410.match(printer).hasMatch();
}

bool isRx1Printer(const QString &printer) {
    static const QRegularExpression rx1 = model(R"((^|[^a-z0-9])(?:dnp[\s_-]*)?(?:ds[\s_-]*)?rx[\s_-]*1($|[^a-z0-9]))");
    return rx1.match(printer).hasMatch();
}
