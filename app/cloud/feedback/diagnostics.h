#pragma once

#include "core/app_config.h"

// What the maker's support gets to know beside the log, which doesn't say it.
QString diagnosticsOf(const Settings &settings, bool canRetouch, const QString &machineId);
