#pragma once

#include "templates/paper_size.h"

#include <QDateTime>
#include <QRgb>
#include <QStringList>
#include <optional>

enum class ElementType { Photo, Text, Rect, Circle, Line, Icon, Image, Qr };
enum class TextAlign { Left, Right, Center, Justify };
enum class QrContent { Event, Photo }; // the event's album, or the page of this one photo
enum class TemplateLayout { Strip2, Grid4, Grid6, Single, Collage };

// One thing on the canvas. Its centre and size are fractions of the canvas; radius and border are pixels of the
// surface it is drawn on; the angle is in degrees, clockwise.
struct TemplateElement {
    QString id;
    ElementType type = ElementType::Photo;
    double x = 0.5, y = 0.5, w = 0.3, h = 0.3;
    double rotation = 0;
    QRgb color = 0xFFFFFFFF;
    double opacity = 1;
    double radius = 0;
    double borderWidth = 0;
    std::optional<QRgb> borderColor;
    bool visible = true;
    bool locked = false;

    std::optional<QString> text;
    bool isPhotoNumber = false;
    std::optional<QString> fontFamily;
    std::optional<double> fontSize;
    std::optional<QRgb> fontColor;
    bool bold = false, italic = false;
    std::optional<TextAlign> textAlign;

    std::optional<int> slotIndex; // which photo of the session; several elements may show the same one
    int burstCount = 1;
    std::optional<QString> aiStyle;

    std::optional<QString> assetPath;
    QrContent qrContent = QrContent::Photo;
    bool imageStretch = false;
    bool lockAspectRatio = false;
    double imageScale = 1;

    bool operator==(const TemplateElement &) const = default;
};

// The layout of one print. The first element lies at the bottom.
struct Template {
    QString id;
    QString name = "Untitled";
    TemplateLayout layout = TemplateLayout::Grid4;
    QString paperSize = "4R"; // the label of old versions, kept for them
    PaperSize paperSizeEnum = PaperSize::Size4R;
    CanvasOrientation orientation = CanvasOrientation::Portrait;
    std::optional<double> customWidthInches, customHeightInches;
    bool hasLogo = false, hasDate = false, hasEventName = false;
    bool published = true;
    bool isFavorited = false;
    std::optional<QString> primaryColor; // #RRGGBB
    int photoCount = 4;
    QDateTime updatedAt;
    QStringList printerProfileIds;
    std::optional<QString> series, group;
    QList<TemplateElement> elements;
    int dpi = 300;
    bool duplexStrip = false;

    bool operator==(const Template &) const = default;
};

// In the template's orientation; a custom paper is never turned. Sizes that make no canvas count as 4 × 6.
QSizeF canvasInches(const Template &design);
double canvasAspect(const Template &design); // width / height

int slotIndexOf(const TemplateElement &element);

// How many photos the slots ask for, hidden ones included; 0 without slots.
int photoSlotCount(const QList<TemplateElement> &elements);

QStringList effectivePrinterProfileIds(const Template &design);
// Those that this booth knows. A template from elsewhere may name others, on which nobody could print it here.
QStringList knownPrinterProfileIds(const Template &design, const QStringList &known);

// "photo-1735657000000-1", unique on this machine.
QString newElementId(const QString &kind);
QString newTemplateId();

bool hasVisibleQr(const Template &design);

QString layoutLabel(TemplateLayout layout);
