#pragma once

#include "templates/element_painter.h"

#include <QQuickPaintedItem>

// One element on the editor's canvas, drawn as the print will have it, with a texture of its own: a drag only moves it.
class ElementItem : public QQuickPaintedItem {
    Q_OBJECT

public:
    explicit ElementItem(QQuickItem *canvas);

    // `print` is the print's size in pixels; `scale` makes screen pixels of them.
    void show(const TemplateElement &element, const ElementContent &content, QSize print, double scale);
    // The same element somewhere else, without drawing it anew.
    void moveTo(const TemplateElement &element);

    void paint(QPainter *painter) override;

private:
    void drawAdditions(QPainter &painter) const;

    TemplateElement element_;
    ElementContent content_;
    QSize print_;
    double scale_ = 0;
    QPoint corner_; // on the canvas, of the drawing
};
