/*
 * Lets QML read and set the scale and rotation of the live picture as plain numbers. The setters
 * return before the saving is done.
 */
#pragma once

#include "core/locale_service.h"
#include "core/preview_display_settings.h"
#include "ui/notice_service.h"

// How the live picture is drawn on the screen.
class DisplayModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int previewScale READ previewScale WRITE choosePreviewScale NOTIFY changed) // a PreviewDisplay.Scale
    Q_PROPERTY(int previewRotation READ previewRotation WRITE choosePreviewRotation NOTIFY changed)

public:
    DisplayModel(PreviewDisplaySettings &preview, const LocaleService &locale, NoticeService &notices);

    // Read from the settings each time. The model has no copy that could differ from them, so a
    // failed save leaves nothing to undo here.
    int previewScale() const { return preview_.scale(); }
    int previewRotation() const { return preview_.rotation(); }
    void choosePreviewScale(int scale);
    void choosePreviewRotation(int rotation);

signals:
    void changed();

private:
    void tellUnsaved(const NoticeService::Answer &answer) const;

    PreviewDisplaySettings &preview_;
    const LocaleService &locale_;
    NoticeService &notices_;
};
