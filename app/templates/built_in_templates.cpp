/*
 * Builds ready-made designs out of small helpers. One sets an element's box, others add what
 * photos, texts and rectangles need, preset() arranges slots with a caption, and upright4R() wraps
 * the elements in a template. All positions and sizes are fractions of the canvas, so they hold at
 * any resolution. Nothing is stored: whoever asks whether a design is a built-in one has the whole
 * set built again and compared by digest.
 */
#include "templates/built_in_templates.h"

#include "templates/template_json.h"

#include <QRectF>
#include <algorithm>

namespace {

constexpr QRgb gold = 0xFFC5A55A, bronze = 0xFF8B7332;

// The rectangle's x and y hold the centre, not the top left corner, so QRectF's own center() or
// contains() would mislead here. {0.5, 0.95, 0.9, 0.05} spans 0.05 to 0.95 across and 0.925 to
// 0.975 down.
TemplateElement placed(const QString &id, ElementType type, const QRectF &centreAndSize) {
    TemplateElement e;
    e.id = id;
    e.type = type;
    e.x = centreAndSize.x();
    e.y = centreAndSize.y();
    e.w = centreAndSize.width();
    e.h = centreAndSize.height();
    return e;
}

TemplateElement slot(const QString &id, int index, const QRectF &place, double borderWidth) {
    TemplateElement e = placed(id, ElementType::Photo, place);
    e.slotIndex = index;
    e.borderWidth = borderWidth;
    e.borderColor = gold;
    return e;
}

TemplateElement line(const QString &id, const QRectF &place, const QString &text, double fontSize, QRgb colour) {
    TemplateElement e = placed(id, ElementType::Text, place);
    e.text = text;
    e.fontSize = fontSize;
    e.fontColor = colour;
    e.textAlign = TextAlign::Center;
    return e;
}

TemplateElement box(const QString &id, const QRectF &place, QRgb colour, double radius, double opacity = 1) {
    TemplateElement e = placed(id, ElementType::Rect, place);
    e.color = colour;
    e.radius = radius;
    e.opacity = opacity;
    return e;
}

QList<TemplateElement> preset(const QList<QPointF> &centres, QSizeF size, const QRectF &caption, double fontSize) {
    QList<TemplateElement> elements;
    // The list's length before each append is the slot's index, so the order of the centres
    // decides which slot is 0, 1 and so on. The caption must come after the loop to keep that
    // count right.
    for (const QPointF &centre : centres)
        elements << slot(newElementId("photo"), int(elements.size()), {centre, size}, 1);
    elements << line(newElementId("text"), caption, "晴岚映像 Snap Kiosk", fontSize, bronze);
    elements.last().bold = true;
    return elements;
}

Template upright4R(const QString &id, const QString &name, TemplateLayout layout, QList<TemplateElement> elements) {
    Template t;
    t.id = id;
    t.name = name;
    t.layout = layout;
    // Counted before the move below takes the elements away.
    t.photoCount = photoSlotCount(elements);
    t.updatedAt = QDateTime::currentDateTime();
    t.elements = std::move(elements);
    return t;
}

} // namespace

QList<TemplateElement> stripPreset() {
    // Photos 0.4 high around 0.27 and 0.7 cover 0.07 to 0.47 and 0.5 to 0.9, which leaves the
    // caption free from 0.925 on.
    return preset({{0.5, 0.27}, {0.5, 0.7}}, {0.85, 0.4}, {0.5, 0.95, 0.9, 0.05}, 11);
}

QList<TemplateElement> gridFourPreset() {
    // Photos 0.42 wide around 0.27 and 0.73 cover 0.06 to 0.48 and 0.52 to 0.94.
    return preset({{0.27, 0.27}, {0.73, 0.27}, {0.27, 0.7}, {0.73, 0.7}}, {0.42, 0.4}, {0.5, 0.95, 0.9, 0.05}, 11);
}

QList<TemplateElement> gridSixPreset() {
    // Three columns 0.28 wide leave gaps of 0.02: 0.06 to 0.34, 0.36 to 0.64 and 0.66 to 0.94.
    return preset({{0.2, 0.27}, {0.5, 0.27}, {0.8, 0.27}, {0.2, 0.7}, {0.5, 0.7}, {0.8, 0.7}}, {0.28, 0.4},
                  {0.5, 0.95, 0.9, 0.05}, 10);
}

QList<TemplateElement> singlePreset() { return preset({{0.5, 0.45}}, {0.85, 0.78}, {0.5, 0.91, 0.9, 0.06}, 14); }

Template buildLayeredSampleTemplate() {
    QList<TemplateElement> elements{
        box("bg-rect-1", {0.5, 0.5, 0.95, 0.95}, 0xFFFFF8E7, 12),
        box("bg-rect-2", {0.5, 0.08, 0.95, 0.1}, 0xFF2C3E50, 8),
        placed("asset-1", ElementType::Image, {0.15, 0.08, 0.12, 0.07}),
        placed("asset-2", ElementType::Image, {0.85, 0.08, 0.12, 0.07}),
        placed("asset-3", ElementType::Image, {0.5, 0.96, 0.3, 0.05}),
        line("text-title", {0.5, 0.08, 0.7, 0.05}, "晴岚映像 Snap Kiosk", 14, 0xFFFFFFFF),
        line("text-subtitle", {0.5, 0.93, 0.8, 0.04}, "Layers · Size Presets · Ready to Customize", 10, bronze),
        slot("photo-1", 0, {0.25, 0.35, 0.35, 0.35}, 2),
        slot("photo-2", 1, {0.75, 0.36, 0.28, 0.42}, 2),
        slot("photo-3", 2, {0.28, 0.72, 0.42, 0.28}, 2),
        slot("photo-4", 3, {0.78, 0.73, 0.32, 0.32}, 2),
        box("deco-rect-1", {0.05, 0.5, 0.02, 0.3}, 0xFFE74C3C, 2, 0.8),
        box("deco-rect-2", {0.95, 0.5, 0.02, 0.3}, 0xFF3498DB, 2, 0.8),
    };
    // Sets what the helpers take no argument for. Elements are found by the ids written above, so
    // renaming one there silently drops its style here.
    for (TemplateElement &element : elements) {
        if (element.type == ElementType::Photo) element.radius = 6;
        if (element.id == "text-title") element.bold = true;
        if (element.id == "text-subtitle") element.italic = true;
        if (element.id == "photo-4") element.burstCount = 3;
    }
    return upright4R("tpl-test-layers", "🧪 测试 - 图层 & 尺寸预设", TemplateLayout::Grid4,
                     std::move(elements));
}

QList<Template> buildDefaultTemplates() {
    return {upright4R("tpl-001", "Classic 2 Strip", TemplateLayout::Strip2, stripPreset()),
            upright4R("tpl-002", "Luxury Gold Frame", TemplateLayout::Grid4, gridFourPreset()),
            upright4R("tpl-003", "Wedding Minimal", TemplateLayout::Grid4, gridFourPreset()),
            upright4R("tpl-004", "Birthday Fun Layout", TemplateLayout::Grid6, gridSixPreset()),
            upright4R("tpl-005", "Single Portrait", TemplateLayout::Single, singlePreset()),
            buildLayeredSampleTemplate()};
}

bool isAsBuiltIn(const Template &design) {
    const QList<Template> all = buildDefaultTemplates();
    // The capture takes the design's digest once, not again for each built-in template.
    return std::any_of(all.begin(), all.end(),
                       [mine = digestOf(design)](const Template &t) { return digestOf(t) == mine; });
}
