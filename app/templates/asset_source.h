#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

// Finds the picture that a template names. A value: workers get a copy.
struct AssetSource {
    QMap<QString, QByteArray> pictures; // from the library or a bundle, by id

    // Empty if there is none. May read a file, such as one of those we ship ("assets/…").
    QByteArray find(const QString &assetPath) const;

    bool operator==(const AssetSource &) const = default;
};
