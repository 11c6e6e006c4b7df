#pragma once

#include "core/locale_service.h"
#include "platform/app_paths/app_paths.h"
#include "ui/notice_service.h"

// Empties the booth's own caches and temporary files. Whatever lies there can be made again.
class CacheModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool clearing READ isClearing NOTIFY changed)

public:
    CacheModel(const AppPaths &paths, const LocaleService &locale, NoticeService &notices)
        : paths_(paths), locale_(locale), notices_(notices) {}

    bool isClearing() const { return clearing_; }
    Q_INVOKABLE void clear();

signals:
    void changed();

private:
    QCoro::Task<> clearNow();

    const AppPaths &paths_;
    const LocaleService &locale_;
    NoticeService &notices_;
    bool clearing_ = false;
};
