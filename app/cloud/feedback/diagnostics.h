#pragma once

#include "core/app_config.h"

struct BoothState {
    bool canRetouch = false;
    QString latestPreview, latestRetouch; // how they went
    QString machineId;
};

// What the maker's support gets to know beside the log, which doesn't say it.
QString diagnosticsOf(const Settings &settings, const BoothState &booth);
