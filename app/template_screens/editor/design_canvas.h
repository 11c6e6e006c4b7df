#pragma once

#include "template_screens/editor/editor_state.h"
#include "template_screens/editor/element_gestures.h"
#include "templates/element_painter.h"
#include "templates/preview_pictures.h"

#include <QQuickItem>

class ElementItem;

// The template under edit as it will print, in the hands of its operator: taps select, drags move and resize. A drag
// is shown here and reaches the document once, at its end.
class DesignCanvas : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(EditorState *document READ document WRITE setDocument NOTIFY changed)
    Q_PROPERTY(QVariant preview READ preview WRITE setPreview NOTIFY changed) // a TemplatePreview of what is open
    Q_PROPERTY(bool snaps MEMBER snaps_ NOTIFY changed)
    Q_PROPERTY(QRectF frame READ frame NOTIFY frameChanged) // around the selected element; empty: none
    Q_PROPERTY(qreal frameRadius READ frameRadius NOTIFY frameChanged)

public:
    DesignCanvas();

    EditorState *document() const { return document_; }
    void setDocument(EditorState *document);
    QVariant preview() const { return QVariant::fromValue(preview_); }
    void setPreview(const QVariant &preview);
    QRectF frame() const;
    qreal frameRadius() const;

    bool contains(const QPointF &point) const override;

signals:
    void changed();
    void frameChanged();
    void lockedTapped(); // somebody wants to move an element that is locked

protected:
    void geometryChange(const QRectF &now, const QRectF &before) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseUngrabEvent() override;

private:
    struct Drag {
        TemplateElement start, now;
        Grip grip;
        Guides guides;
        bool hasMoved = false;
    };

    void showElements();
    ElementContent contentOf(int index) const;
    bool isInFrame(const QPointF &point) const;
    void tap(const QMouseEvent &event);
    void endDrag();

    EditorState *document_ = nullptr;
    TemplatePreview preview_;
    bool snaps_ = true;
    PreviewPictures pictures_;
    QQuickItem *const sheet_;
    QHash<QString, ElementItem *> items_; // by the element's id
    std::optional<Drag> drag_;
    QPointF pressed_;
    TapCycle taps_;
};
