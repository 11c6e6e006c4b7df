/*
 * Turns printer profiles into JSON and back, and derives what they print with. Reading and writing
 * share the visit functions, while fields with a fallback or a form of their own are handled in
 * fromJson() and toJson() directly. The panorama functions go by the print mode: checkPanorama()
 * refuses what doesn't fit together, and panoramaProfile() overwrites the settings that could
 * alter the picture's size or place. profileDpi() takes the highest resolution found in three
 * places.
 */
#include "printing/printer_profile.h"

#include "base/json.h"
#include "base/problem.h"
#include "base/stored_record.h"

#include <QJsonArray>
#include <QRegularExpression>
#include <QtEndian>

using namespace Qt::StringLiterals;

namespace {

// Serves reading and writing alike, as `Profile` may be const. A field that is added here is both
// read and stored; renaming a key loses the values stored under the old one.
template <class Profile, class Visitor>
void visitPlainFields(Profile &profile, Visitor &&visit) {
    visit("id", profile.id);
    visit("displayName", profile.displayName);
    visit("printerId", profile.printerId);
    visit("printerName", profile.printerName);
    visit("paperSize", profile.paperSize);
    visit("followDriverPaper", profile.followDriverPaper);
    visit("copies", profile.copies);
    visit("colorPrint", profile.colorPrint);
    visit("quality", profile.quality);
    visit("duplex", profile.duplex);
    visit("marginTop", profile.marginTop);
    visit("marginBottom", profile.marginBottom);
    visit("marginLeft", profile.marginLeft);
    visit("marginRight", profile.marginRight);
    visit("outputDpi", profile.outputDpi);
    visit("scalePercent", profile.scalePercent);
    visit("offsetX", profile.offsetX);
    visit("offsetY", profile.offsetY);
    visit("printMode", profile.printMode);
    visit("autoRotate", profile.autoRotate);
    visit("iccFile", profile.iccFile);
    visit("iccName", profile.iccName);
    visit("isDefault", profile.isDefault);
    visit("createdAt", profile.createdAt);
    visit("updatedAt", profile.updatedAt);
}

// Texts that are null in the file while they are empty.
template <class Profile, class Visitor>
void visitOptionalTexts(Profile &profile, Visitor &&visit) {
    visit("customMedia", profile.customMedia);
    visit("templateId", profile.templateId);
    visit("windowsDevmodeB64", profile.windowsDevmodeB64);
}

// Takes two forms: an object of names and values, or an array of entries with "key" and "value". A
// value of the other form converts to an empty container, so only one loop finds anything. Entries
// that aren't text are skipped, and of two array entries with the same key the later one wins.
QMap<QString, QString> readOverrides(const QJsonValue &stored) {
    QMap<QString, QString> overrides;
    const QJsonObject object = stored.toObject();
    for (auto entry = object.begin(); entry != object.end(); ++entry)
        if (entry.value().isString()) overrides[entry.key()] = entry.value().toString();
    for (const QJsonValue &entry : stored.toArray())
        if (entry["key"].isString() && entry["value"].isString())
            overrides[entry["key"].toString()] = entry["value"].toString();
    return overrides;
}

// Anything outside 1 to 9600 counts as unknown: 600 stays 600, while -4 and 20000 become 0.
int sane(int dpi) { return dpi >= 1 && dpi <= 9600 ? dpi : 0; }

// The resolution in the settings record that Windows drivers save.
int devmodeDpi(const QByteArray &record) {
    constexpr int sizeAt = 68, extraAt = 70, fieldsAt = 72, qualityAt = 90, yResolutionAt = 96, smallest = 220;
    if (record.size() < smallest) return 0;
    const auto at = [&]<class Number>(int offset, Number) { return qFromLittleEndian<Number>(record.data() + offset); };
    const int size = at(sizeAt, quint16()), extra = at(extraAt, quint16());
    // The record states its own length and that of the driver's data behind it. If fewer bytes are
    // there than both together, it was cut off and nothing in it is used.
    if (size < smallest || record.size() < size + extra) return 0;
    const quint32 fields = at(fieldsAt, quint32());
    // A number counts only if its bit in `fields` says that it is set. Windows also stores
    // negative quality levels here, which sane() turns into 0. With 300 here and 600 as the
    // vertical resolution, the result is 600.
    const int quality = fields & 0x400 ? sane(at(qualityAt, qint16())) : 0;
    return std::max(quality, fields & 0x2000 ? sane(at(yResolutionAt, qint16())) : 0);
}

} // namespace

bool isVirtualPrinter(const QString &printerId) { return printerId.startsWith("virtual"); }

PrinterProfile PrinterProfile::fromJson(const QJsonObject &object) {
    PrinterProfile profile;
    // Has to come before the visitors, or it would overwrite the stored value. Profiles made in
    // code start with the struct's 95 instead.
    profile.scalePercent = 100; // records from before this field printed at full size
    const RecordReader read(object);
    visitPlainFields(profile, read);
    visitOptionalTexts(profile, read);
    for (QDateTime *time : {&profile.createdAt, &profile.updatedAt})
        if (!time->isValid()) *time = QDateTime::currentDateTime();

    const QJsonValue follows = object["followDriverPaper"];
    // Without a stored choice, only standard prints through the Windows or macOS system drivers
    // follow the driver's paper. A profile for "mac_cups:DS620" in mode "standard" does, and one
    // for "virtual" doesn't.
    if (follows.isUndefined() || follows.isNull())
        profile.followDriverPaper = profile.printMode == "standard" && (profile.printerId.startsWith("win_spooler:") ||
                                                                        profile.printerId.startsWith("mac_cups:"));
    if (object["driverPaper"].isObject()) try {
            profile.driverPaper = DriverPaper::fromJson(json::object(object, u"driverPaper"));
        } catch (const std::exception &) {
            // The driver will be asked again.
        }
    profile.iccEnabled = object["iccEnabled"] == true;
    const double intent = object["iccIntent"].toDouble(1);
    // Only whole values from 0 to 3 pass. A missing one, text, 7 or 2.5 all become 1.
    profile.iccIntent = intent == 0 || intent == 2 || intent == 3 ? int(intent) : 1;
    profile.ppdOverrides = readOverrides(object["ppdOverrides"]);
    if (isPanoramaMode(profile.printMode)) profile.customMedia.clear();
    return profile;
}

QJsonObject PrinterProfile::toJson() const {
    QJsonObject object;
    visitPlainFields(*this, RecordWriter(object));
    visitOptionalTexts(*this, NullTextWriter(object));
    QJsonObject overrides;
    for (auto entry = ppdOverrides.begin(); entry != ppdOverrides.end(); ++entry)
        overrides[entry.key()] = entry.value();
    // No overrides are written as null, which readOverrides() reads back as an empty map.
    object["ppdOverrides"] = overrides.isEmpty() ? QJsonValue() : overrides;
    object["driverPaper"] = driverPaper ? driverPaper->toJson() : QJsonValue();
    object["iccEnabled"] = iccEnabled;
    object["iccIntent"] = iccIntent;
    return object;
}

void checkPanorama(const PrinterProfile &profile) {
    const PanoramaMode *mode = panoramaMode(profile.printMode);
    // Catches a panorama mode that panoramaMode() doesn't know, and panorama paper with an
    // ordinary mode. After this, a null `mode` means an ordinary print, which needs no further
    // check.
    if (!mode && (isPanoramaMode(profile.printMode) || isPanoramaPaper(profile.paperSize)))
        throw Problem("全景尺寸必须绑定 DS620 专用全景打印模式");
    if (!mode) return;
    if (!profile.hasRealPrinter() || !isDs620Printer(profile.printerId, profile.printerName))
        throw Problem("连续全景打印仅支持 DNP DS620 USB 打印机");
    if (profile.paperSize != mode->paperSize) throw Problem("全景模式与成品尺寸不一致");
}

// Call it only with a mode that panoramaMode() knows, since the result is used without a check;
// checkPanorama() throws for unknown panorama modes.
PrinterProfile panoramaProfile(PrinterProfile profile) {
    profile.paperSize = panoramaMode(profile.printMode)->paperSize;
    profile.colorPrint = true;
    profile.quality = "Normal";
    profile.outputDpi = 300;
    profile.scalePercent = 100;
    profile.marginTop = profile.marginBottom = profile.marginLeft = profile.marginRight = 0;
    profile.offsetX = profile.offsetY = 0;
    profile.duplex = profile.autoRotate = profile.followDriverPaper = false;
    // What was saved from the driver would compete with the values above. With overrides and
    // Windows settings cleared, profileDpi() finds nothing but the 300.
    profile.driverPaper.reset();
    profile.ppdOverrides.clear();
    profile.windowsDevmodeB64.clear();
    return profile;
}

QList<PrinterProfile> builtInProfiles(const QDateTime &now) {
    const auto make = [&](const char *id, const char *name, const char *paper, bool colour, const char *quality) {
        PrinterProfile profile;
        profile.id = id;
        profile.displayName = name;
        profile.printerId = "virtual";
        profile.printerName = "虚拟打印机";
        profile.paperSize = paper;
        profile.colorPrint = colour;
        profile.quality = quality;
        profile.createdAt = profile.updatedAt = now;
        return profile;
    };
    QList<PrinterProfile> profiles{make("pp-default-4r", "4R 光面默认", "4x6", true, "Photo"),
                                   make("pp-default-5r", "5R 光面", "5x7", true, "Photo"),
                                   make("pp-default-6r", "6R 哑光", "6x8", true, "High"),
                                   make("pp-default-a4", "A4 标准", "A4", false, "Normal")};
    // Exactly one is marked, so defaultProfile() finds the 4x6 one, not the last of the list.
    profiles.first().isDefault = true;
    return profiles;
}

int profileDpi(const QMap<QString, QString> &ppdOverrides, const QString &windowsDevmodeB64, int outputDpi) {
    static const QRegularExpression form(R"(^(\d+)(?:x(\d+))?(?:dpi)?$)", QRegularExpression::CaseInsensitiveOption);
    int dpi = sane(outputDpi);
    // Accepts "600", "600dpi" and "600x1200dpi". With an output of 300, the last gives 1200. A
    // missing second number reads as 0 and so never wins, and text of another form leaves `dpi` as
    // it was.
    if (const auto match = form.match(ppdOverrides.value("Resolution").trimmed()); match.hasMatch())
        dpi = std::max({dpi, sane(match.captured(1).toInt()), sane(match.captured(2).toInt())});
    return std::max(dpi, devmodeDpi(QByteArray::fromBase64(windowsDevmodeB64.toUtf8())));
}
