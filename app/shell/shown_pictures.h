#pragma once

#include "core/stability_monitor.h"

#include <QQuickItem>

// The decoded pictures that the items below this one hold, seen or not. Qt keeps hardly more, but doesn't tell.
StabilityMonitor::Pictures picturesBelow(const QQuickItem &item);
