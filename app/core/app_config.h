#pragma once

#include "base/chain.h"
#include "base/once.h"
#include "core/settings.h"

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

// The booth's settings. What it shows is on the disk: a change counts only when it was saved.
class AppConfig : public QObject {
    Q_OBJECT

public:
    explicit AppConfig(PreferencesStore &store);

    const Settings &settings() const { return settings_; }

    // Everybody who asks meanwhile waits for the same reading; after a failure the next call tries anew.
    QCoro::Task<> load();

    // Saves all that `edit` changes, or nothing of it: then the answer is false and the old values stand.
    QCoro::Task<bool> change(std::function<void(Settings &)> edit);

signals:
    void changed(); // at most once in 120 ms, and always after the last change

private:
    QCoro::Task<> loadNow();
    QCoro::Task<bool> changeNow(std::function<void(Settings &)> edit);
    void notifyChanged();

    PreferencesStore &store_;
    Settings settings_;
    async::Chain changes_; // two changes at once would each save a state without the other
    async::Once loading_;
    QElapsedTimer sinceNotification_;
    QTimer notification_;
};
