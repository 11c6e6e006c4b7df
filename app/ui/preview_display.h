#pragma once

#include "core/preview_display_settings.h"

#include <QtQml/qqmlregistration.h>

// Names the choices for the pages, as in PreviewDisplay.Fill.
struct PreviewDisplay {
    Q_GADGET
    QML_FOREIGN(PreviewDisplaySettings)
    QML_NAMED_ELEMENT(PreviewDisplay)
    QML_UNCREATABLE("made by the application")
};
