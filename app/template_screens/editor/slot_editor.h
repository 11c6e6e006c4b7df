#pragma once

#include "templates/photo_slots.h"

#include <QCoroTask>
#include <QObject>
#include <QPointer>
#include <QVariantList>
#include <QtQml/qqmlregistration.h>

struct FoundSlots {
    QImage picture; // at full size, read once
    QList<QRectF> regions;
    QByteArray file; // the same picture as the library would keep it
    QString extension;
};

// What the operator made of the openings that were found.
struct SlotChoice {
    FoundSlots found;
    QList<QRectF> regions;
    CutOut how;
    bool cutsOut = true, createsSlots = true, replacesSlots = true;
};

// The openings of a designed picture, as the operator corrects them, and how the picture looks without them. It changes
// no template.
class SlotEditor : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QVariant picture READ picture NOTIFY changed) // a QImage for the screen
    Q_PROPERTY(int width READ width CONSTANT)                // of the picture itself
    Q_PROPERTY(int height READ height CONSTANT)
    Q_PROPERTY(QList<QRectF> regions READ regions NOTIFY changed) // fractions of it
    Q_PROPERTY(int selected READ selected WRITE select NOTIFY changed)
    Q_PROPERTY(bool drawing READ isDrawing WRITE setDrawing NOTIFY changed)
    Q_PROPERTY(bool hasResult READ hasResult NOTIFY changed)
    Q_PROPERTY(bool showsResult READ showsResult WRITE showResult NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)
    Q_PROPERTY(QString problem READ problem NOTIFY changed)
    Q_PROPERTY(bool cutsOut MEMBER cutsOut_ NOTIFY changed)
    Q_PROPERTY(bool wholeBox READ isWholeBox WRITE setWholeBox NOTIFY changed)
    Q_PROPERTY(int tolerance READ tolerance WRITE setTolerance NOTIFY changed)
    Q_PROPERTY(int inset READ inset WRITE setInset NOTIFY changed)
    Q_PROPERTY(bool createsSlots MEMBER createsSlots_ NOTIFY changed)
    Q_PROPERTY(bool hasSlots MEMBER hasSlots_ CONSTANT)
    Q_PROPERTY(bool replacesSlots MEMBER replacesSlots_ NOTIFY changed)
    Q_PROPERTY(bool canApply READ canApply NOTIFY changed)

public:
    static constexpr int mostRegions = 32;

    SlotEditor(FoundSlots found, bool hasSlots);

    QVariant picture() const { return showsResult_ ? result_ : small_; }
    int width() const { return found_.picture.width(); }
    int height() const { return found_.picture.height(); }
    const QList<QRectF> &regions() const { return regions_; }
    int selected() const { return selected_; }
    void select(int region);
    bool isDrawing() const { return drawing_; }
    void setDrawing(bool drawing);
    bool hasResult() const { return !result_.isNull(); }
    bool showsResult() const { return showsResult_; }
    void showResult(bool result);
    bool isBusy() const { return busy_; }
    const QString &problem() const { return problem_; }
    bool isWholeBox() const { return how_.wholeBox; }
    void setWholeBox(bool whole) { setHow({how_.tolerance, how_.inset, whole}); }
    int tolerance() const { return how_.tolerance; }
    void setTolerance(int tolerance) { setHow({tolerance, how_.inset, how_.wholeBox}); }
    int inset() const { return how_.inset; }
    void setInset(int inset) { setHow({how_.tolerance, inset, how_.wholeBox}); }
    bool canApply() const;
    SlotChoice choice() const { return {found_, regions_, how_, cutsOut_, createsSlots_, replacesSlots_}; }

    // Two corners of a new region, as fractions of the picture.
    Q_INVOKABLE void draw(const QPointF &from, const QPointF &to);
    Q_INVOKABLE void grab(int region);                              // before it is moved or resized
    Q_INVOKABLE void drag(double dx, double dy, bool resize);       // since it was grabbed
    Q_INVOKABLE void setPixels(const QString &side, double pixels); // "x", "y", "width" or "height" of the selected one
    Q_INVOKABLE void removeSelected();
    Q_INVOKABLE void cutOut(); // makes the result

signals:
    void changed();

private:
    void setHow(const CutOut &how);
    void setRegions(const QList<QRectF> &regions);
    void forgetResult();
    static QCoro::Task<> cutOutNow(QPointer<SlotEditor> self);

    const FoundSlots found_;
    const QImage small_;
    QList<QRectF> regions_;
    int selected_ = 0;
    bool drawing_;
    QRectF grabbed_;
    CutOut how_;
    bool cutsOut_ = true, createsSlots_ = true, replacesSlots_ = true;
    const bool hasSlots_;
    QImage result_; // for the screen
    bool showsResult_ = false, busy_ = false;
    QString problem_;
};
