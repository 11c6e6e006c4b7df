#include "template_screens/editor/new_elements.h"

#include "templates/canvas_geometry.h"

#include <algorithm>

namespace {

constexpr QRgb orange = 0xFFFF6B35, ink = 0xFF333333, white = 0xFFFFFFFF;

TemplateElement placed(const char *kind, ElementType type, double x, double y, double w, double h, QRgb colour) {
    TemplateElement e;
    e.id = newElementId(kind);
    e.type = type;
    e.x = x;
    e.y = y;
    e.w = w;
    e.h = h;
    e.color = colour;
    return e;
}

int nextSlot(const Template &design) {
    int highest = -1;
    for (const TemplateElement &e : design.elements)
        if (e.type == ElementType::Photo) highest = std::max(highest, slotIndexOf(e));
    return highest + 1;
}

TemplateElement newText(double x, double y, double w, double h, QRgb colour, const QString &text) {
    TemplateElement e = placed("text", ElementType::Text, x, y, w, h, colour);
    e.text = text;
    e.fontSize = 28;
    e.fontColor = ink;
    e.textAlign = TextAlign::Center;
    return e;
}

// In the lower right corner, and on a strip as large as on 4×6 paper: phones hardly read a smaller one.
TemplateElement newCode(QSizeF paper) {
    constexpr double inches = 0.72, part = 0.18, margin = 0.09;
    const double w = std::clamp(inches / paper.width(), part, 1 - 2 * margin);
    const double h = std::clamp(inches / paper.height(), part, 1 - 2 * margin);
    TemplateElement e = placed("qr", ElementType::Qr, 1 - margin - w / 2, 1 - margin - h / 2, w, h, white);
    e.borderWidth = 2;
    e.borderColor = white;
    return e;
}

} // namespace

TemplateElement newElement(ElementType type, const Template &design) {
    TemplateElement e;
    switch (type) {
    case ElementType::Photo:
        e = placed("photo", type, 0.5, 0.4, 0.6, 0.5, white);
        e.slotIndex = nextSlot(design);
        break;
    case ElementType::Text:
        e = newText(0.5, 0.9, 0.8, 0.07, white, "双击右侧修改文字");
        e.bold = true;
        break;
    case ElementType::Rect:
        e = placed("rect", type, 0.5, 0.5, 0.4, 0.18, orange);
        break;
    case ElementType::Circle:
        e = placed("circle", type, 0.5, 0.5, 0.25, canvasAspect(design) * 0.25, orange);
        break;
    case ElementType::Line:
        e = placed("line", type, 0.5, 0.5, 0.5, 0.002, ink);
        e.borderWidth = 3;
        break;
    case ElementType::Icon:
        e = placed("icon", type, 0.5, 0.5, 0.12, 0.12, orange);
        e.text = "♥";
        break;
    case ElementType::Image:
        e = placed("img", type, 0.5, 0.5, 1, 1, white);
        break;
    case ElementType::Qr:
        e = newCode(canvasInches(design));
        break;
    }
    return e;
}

TemplateElement newPhotoNumber() {
    TemplateElement e = newText(0.88, 0.95, 0.18, 0.05, 0, "0001");
    e.isPhotoNumber = true;
    return e;
}

TemplateElement copyOf(const TemplateElement &element, const Template &design) {
    TemplateElement copy = element;
    copy.id = newElementId("copy");
    copy.x = std::clamp(copy.x + 0.05, 0.0, 1.0);
    copy.y = std::clamp(copy.y + 0.05, 0.0, 1.0);
    if (copy.type == ElementType::Photo) copy.slotIndex = nextSlot(design);
    return fitElementToCanvas(copy, canvasAspect(design));
}

QList<TemplateElement> cleaned(const Template &design) {
    QList<TemplateElement> elements;
    for (const TemplateElement &element : design.elements) {
        TemplateElement e = fitElementToCanvas(element, canvasAspect(design));
        if (e.type != ElementType::Text && e.type != ElementType::Icon) e.text.reset();
        if (e.assetPath && e.assetPath->isEmpty()) e.assetPath.reset();
        elements << e;
    }
    return elements;
}
