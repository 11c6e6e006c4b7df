/*
 * Derives from a template what others need to know of it: the shape of its canvas, the number of
 * photos, its printers and whether it shows a code. It also makes new ids, the one place here with
 * state that outlives a call.
 */
#include "templates/template.h"

#include <QHash>
#include <algorithm>
#include <cmath>

namespace {

bool isLength(double inches) { return std::isfinite(inches) && inches > 0; }

} // namespace

QSizeF canvasInches(const Template &design) {
    const QSizeF upright = paperInches(design.paperSizeEnum);
    if (design.paperSizeEnum != PaperSize::SizeCustom)
        return design.orientation == CanvasOrientation::Portrait ? upright : upright.transposed();
    // A missing side is filled in alone, but an invalid one discards both: 5 × 0 gives the default
    // size, not 5 by the default height.
    const QSizeF custom(design.customWidthInches.value_or(upright.width()),
                        design.customHeightInches.value_or(upright.height()));
    return isLength(custom.width()) && isLength(custom.height()) ? custom : upright;
}

double canvasAspect(const Template &design) {
    QSizeF size = canvasInches(design);
    if (design.paperSizeEnum == PaperSize::SizeA4) // screens use the exact shape, prints whole hundredths of an inch
        size = design.orientation == CanvasOrientation::Portrait ? QSizeF(210, 297) : QSizeF(297, 210);
    return size.width() / size.height();
}

int slotIndexOf(const TemplateElement &element) { return element.slotIndex.value_or(0); }

int photoSlotCount(const QList<TemplateElement> &elements) {
    constexpr int mostPhotos = 100; // a damaged template would otherwise ask a guest for millions
    int count = 0;
    // The highest index counts, not the number of slots: 0, 0, 3 ask for 4 photos. The limit
    // applies before adding 1, so even the largest int can't overflow.
    for (const TemplateElement &element : elements)
        if (element.type == ElementType::Photo)
            count = std::max(count, std::min(slotIndexOf(element), mostPhotos - 1) + 1);
    return count;
}

QStringList effectivePrinterProfileIds(const Template &design) {
    QStringList ids = design.printerProfileIds;
    ids.removeAll(QString());
    // The first of equal ids stays, so the order is kept.
    ids.removeDuplicates();
    return ids;
}

QStringList knownPrinterProfileIds(const Template &design, const QStringList &known) {
    QStringList ids = effectivePrinterProfileIds(design);
    ids.removeIf([&](const QString &id) { return !known.contains(id); });
    return ids;
}

QString newElementId(const QString &kind) {
    static QHash<QString, int> made; // templates are made on the GUI thread only
    // The counter separates elements made within one millisecond, the time those of different
    // runs.
    return QString("%1-%2-%3").arg(kind).arg(QDateTime::currentMSecsSinceEpoch()).arg(++made[kind]);
}

QString newTemplateId() { return QString("tpl-%1").arg(QDateTime::currentMSecsSinceEpoch()); }

QString layoutLabel(TemplateLayout layout) {
    // In the order of TemplateLayout, whose value is the index; a new layout needs its label at
    // the same position.
    static const QStringList labels{"2 Strip", "4 Grid", "6 Grid", "Single", "Collage"};
    return labels[int(layout)];
}

bool hasVisibleQr(const Template &design) {
    return std::any_of(design.elements.begin(), design.elements.end(),
                       [](const TemplateElement &e) { return e.visible && e.type == ElementType::Qr; });
}
