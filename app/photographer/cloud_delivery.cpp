/*
 * Copies an event's JSON into a CloudDelivery and derives the flags by which isToPrint and
 * isUnderWay decide.
 */
#include "photographer/cloud_delivery.h"

#include "base/stored_record.h"

CloudDelivery cloudDeliveryFromJson(const QJsonObject &object) {
    CloudDelivery delivery;
    const RecordReader read(object);
    read("source", delivery.source);
    read("storeId", delivery.storeId);
    read("machineId", delivery.machineId);
    read("eventId", delivery.eventId);
    read("templateId", delivery.templateId);
    read("photos", delivery.photos);
    read("printCount", delivery.printCount);
    read("reprintOf", delivery.reprintOf);
    read("originalName", delivery.originalName);
    // A missing key, 1 or "true" in quotes all count as false.
    const auto isTrue = [&](QStringView key) { return object[key] == true; };
    // Needs the source read above; the guest flag alone isn't enough.
    delivery.isGuestQueue = delivery.source == "guest" && isTrue(u"guestPrintQueue");
    delivery.isComplete = isTrue(u"guestComplete");
    delivery.isUpload = isTrue(u"desktopArchive");
    return delivery;
}
