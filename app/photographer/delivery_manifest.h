#pragma once

#include "photographer/photographer_job.h"

// manifest.json in a folder of the inbox: what shall become of the photos beside it.
struct DeliveryManifest {
    PhotographerJob wishes; // shared by all photos; its id is the delivery's
    QStringList photos;     // their names, as far as it lists them
    bool isGroup = false;   // all of them belong on one print

    // The id of one photo's job. Several photos of a delivery must not count as one.
    QString idOf(const QString &photoName) const;
};

inline const QString manifestName = QStringLiteral("manifest.json");

// Nothing if there is none. Throws if a value has another type: half of a wish must not print.
std::optional<DeliveryManifest> readManifest(const QString &folder);
