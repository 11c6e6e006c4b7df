#pragma once

#include "core/app_config.h"

struct RetouchState {
    bool isReady = false;
    QString latestLive, latestPhoto; // how their latest retouching went
};

// What the maker's support gets to know beside the log, which doesn't say it.
QString diagnosticsOf(const Settings &settings, const RetouchState &retouching, const QString &machineId);
