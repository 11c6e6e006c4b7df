#pragma once

#include "printing/print_layout.h"

#include <QQuickPaintedItem>
#include <QtQml/qqmlregistration.h>

// A sheet of paper with the place where a photo will lie on it, as a page shows it. Lengths are millimetres.
struct PaperSheet {
    Q_GADGET
    QML_VALUE_TYPE(paperSheet)
    Q_PROPERTY(bool known READ isKnown)
    Q_PROPERTY(QSizeF paper MEMBER paper)
    Q_PROPERTY(QRectF printable MEMBER printable)
    Q_PROPERTY(QRectF photo MEMBER photo)
    Q_PROPERTY(bool turned MEMBER turned)
    Q_PROPERTY(bool marginsFit MEMBER marginsFit)
    Q_PROPERTY(bool photoLeavesPaper MEMBER photoLeavesPaper)
    Q_PROPERTY(int top MEMBER top) // the margins
    Q_PROPERTY(int bottom MEMBER bottom)
    Q_PROPERTY(int left MEMBER left)
    Q_PROPERTY(int right MEMBER right)

public:
    QSizeF paper;
    QRectF printable, photo;
    bool turned = false, marginsFit = false, photoLeavesPaper = false;
    int top = 0, bottom = 0, left = 0, right = 0;

    bool isKnown() const { return !paper.isEmpty(); }
    bool operator==(const PaperSheet &) const = default;
};

// The sheet on which a profile prints a photo of this width divided by height; 0: as wide as there is room.
PaperSheet sheetOf(const PrinterProfile &profile, double aspect);

// Draws a sheet: the paper, the photo's place and what the margins leave. `overlay` draws only the lines, over a
// picture.
class PaperDrawing : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PaperSheet sheet MEMBER sheet_ NOTIFY changed)
    Q_PROPERTY(bool overlay MEMBER overlay_ NOTIFY changed)
    Q_PROPERTY(QRectF paperRect READ paperRect NOTIFY changed)
    Q_PROPERTY(QRectF photoRect READ photoRect NOTIFY changed)

public:
    PaperDrawing();

    QRectF paperRect() const;
    QRectF photoRect() const { return placed(sheet_.photo); }
    void paint(QPainter *painter) override;

signals:
    void changed();

private:
    double pixelsPerMm() const;
    QRectF placed(const QRectF &millimetres) const;

    PaperSheet sheet_;
    bool overlay_ = false;
};
