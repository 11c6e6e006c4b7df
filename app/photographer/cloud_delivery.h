#pragma once

#include <QJsonObject>
#include <QStringList>

// Photos that somebody has put into the store's cloud, as the event.json beside them tells. The groups that booths
// upload lie among them and look the same from outside.
struct CloudDelivery {
    QString source, storeId, machineId; // without a machine any of the store's may print them
    QString eventId, templateId;
    QStringList photos; // their places in the storage
    int printCount = 1;
    QString reprintOf, originalName;
    bool isGuestQueue = false; // a guest sends them from a phone
    bool isComplete = false;   // and has chosen all
    bool isUpload = false;     // a booth's own

    bool isToPrint() const { return !isUpload && (source == "photographer" || (isGuestQueue && isComplete)); }
    bool isUnderWay() const { return !isUpload && isGuestQueue && !isComplete; }
};

// Throws if a value has another type: half of a wish must not print.
CloudDelivery cloudDeliveryFromJson(const QJsonObject &object);
