#pragma once

#include "core/locale_service.h"
#include "core/storage_tools.h"
#include "photos/event_folders.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// Where the events' photos lie, and what they take of the disk. A disk that hangs never holds up the page.
class StorageModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString folder READ folder NOTIFY changed)
    Q_PROPERTY(bool ownFolder READ isOwnFolder NOTIFY changed) // the operator has chosen it
    Q_PROPERTY(QString problem READ problem NOTIFY changed)    // new photos lie elsewhere
    Q_PROPERTY(bool measuring READ isMeasuring NOTIFY changed)
    Q_PROPERTY(QString used READ used NOTIFY changed)
    Q_PROPERTY(QString diskFree READ diskFree NOTIFY changed) // empty: unknown
    Q_PROPERTY(QString diskTotal READ diskTotal NOTIFY changed)
    Q_PROPERTY(double diskUsed READ diskUsed NOTIFY changed) // 0 to 1

public:
    struct Services {
        AppConfig &config;
        EventFolders &folders;
        const LocaleService &locale;
        NoticeService &notices;
    };
    explicit StorageModel(const Services &services);

    QString folder() const { return services_.folders.roots().first(); }
    bool isOwnFolder() const { return !services_.config.settings().storageRoot.trimmed().isEmpty(); }
    QString problem() const { return problem_; }
    bool isMeasuring() const { return measuring_; }
    QString used() const { return storage::sizeText(usage_.files); }
    QString diskFree() const { return usage_.diskTotal > 0 ? storage::sizeText(usage_.diskFree) : QString(); }
    QString diskTotal() const { return storage::sizeText(usage_.diskTotal); }
    double diskUsed() const;

    Q_INVOKABLE void openFolder();
    Q_INVOKABLE void choose(const QString &folder);
    Q_INVOKABLE void restoreDefault();

signals:
    void changed();

private:
    void measure();
    QCoro::Task<> measureNow(int turn);
    QCoro::Task<> chooseNow(QString folder);
    void tell(const QString &key, NoticeService::Tone tone, const NoticeService::Action &action = {});

    const Services services_;
    storage::Usage usage_;
    QString problem_;
    bool measuring_ = false;
    int turn_ = 0; // of the latest measurement: an older one ends for nothing
};
