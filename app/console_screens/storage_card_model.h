/*
 * Builds the three models of the storage card from one set of services and lends them to QML. They
 * are plain members, so the pointers are good only as long as this object; storage and prefixes
 * work on the same configuration.
 */
#pragma once

#include "console_screens/cache_model.h"
#include "console_screens/photo_prefix_model.h"
#include "console_screens/storage_model.h"

// What the storage card shows: three subjects that have nothing to do with each other.
class StorageCardModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(StorageModel *storage READ storage CONSTANT)
    Q_PROPERTY(PhotoPrefixModel *prefixes READ prefixes CONSTANT)
    Q_PROPERTY(CacheModel *cache READ cache CONSTANT)

public:
    StorageCardModel(const StorageModel::Services &services, const AppPaths &paths)
        : storage_(services), prefixes_(services.config), cache_(paths, services.locale, services.notices) {}

    StorageModel *storage() { return &storage_; }
    PhotoPrefixModel *prefixes() { return &prefixes_; }
    CacheModel *cache() { return &cache_; }

private:
    StorageModel storage_;
    PhotoPrefixModel prefixes_;
    CacheModel cache_;
};
