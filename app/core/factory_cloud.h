#pragma once

#include "core/settings.h"

// Where the photos of all stores lie.
inline constexpr const char *storageBucket = "qinglanyx", *storageEndpoint = "storage.snapkiosk.example";

// A booth as it comes from the maker shares with its store as soon as somebody has signed in.
inline void applyFactoryCloud(Settings &settings) {
    settings.vendorCloudEnabled = settings.cloudLiveMode = true;
    settings.ossEndpoint = storageEndpoint;
    settings.ossBucket = storageBucket;
    settings.ossAccessKeyId.clear(); // the booth holds no key of the storage
    settings.ossCdnDomain.clear();
    if (settings.vendorUploadKinds == Settings().vendorUploadKinds) // nobody has chosen others
        settings.vendorUploadKinds = QStringList{"composed", "beauty"};
}
