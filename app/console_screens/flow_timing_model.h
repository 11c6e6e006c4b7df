/*
 * Shows QML two waiting times with their switches and saves one such pair at a time. The values
 * are read straight from the configuration, whose changed signal is passed on.
 */
#pragma once

#include "core/app_config.h"
#include "core/locale_service.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// How long the guests' pages wait after a photo, and after the finished print.
class FlowTimingModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool reviewEnabled READ isReviewEnabled NOTIFY changed)
    Q_PROPERTY(int reviewSeconds READ reviewSeconds NOTIFY changed)
    Q_PROPERTY(bool composeEnabled READ isComposeEnabled NOTIFY changed)
    Q_PROPERTY(int composeSeconds READ composeSeconds NOTIFY changed)
    Q_PROPERTY(bool saving READ isSaving NOTIFY changed)

public:
    enum Step { Review, Compose };
    Q_ENUM(Step)

    FlowTimingModel(AppConfig &config, const LocaleService &locale, NoticeService &notices);

    bool isReviewEnabled() const { return config_.settings().reviewAutoAdvance; }
    // The setting is wider than int, but save() lets through no more than 600.
    int reviewSeconds() const { return int(config_.settings().reviewAutoAdvanceSeconds); }
    bool isComposeEnabled() const { return config_.settings().composeAutoReturn; }
    int composeSeconds() const { return int(config_.settings().composeAutoReturnSeconds); }
    bool isSaving() const { return saving_; }

    // Step is written with its class because Qt's meta-object system knows the types of invokable
    // methods by their written names. The seconds come as typed text and are parsed in save().
    Q_INVOKABLE void save(FlowTimingModel::Step step, bool enabled, const QString &seconds);

signals:
    void changed();

private:
    QCoro::Task<> saveNow(Step step, bool enabled, qint64 seconds);
    void tell(const QString &key, NoticeService::Tone tone);

    AppConfig &config_;
    const LocaleService &locale_;
    NoticeService &notices_;
    // Shared by both steps: while one pair is being saved, a save of the other is ignored.
    bool saving_ = false;
};
