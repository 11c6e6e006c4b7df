#pragma once

#include "printing/paper_sizes.h"

#include <QDateTime>
#include <QList>
#include <QMap>

// The printer that writes files instead of printing.
bool isVirtualPrinter(const QString &printerId);

// A named set of print settings for one printer. Every print is made with one.
struct PrinterProfile {
    QString id, displayName = "默认配置";
    QString printerId, printerName; // the id begins with the driver's name, such as "mac_cups:DS620"
    QString paperSize = "4x6";
    bool followDriverPaper = false;
    std::optional<DriverPaper> driverPaper;
    int copies = 1;
    bool colorPrint = true;
    QString quality = "Normal";
    bool duplex = false;
    QString customMedia;
    int marginTop = 0, marginBottom = 0, marginLeft = 0, marginRight = 0; // millimetres
    int outputDpi = 0;                                                    // 0: the driver's
    int scalePercent = 95;
    int offsetX = 0, offsetY = 0; // millimetres to the right, and down
    QString printMode = "standard";
    bool autoRotate = true;
    bool iccEnabled = false;
    QString iccFile, iccName;
    int iccIntent = 1;
    QString templateId; // old profiles name their template, newer templates their profiles
    bool isDefault = false;
    QMap<QString, QString> ppdOverrides;
    QString windowsDevmodeB64;
    QDateTime createdAt, updatedAt;

    bool operator==(const PrinterProfile &) const = default;

    // Throws if a value has a type that it can't have.
    static PrinterProfile fromJson(const QJsonObject &object);
    QJsonObject toJson() const;

    bool hasRealPrinter() const { return !printerId.isEmpty() && !isVirtualPrinter(printerId); }
    std::optional<DriverPaper> paperOfDriver() const { return followDriverPaper ? driverPaper : std::nullopt; }
};

// Whether a profile can print what it says: panoramas only on a DS620 and on their own paper. Throws if not.
void checkPanorama(const PrinterProfile &profile);

// A panorama's profile as it prints: the picture fills its paper, whatever else was set.
PrinterProfile panoramaProfile(PrinterProfile profile);

// What the booth starts with.
QList<PrinterProfile> builtInProfiles(const QDateTime &now);

// The resolution that a printer's settings ask for; 0 if none is known.
int profileDpi(const QMap<QString, QString> &ppdOverrides, const QString &windowsDevmodeB64, int outputDpi);

// The entries of `ppdOverrides` that are not driver options.
namespace reserved_option {
inline const QString ticket = "__qinglanMacPrintTicket";
inline const QString nativeSettings = "__qinglanMacNativeSettings";
inline const QString documentOptions = "__qinglanMacDocumentOptions";
inline const QString iccManaged = "__qinglanIccManaged";
} // namespace reserved_option
