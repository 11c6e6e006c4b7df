/*
 * Gives a page the preview scale as a number and takes a new one. Nothing is stored here: each
 * read goes to the display settings, whose change signal is passed on as this model's own.
 */
#pragma once

#include "shell/core/locale_service.h"
#include "shell/core/preview_display_settings.h"
#include "ui/notice_service.h"

// The choice how the live picture fills the screens.
class PreviewScaleModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int chosen READ chosen NOTIFY changed)

public:
    PreviewScaleModel(PreviewDisplaySettings &display, const LocaleService &locale, NoticeService &notices);

    int chosen() const { return display_.scale(); }
    Q_INVOKABLE void choose(int scale);

signals:
    void changed();

private:
    PreviewDisplaySettings &display_;
    const LocaleService &locale_;
    NoticeService &notices_;
};
