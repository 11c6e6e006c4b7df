/*
 * Gives QML the cache model and a button for the factory reset, with a flag that is true while the
 * reset runs.
 */
#pragma once

#include "console_screens/cache_model.h"
#include "core/factory_reset.h"

// The two buttons that clean up: the caches, and all settings.
class MaintenanceModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(CacheModel *cache READ cache CONSTANT)
    Q_PROPERTY(bool resetting READ isResetting NOTIFY changed)

public:
    // The reset, the locale and the notices are kept as references and must outlive the model.
    MaintenanceModel(const FactoryReset &factoryReset, const AppPaths &paths, const LocaleService &locale,
                     NoticeService &notices)
        : factoryReset_(factoryReset), locale_(locale), notices_(notices), cache_(paths, locale, notices) {}

    // The cache model is a member, so QML must not use the pointer after this object is gone.
    CacheModel *cache() { return &cache_; }
    bool isResetting() const { return resetting_; }
    Q_INVOKABLE void reset();

signals:
    void changed();

private:
    QCoro::Task<> resetNow();
    void end(const QString &noticeKey, NoticeService::Tone tone);

    const FactoryReset &factoryReset_;
    const LocaleService &locale_;
    NoticeService &notices_;
    CacheModel cache_;
    bool resetting_ = false;
};
