/*
 * Reads one entry of the cloud's list and decides who may see it. Missing values keep the defaults
 * of the struct, while a value of the wrong type throws.
 */
#include "templates/cloud_template.h"

#include "templates/inside/strict_json.h"

CloudTemplate cloudTemplateFromJson(const QJsonObject &json) {
    const StrictJson strict(json);
    CloudTemplate entry;
    entry.id = strict.text("id").value_or(entry.id);
    entry.name = strict.text("name").value_or(entry.name);
    entry.layout = strict.text("layout").value_or(entry.layout);
    entry.photoCount = strict.smallInteger("photoCount").value_or(entry.photoCount);
    entry.version = strict.smallInteger("version").value_or(entry.version);
    entry.updatedAt = strict.timeOrNow("updatedAt");
    entry.fileSize = strict.integer("fileSize").value_or(entry.fileSize);
    entry.assetCount = strict.smallInteger("assetCount").value_or(entry.assetCount);
    entry.series = strict.text("series").value_or(entry.series).trimmed();
    entry.group = strict.text("group").value_or(entry.group).trimmed();
    entry.ownerStoreId = strict.text("ownerStoreId").value_or(entry.ownerStoreId);
    // A missing list and an empty one differ: without a list every machine of the store may have
    // the template, with an empty one none may.
    if (const auto machines = strict.array("boundMachines")) {
        entry.boundMachines.emplace();
        // Going through a variant turns numbers into text as well, so 12 matches the machine "12".
        for (const QJsonValue &machine : *machines)
            *entry.boundMachines << machine.toVariant().toString();
    }
    return entry;
}

// An entry owned by store A and bound to machine 1 is hidden from store B, and from machine 2 of
// store A.
bool isVisible(const CloudTemplate &entry, const QString &storeId, const QString &machineId) {
    if (entry.ownerStoreId.isEmpty()) return true;
    if (storeId != entry.ownerStoreId) return false;
    return !entry.boundMachines || entry.boundMachines->contains(machineId);
}
