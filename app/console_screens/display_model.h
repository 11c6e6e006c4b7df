#pragma once

#include "core/locale_service.h"
#include "core/preview_display_settings.h"
#include "core/screen_layout_service.h"
#include "ui/notice_service.h"

// How the pages stand on the screen, and how the live picture is drawn there.
class DisplayModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool portrait READ isPortrait WRITE choosePortrait NOTIFY changed)
    Q_PROPERTY(int previewScale READ previewScale WRITE choosePreviewScale NOTIFY changed) // a PreviewDisplay.Scale
    Q_PROPERTY(int previewRotation READ previewRotation WRITE choosePreviewRotation NOTIFY changed)

public:
    DisplayModel(ScreenLayoutService &layout, PreviewDisplaySettings &preview, const LocaleService &locale,
                 NoticeService &notices);

    bool isPortrait() const { return layout_.layout() == ScreenLayout::portrait; }
    int previewScale() const { return preview_.scale(); }
    int previewRotation() const { return preview_.rotation(); }
    void choosePortrait(bool portrait);
    void choosePreviewScale(int scale);
    void choosePreviewRotation(int rotation);

signals:
    void changed();

private:
    QCoro::Task<> saveLayout(ScreenLayout layout);
    void showPreviewProblem();

    ScreenLayoutService &layout_;
    PreviewDisplaySettings &preview_;
    const LocaleService &locale_;
    NoticeService &notices_;
};
