/*
 * Translates templates and their elements between structs and JSON. Reading starts from a struct
 * with its defaults and replaces what the JSON holds, mostly through StrictJson; then
 * templateFromJson() clears up the element ids and counts the photo slots.
 * foreignTemplateFromJson() puts limits around it for templates from elsewhere. digestOf() hashes
 * what templateToJson() writes, so a change of the written form changes the digests too.
 */
#include "templates/template_json.h"

#include "base/json.h"
#include "base/problem.h"
#include "templates/inside/asset_path.h"
#include "templates/inside/strict_json.h"

#include <QCryptographicHash>
#include <QSet>
#include <algorithm>
#include <array>
#include <stdexcept>

namespace {

// Written names, in the order of the enumerations.
constexpr std::array elementTypes{"photo", "text", "rect", "circle", "line", "icon", "image", "qr"};
constexpr std::array alignments{"left", "right", "center", "justify"};
constexpr std::array qrContents{"event", "photo"};
constexpr std::array layouts{"strip2", "grid4", "grid6", "single", "collage"};
constexpr std::array orientations{"portrait", "landscape"};
constexpr std::array paperSizes{"size2x6",  "size4R",       "size5R",     "size6R",   "sizeA4",  "size5x5",
                                "size8x10", "sizePostcard", "sizeCustom", "size6x14", "size6x20"};

// The position of the name is the value of the enumeration: "grid6" stands at 2 and becomes
// TemplateLayout(2). A missing name and an unknown one both give nothing, and the caller picks the
// default.
template <class Enum, size_t count>
std::optional<Enum> named(const std::array<const char *, count> &names, const std::optional<QString> &name) {
    if (!name) return {};
    const auto found = std::find(names.begin(), names.end(), *name);
    return found == names.end() ? std::nullopt : std::optional(Enum(found - names.begin()));
}

// There is no check of the index, so each value of the enumeration needs its name at the same
// position. A name put in the middle of a list would shift the meaning of those after it.
template <size_t count, class Enum>
QString nameOf(const std::array<const char *, count> &names, Enum value) {
    return names[size_t(value)];
}

// Colours with full opacity are beyond a 32-bit int, 0xFF2C3E50 being 4281089616, so they are read
// as qint64 and then narrowed.
std::optional<QRgb> toColour(std::optional<qint64> value) { return value ? std::optional(QRgb(*value)) : std::nullopt; }

template <class T>
QJsonValue orNull(const std::optional<T> &value) {
    if (!value) return QJsonValue::Null;
    // A colour is widened again, so that it is written as the same positive number that toColour()
    // takes.
    if constexpr (std::is_same_v<T, QRgb>)
        return qint64(*value);
    else
        return *value;
}

// A missing value, one of another type, zero and a negative number all give 1, so no image gets
// scaled to nothing or turned over.
double imageScaleOf(const QJsonValue &value) {
    const double scale = value.toDouble(1);
    return std::isfinite(scale) && scale > 0 ? scale : 1;
}

// Old templates hold the colour as a number: 0xFF2C3E50.
std::optional<QString> primaryColourOf(const QJsonValue &value) {
    if (value.isString() && !value.toString().isEmpty()) return value.toString();
    if (!value.isDouble()) return {};
    // The mask drops the opacity, so 0xFF2C3E50 gives "#2C3E50". Padding to six digits keeps the
    // zeros in front: 0xFF0000FF gives "#0000FF".
    return QString("#%1").arg(QRgb(value.toInteger()) & 0xFFFFFF, 6, 16, QChar('0')).toUpper();
}

QStringList profilesOf(const QJsonObject &json, const StrictJson &strict) {
    strict.array("printerProfileIds"); // must be a list; entries of another type are left out
    const std::optional<QString> single = strict.text("printerProfileId");
    const QStringList several = json::texts(json, u"printerProfileIds");
    // The list wins. The single id counts only if the list is missing or yields no text.
    return several.isEmpty() && single ? QStringList{*single} : several;
}

// Far beyond any design, and still numbers that a canvas can be measured with.
bool isWithinReason(const TemplateElement &e) {
    const auto within = [](std::initializer_list<double> values, double most) {
        // Both signs are covered by the absolute value. NaN is refused as well, since its
        // comparison is false.
        return std::all_of(values.begin(), values.end(), [most](double value) { return std::abs(value) <= most; });
    };
    return within({e.x, e.y, e.w, e.h}, 100) &&
           within({e.rotation, e.opacity, e.radius, e.borderWidth, e.fontSize.value_or(0), e.imageScale}, 1e6);
}

} // namespace

QString paperName(PaperSize paper) { return nameOf(paperSizes, paper); }
std::optional<TemplateLayout> layoutNamed(const QString &name) { return named<TemplateLayout>(layouts, name); }

// Where value_or() names a field of `e`, a missing entry keeps the default of the struct. Optional
// fields without value_or() stay empty, so that "not set" survives reading and writing.
TemplateElement elementFromJson(const QJsonObject &json) {
    const StrictJson strict(json);
    TemplateElement e;
    e.id = strict.text("id").value_or(e.id);
    e.type = named<ElementType>(elementTypes, strict.text("type")).value_or(e.type);
    e.x = strict.number("x").value_or(e.x);
    e.y = strict.number("y").value_or(e.y);
    e.w = strict.number("w").value_or(e.w);
    e.h = strict.number("h").value_or(e.h);
    e.rotation = strict.number("rotation").value_or(e.rotation);
    e.color = toColour(strict.integer("color")).value_or(e.color);
    e.opacity = strict.number("opacity").value_or(e.opacity);
    e.radius = strict.number("radius").value_or(e.radius);
    e.borderWidth = strict.number("borderWidth").value_or(e.borderWidth);
    e.borderColor = toColour(strict.integer("borderColor"));
    e.visible = strict.flag("visible").value_or(e.visible);
    e.locked = strict.flag("locked").value_or(e.locked);
    e.text = strict.text("text");
    e.isPhotoNumber = json::flag(json, u"isPhotoNumber");
    e.fontFamily = strict.text("fontFamily");
    e.fontSize = strict.number("fontSize");
    e.fontColor = toColour(strict.integer("fontColor"));
    e.bold = strict.flag("bold").value_or(false);
    e.italic = strict.flag("italic").value_or(false);
    e.textAlign = named<TextAlign>(alignments, strict.text("textAlign"));
    e.slotIndex = strict.smallInteger("slotIndex");
    e.burstCount = strict.smallInteger("burstCount").value_or(e.burstCount);
    // An empty style counts as none.
    if (const QString style = json::text(json, u"aiStyle"); !style.isEmpty()) e.aiStyle = style;
    e.assetPath = strict.text("assetPath");
    e.qrContent = named<QrContent>(qrContents, strict.text("qrContent")).value_or(e.qrContent);
    e.imageStretch = json::flag(json, u"imageStretch");
    e.lockAspectRatio = json::flag(json, u"lockAspectRatio");
    e.imageScale = imageScaleOf(json["imageScale"]);
    return e;
}

// Optional fields that aren't set are written as null and not left out, so an element has the same
// keys whatever it is. A new field needs a line here and one in elementFromJson(), or it is lost
// on the way.
QJsonObject elementToJson(const TemplateElement &e) {
    return {{"id", e.id},
            {"type", nameOf(elementTypes, e.type)},
            {"x", e.x},
            {"y", e.y},
            {"w", e.w},
            {"h", e.h},
            {"rotation", e.rotation},
            {"color", qint64(e.color)},
            {"opacity", e.opacity},
            {"radius", e.radius},
            {"borderWidth", e.borderWidth},
            {"borderColor", orNull(e.borderColor)},
            {"visible", e.visible},
            {"locked", e.locked},
            {"text", orNull(e.text)},
            {"isPhotoNumber", e.isPhotoNumber},
            {"fontFamily", orNull(e.fontFamily)},
            {"fontSize", orNull(e.fontSize)},
            {"fontColor", orNull(e.fontColor)},
            {"bold", e.bold},
            {"italic", e.italic},
            {"textAlign", e.textAlign ? QJsonValue(nameOf(alignments, *e.textAlign)) : QJsonValue::Null},
            {"slotIndex", orNull(e.slotIndex)},
            {"burstCount", e.burstCount},
            {"aiStyle", orNull(e.aiStyle)},
            {"assetPath", orNull(e.assetPath)},
            {"qrContent", nameOf(qrContents, e.qrContent)},
            {"imageStretch", e.imageStretch},
            {"lockAspectRatio", e.lockAspectRatio},
            {"imageScale", e.imageScale}};
}

Template templateFromJson(const QJsonObject &json) {
    const StrictJson strict(json);
    Template t;
    t.id = strict.text("id").value_or(t.id);
    t.name = strict.text("name").value_or(t.name);
    t.layout = named<TemplateLayout>(layouts, strict.text("layout")).value_or(t.layout);
    t.paperSize = strict.text("paperSize").value_or(t.paperSize);
    const std::optional<QString> preset = strict.text("paperSizeEnum");
    // An unknown paper name becomes Size4R, and the label isn't asked. The label in paperSize
    // decides only if paperSizeEnum is missing.
    t.paperSizeEnum =
        preset ? named<PaperSize>(paperSizes, preset).value_or(PaperSize::Size4R) : paperFromLegacyLabel(t.paperSize);
    t.orientation = named<CanvasOrientation>(orientations, strict.text("orientation")).value_or(t.orientation);
    t.customWidthInches = strict.number("customWidthInches");
    t.customHeightInches = strict.number("customHeightInches");
    t.hasLogo = strict.flag("hasLogo").value_or(false);
    t.hasDate = strict.flag("hasDate").value_or(false);
    t.hasEventName = strict.flag("hasEventName").value_or(false);
    // Unlike the other flags this one defaults to true: a template that says nothing about it is
    // published.
    t.published = strict.flag("published").value_or(true);
    t.isFavorited = strict.flag("isFavorited").value_or(false);
    t.primaryColor = primaryColourOf(json["primaryColor"]);
    t.updatedAt = strict.timeOrNow("updatedAt");
    t.printerProfileIds = profilesOf(json, strict);
    t.series = strict.text("series");
    t.group = strict.text("group");
    t.dpi = strict.smallInteger("dpi").value_or(t.dpi);
    t.duplexStrip = strict.flag("duplexStrip").value_or(false);
    for (const QJsonValue &element : strict.array("elements").value_or(QJsonArray())) {
        if (!element.isObject()) throw std::runtime_error("an element is no object");
        t.elements << elementFromJson(element.toObject());
    }
    // Has to wait for the whole list, because a new id must also avoid those of elements further
    // down.
    renewUnclearElementIds(t.elements);
    const std::optional<int> written = strict.smallInteger("photoCount");
    const int slotCount = photoSlotCount(t.elements);
    // The slots that exist outweigh the written number: with three slots and a photoCount of 4 the
    // result is 3. Without a slot the written number holds, and without that 4.
    t.photoCount = slotCount >= 1 ? slotCount : written.value_or(4);
    return t;
}

QJsonObject templateToJson(const Template &t) {
    QJsonArray elements;
    for (const TemplateElement &element : t.elements)
        elements << elementToJson(element);
    // Written twice below, as a list and as its first entry alone. profilesOf() reads both forms
    // and prefers the list.
    const QStringList profiles = effectivePrinterProfileIds(t);
    // canvasAspect is worked out from the template at this moment. templateFromJson() doesn't read
    // it, so changing it in a file has no effect here.
    return {{"id", t.id},
            {"name", t.name},
            {"layout", nameOf(layouts, t.layout)},
            {"paperSize", t.paperSize},
            {"paperSizeEnum", nameOf(paperSizes, t.paperSizeEnum)},
            {"orientation", nameOf(orientations, t.orientation)},
            {"customWidthInches", orNull(t.customWidthInches)},
            {"customHeightInches", orNull(t.customHeightInches)},
            {"hasLogo", t.hasLogo},
            {"hasDate", t.hasDate},
            {"hasEventName", t.hasEventName},
            {"published", t.published},
            {"isFavorited", t.isFavorited},
            {"primaryColor", orNull(t.primaryColor)},
            {"photoCount", t.photoCount},
            {"updatedAt", t.updatedAt.toString(Qt::ISODateWithMs)},
            {"elements", elements},
            {"canvasAspect", canvasAspect(t)},
            {"printerProfileId", profiles.isEmpty() ? QJsonValue::Null : QJsonValue(profiles.first())},
            {"printerProfileIds", QJsonArray::fromStringList(profiles)},
            {"dpi", t.dpi},
            {"duplexStrip", t.duplexStrip},
            {"series", orNull(t.series)},
            {"group", orNull(t.group)}};
}

// Two templates get the same digest if they differ only in what is cleared here: date, publishing,
// favourite, printers, series, group and the ids of elements. The template's own id and its name
// still count. Clearing happens on a copy, and the result has 64 hexadecimal digits.
QString digestOf(Template design) {
    design.updatedAt = {};
    design.published = design.isFavorited = false;
    design.printerProfileIds.clear();
    design.series = design.group = std::nullopt;
    for (TemplateElement &element : design.elements)
        element.id.clear();
    return QCryptographicHash::hash(json::compact(templateToJson(design)), QCryptographicHash::Sha256).toHex();
}

Template foreignTemplateFromJson(const QJsonObject &json) {
    constexpr int mostElements = 1000; // far more than any design has, and still quick to draw
    // Comes before templateFromJson(), so an overlong list is refused before its elements are
    // read. 1000 elements pass, 1001 don't.
    if (json::array(json, u"elements").size() > mostElements) throw Problem("模板的元素过多，无法导入");
    Template t = templateFromJson(json);
    for (TemplateElement &element : t.elements) {
        if (!isWithinReason(element)) throw Problem("模板元素的位置或大小超出范围，无法导入");
        // A path that isLibraryOrOwnAsset() refuses is taken away, but the element stays and the
        // import goes on.
        if (element.assetPath && !isLibraryOrOwnAsset(*element.assetPath)) element.assetPath.reset();
    }
    return t;
}

// The first element with an id keeps it; later ones with the same id, and those without any, get a
// new one. The ids "a", "a", "a-2" and "" become "a", "a-3", "a-2" and "element-2": "a-2" is
// skipped because an element further down already has it.
void renewUnclearElementIds(QList<TemplateElement> &elements) {
    QSet<QString> all, seen;
    QHash<QString, int> lastNumbers; // of new ids by what they begin with: thousands may lack one
    // All ids are gathered before the first is replaced, so a new one can't take the id of an
    // element that comes later.
    for (const TemplateElement &element : elements)
        all << element.id;
    for (TemplateElement &element : elements) {
        if (!element.id.isEmpty() && !seen.contains(element.id)) {
            seen << element.id;
            continue;
        }
        const QString base = element.id.isEmpty() ? "element" : element.id;
        // A reference into the hash, so the next element with the same base goes on from the last
        // number and doesn't try them all again.
        int &number = lastNumbers[base];
        // A new entry starts at 0. Raised to 1, it makes the first number tried 2, since the loop
        // counts up before use.
        number = std::max(number, 1);
        QString fresh;
        do
            fresh = QString("%1-%2").arg(base).arg(++number);
        while (all.contains(fresh));
        element.id = fresh;
        all << fresh;
    }
}
