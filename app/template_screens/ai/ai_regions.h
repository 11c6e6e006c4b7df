/*
 * Declares the list of boxes that the canvas shows and edits. Indices from QML count as in all(),
 * and one signal serves all the properties, since a change to the photos or texts can shift the
 * indices of what follows.
 */
#pragma once

#include "templates/ai_template_request.h"

#include <QObject>
#include <QtQml/qqmlregistration.h>

// The boxes on the AI page's canvas: where photos go, and behind them those of the texts that there are.
class AiRegions : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<QRectF> all READ all NOTIFY changed)
    Q_PROPERTY(QStringList texts READ texts NOTIFY changed)
    Q_PROPERTY(int photoCount READ photoCount NOTIFY changed)
    Q_PROPERTY(bool full READ isFull NOTIFY changed)
    Q_PROPERTY(int selected READ selected NOTIFY changed)
    Q_PROPERTY(bool photoSelected READ isPhotoSelected NOTIFY changed)
    Q_PROPERTY(bool drawing READ isDrawing WRITE setDrawing NOTIFY changed) // a new photo's

public:
    QList<QRectF> all() const;
    QStringList texts() const;
    int photoCount() const { return int(photos_.size()); }
    bool isFull() const { return photos_.size() >= mostAiPhotos; }
    int selected() const { return selected_; }
    bool isPhotoSelected() const { return selected_ >= 0 && selected_ < photos_.size(); }
    bool isDrawing() const { return drawing_; }
    // Stays off while the list is full.
    void setDrawing(bool drawing);

    void setTexts(const QString &names, const QString &date);
    void setPhotos(const QList<QRectF> &photos); // the first ones of them
    // Copies both text boxes, even when their texts are empty.
    void fill(AiTemplateRequest &request) const;

    Q_INVOKABLE void draw(const QPointF &from, const QPointF &to);
    Q_INVOKABLE void grab(int region);
    Q_INVOKABLE void drag(double dx, double dy, bool resizes); // since it was grabbed
    Q_INVOKABLE void removeSelected();

signals:
    void changed();

private:
    // The pointer goes into photos_ or a member, so it holds only until the list changes; null for
    // an index without a box.
    QRectF *regionAt(int index);

    // Fractions of the canvas: the photo ends at 0.76, above the names at 0.83 to 0.9 and the date
    // from 0.92.
    QList<QRectF> photos_{{0.1, 0.13, 0.8, 0.63}};
    QRectF namesRegion_{0.1, 0.83, 0.8, 0.07}, dateRegion_{0.1, 0.92, 0.8, 0.04};
    QString names_, date_;
    // Index in all(), or -1 for none.
    int selected_ = 0;
    bool drawing_ = false;
    QRectF grabbed_;
};
