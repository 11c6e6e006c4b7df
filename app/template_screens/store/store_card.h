/*
 * Holds the values that one card of the store shows, copied from a cloud entry so that QML doesn't
 * point into the model's list.
 */
#pragma once

#include "templates/cloud_template.h"

#include <QtQml/qqmlregistration.h>

// What a card tells of a template in the cloud.
struct StoreCard {
    Q_GADGET
    QML_VALUE_TYPE(storeCard)
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString layout MEMBER layout)
    Q_PROPERTY(QString series MEMBER series)
    Q_PROPERTY(int version MEMBER version)
    Q_PROPERTY(int photos MEMBER photos)
    Q_PROPERTY(int assets MEMBER assets)
    Q_PROPERTY(QString size MEMBER size)
    Q_PROPERTY(QString date MEMBER date)
    Q_PROPERTY(int installed MEMBER installed)
    Q_PROPERTY(bool isInstalled READ isInstalled)
    Q_PROPERTY(bool isOutdated READ isOutdated)
    Q_PROPERTY(bool installing MEMBER installing)

public:
    // Stands for no template: the id is empty and nothing is installed.
    StoreCard() = default;
    StoreCard(const CloudTemplate &entry, std::optional<int> installedVersion, bool isInstalling);

    QString id, name, layout, series;
    int version = 0, photos = 0, assets = 0;
    QString size, date;
    int installed = -1; // version; -1: none
    bool installing = false;

    // Version 0 counts as installed.
    bool isInstalled() const { return installed >= 0; }
    // Installed 2 with 3 in the cloud is outdated. The -1 has to be ruled out first, as it is
    // below 3 as well.
    bool isOutdated() const { return isInstalled() && installed < version; }
    // QVariant compares cards through this, and with it the rows of StoreRows.
    bool operator==(const StoreCard &) const = default;
};

QString shownSize(qint64 bytes); // "812 B", "40 KB", "1.5 MB"
