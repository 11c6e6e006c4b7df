/*
 * Reads a delivery folder's manifest into the wishes shared by its photos, and derives from them
 * the id of each photo's job.
 */
#include "photographer/delivery_manifest.h"

#include "base/files.h"
#include "base/json.h"
#include "base/stored_record.h"

#include <QFileInfo>

QString DeliveryManifest::idOf(const QString &photoName) const {
    // With id "A7", a group or a single listed photo is "A7"; of several, "a.jpg" becomes "A7-a".
    // Without a list the name is added too.
    if (isGroup || photos == QStringList{photoName}) return wishes.id;
    return wishes.id + "-" + QFileInfo(photoName).completeBaseName();
}

std::optional<DeliveryManifest> readManifest(const QString &folder) {
    const auto object = json::parseObject(readFile(folder + "/" + manifestName));
    // A missing manifest and one that is no JSON object both end here.
    if (!object) return {};
    DeliveryManifest manifest;
    PhotographerJob &wishes = manifest.wishes;
    const RecordReader read(*object);
    QString source;
    read("id", wishes.id);
    read("eventId", wishes.eventId);
    read("source", source);
    read("printCount", wishes.printCount);
    read("templateId", wishes.templateId);
    read("orientation", wishes.orientation);
    read("width", wishes.width);
    read("height", wishes.height);
    read("reprintOf", wishes.reprintOf);
    read("originalName", wishes.originalName);
    read("photoId", wishes.photoId);
    read("photoNumber", wishes.photoNumber);
    read("sourceNumber", wishes.sourceNumber);
    read("photos", manifest.photos);
    manifest.isGroup = (*object)["group"] == true;
    wishes.source = photographerSourceFromKey(source);
    wishes.id = wishes.id.trimmed();
    // The folder's name stands in for the id, so that idOf has something to build on.
    if (wishes.id.isEmpty()) wishes.id = QFileInfo(folder).fileName();
    for (QString &name : manifest.photos)
        name = QFileInfo(name).fileName(); // never a file somewhere else
    return manifest;
}
