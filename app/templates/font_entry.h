#pragma once

#include <QJsonObject>
#include <QStringList>

// A font that texts of templates can name by its family.
struct FontEntry {
    int number = 0;
    QString family, fileName;
    QString licenseStatus;
    QString disabledReason;  // a font without one is in use
    bool isImported = false; // the operator brought it
    QString importedAt;
    QString digest; // of an imported one's file: the same font on every booth
    QStringList copyright, originalNames, license, licenseUrls;
    bool operator==(const FontEntry &) const = default;
};

// Throws if a value has the wrong type.
FontEntry fontFromJson(const QJsonObject &json);
QJsonObject fontToJson(const FontEntry &font);

// What people call it: its number among ours, or the name of the file that the operator brought.
QString fontDisplayName(const FontEntry &font);
