#pragma once

#include "beauty/beauty_service.h"
#include "beauty/beauty_settings.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// What BeautyPage shows and does.
class BeautyPageModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QStringList presetNames READ presetNames NOTIFY changed)
    Q_PROPERTY(int currentPreset READ currentPreset NOTIFY changed)
    Q_PROPERTY(bool autoBeauty READ autoBeauty NOTIFY changed)
    Q_PROPERTY(bool previewFollow READ previewFollow NOTIFY changed)
    Q_PROPERTY(bool engineReady READ engineReady NOTIFY changed)

public:
    BeautyPageModel(BeautySettings &settings, BeautyService &beauty, NoticeService &notices);

    QStringList presetNames() const;
    int currentPreset() const; // -1: none
    bool autoBeauty() const { return settings_.choices().autoBeauty; }
    bool previewFollow() const { return settings_.choices().previewFollow; }
    bool engineReady() const { return engineReady_; } // until the opposite is known

    Q_INVOKABLE void choosePreset(int index);
    Q_INVOKABLE void setAutoBeauty(bool on);
    Q_INVOKABLE void setPreviewFollow(bool on);

signals:
    void changed();

private:
    QCoro::Task<> askEngine(BeautyService &beauty);
    void save(QCoro::Task<bool> change, const QString &done = {});

    BeautySettings &settings_;
    NoticeService &notices_;
    bool engineReady_ = true;
};
