#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

// Finds the picture that a template names. A value: workers get a copy.
struct AssetSource {
    QMap<QString, QByteArray> pictures; // from the library or a bundle, by id
    QString assetsFolder;               // what the booth ships, named "assets/…"

    // Empty if there is none. May read a file.
    QByteArray find(const QString &assetPath) const;
};
