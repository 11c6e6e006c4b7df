#pragma once

#include "platform/preferences/preferences_store.h"

// One prefix for each source of photos; a photo's number begins with it.
struct PhotoNumberPrefixes {
    QString desktop = "D", photographer = "P", cloud = "Y", composed = "H";
    bool operator==(const PhotoNumberPrefixes &) const = default;

    // Each has 1 to 8 capital letters, Chinese characters or "_", and no two are equal.
    bool isValid() const;
};

// What the operator has set for the whole booth.
struct Settings {
    qint64 countdownSeconds = 3;
    bool reviewAutoAdvance = true;
    qint64 reviewAutoAdvanceSeconds = 10; // 1 to 600
    bool composeAutoReturn = true;
    qint64 composeAutoReturnSeconds = 15; // 1 to 600

    bool soundEnabled = true;
    bool voiceEnabled = true;
    QString voicePack = "natural";

    QString storageRoot; // empty: the usual place
    PhotoNumberPrefixes photoNumberPrefixes;

    bool cloudAutoStart = false;
    qint64 cloudPort = 8090;
    bool cloudShareOriginals = false;
    bool cloudPublic = false;
    bool cloudLiveMode = false;
    bool vendorCloudEnabled = false;
    QString ossAccessKeyId, ossEndpoint, ossBucket, ossCdnDomain;
    QString vendorApiBase, vendorPublicBase; // empty: the maker's server
    QString vendorStoreName, vendorStoreId;
    QStringList vendorUploadKinds = {"composed", "aistyle", "beauty"};

    bool operator==(const Settings &) const = default;
};

// Each setting falls back to its default by itself; `report` gets one line for each that could not be read.
Settings readSettings(const PreferencesStore &store, const std::function<void(const QString &)> &report);

// The keys that differ between two states, with their new values.
PreferencesStore::Changes settingsDifference(const Settings &before, const Settings &after);
