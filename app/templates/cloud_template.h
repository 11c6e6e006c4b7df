#pragma once

#include <QDateTime>
#include <QJsonObject>
#include <QStringList>
#include <optional>

// A template in the maker's cloud, as the list of them tells.
struct CloudTemplate {
    QString id;
    QString name = "未命名";
    QString layout = "grid4";
    int photoCount = 4;
    int version = 1;
    QDateTime updatedAt;
    qint64 fileSize = 0;
    int assetCount = 0;
    QString series, group;                    // without blanks around them; empty: none
    QString ownerStoreId;                     // empty: everybody may have it
    std::optional<QStringList> boundMachines; // of that store; without a list all of them

    bool operator==(const CloudTemplate &) const = default;
};

// Throws if a value has the wrong type.
CloudTemplate cloudTemplateFromJson(const QJsonObject &json);

// Whether this machine of this store may have it.
bool isVisible(const CloudTemplate &entry, const QString &storeId, const QString &machineId);
