/*
 * Holds the papers' labels and sizes in one table, indexed by PaperSize, and finds presets for old
 * labels in it.
 */
#include "templates/paper_size.h"

#include <array>

namespace {

struct Paper {
    const char *label;
    QSizeF inches;
    const char *legacyLabel;
};

// The order must be that of the enum, since its values are the indices.
const std::array<Paper, 11> papers{{
    {"2×6", {2, 6}, "2X6"},
    {"4R (4×6)", {4, 6}, "4R"},
    {"5R (5×7)", {5, 7}, "5R"},
    {"6R (6×8)", {6, 8}, "6R"},
    {"A4", {8.27, 11.69}, "A4"},
    {"5×5", {5, 5}, "5X5"},
    {"8×10", {8, 10}, "8X10"},
    {"明信片", {4, 6}, "POSTCARD"},
    {"自定义", {4, 6}, nullptr},
    {"全景 6×14", {6, 14}, "6X14"},
    {"全景 6×20", {6, 20}, "6X20"},
}};

} // namespace

QString paperLabel(PaperSize size) { return papers[size_t(size)].label; }
bool isPanorama(PaperSize size) { return size == PaperSize::Size6x14 || size == PaperSize::Size6x20; }
QSizeF paperInches(PaperSize size) { return papers[size_t(size)].inches; }

PaperSize paperFromLegacyLabel(const QString &label) {
    // Both spellings meet in one form: “全景 6×14” and “6x14” become “6X14”.
    const QString plain = label.toUpper().replace(u'×', u'X').remove(u' ').remove(QString("全景"));
    for (size_t i = 0; i < papers.size(); ++i)
        if (papers[i].legacyLabel && plain == QLatin1String(papers[i].legacyLabel)) return PaperSize(i);
    // Unknown labels fall back to 4R; the custom paper has no legacy label, so it can't be
    // matched.
    return PaperSize::Size4R;
}
