#pragma once

#include "core/settings.h"

// A booth as it comes from the maker shares with its store as soon as somebody has signed in.
inline void applyFactoryCloud(Settings &settings) {
    settings.vendorCloudEnabled = settings.cloudLiveMode = true;
    settings.ossEndpoint = "storage.snapkiosk.example";
    settings.ossBucket = "qinglanyx";
    settings.ossAccessKeyId.clear(); // the booth holds no key of the storage
    settings.ossCdnDomain.clear();
    if (settings.vendorUploadKinds == Settings().vendorUploadKinds) // nobody has chosen others
        settings.vendorUploadKinds = QStringList{"composed", "beauty"};
}
