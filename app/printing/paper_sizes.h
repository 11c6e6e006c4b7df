#pragma once

#include <QJsonObject>
#include <QList>
#include <QSize>
#include <QSizeF>
#include <QString>
#include <optional>

// The paper that a printer's driver reports. Throws a message for the operator when read from damaged data.
struct DriverPaper {
    QString name;
    double widthMm = 0, heightMm = 0;
    int orientation = 3; // as in IPP: 3 portrait, 4 landscape, 5 and 6 the same upside down
    bool operator==(const DriverPaper &) const = default;

    static DriverPaper fromJson(const QJsonObject &object);
    QJsonObject toJson() const;
};

// The sides of a paper, in inches. A profile's nominal papers lie, with the long side first.
QSizeF nominalPaperInches(const QString &paperSize); // 4×6 for a name that isn't one of theirs
bool isNominalPaper(const QString &paperSize);
QSizeF printedPaperInches(const QString &paperSize, const std::optional<DriverPaper> &driverPaper);

// The nominal paper within 5 mm of a driver's one, else the driver's own name for it.
QString nearestPaperName(const DriverPaper &paper);

// The rolls that a printer takes, by its id and name together, and the one that a driver's paper comes from; empty if
// none fits.
QStringList rollsOf(const QString &printer);
QString rollFor(const DriverPaper &paper, const QString &printer);

// Whether a picture lies across its paper. Square papers never need a turn; a picture of unknown size might.
bool needsRotation(const QSize &picture, const QSizeF &paper);

// Names that drivers give to papers and resolutions, such as "dnp6x4" and "300x600dpi". Throws if they make no sense.
QSizeF parseDriverPaperName(const QString &name);
QSize parseResolution(const QString &text);
bool matchesPaper(const QString &choice, const QString &wanted); // the same lengths in any order

// A long print that a DS620 makes of several panels and cuts once.
struct PanoramaMode {
    QString printMode;
    int panels; // each takes a sheet of 6×8
    QString paperSize;
    QSizeF mm;
};
const QList<PanoramaMode> &panoramaModes();
const PanoramaMode *panoramaMode(const QString &printMode); // null for ordinary prints
int panelsPerPrint(const QString &printMode);               // 1 for these
bool isPanoramaMode(const QString &printMode);              // also one that only a later version knows
bool isPanoramaPaper(const QString &paperSize);
QString panoramaPaperOf(const QSizeF &inches);    // upright or lying; empty for all other sizes
QString panoramaShapedLike(const QSize &picture); // the same by its sides' proportion

// By the name that the system or people have given to it.
bool isDs620Printer(const QString &printerId, const QString &printerName);
bool isQw410Printer(const QString &printer);
bool isRx1Printer(const QString &printer);
