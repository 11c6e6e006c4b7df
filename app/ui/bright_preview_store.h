#pragma once

#include "base/chain.h"
#include "base/once.h"
#include "platform/preferences/preferences_store.h"

#include <QObject>
#include <QSet>

// The cameras whose live picture is shown brighter, since they are set up for flash. Photos never change with it.
class BrightPreviewStore : public QObject {
    Q_OBJECT

public:
    explicit BrightPreviewStore(PreferencesStore &store) : store_(store) {}

    QCoro::Task<> load(); // once; everybody waits for the same reading
    bool isOn(const QString &cameraKey) const { return on_.contains(cameraKey); }
    QCoro::Task<> setOn(QString cameraKey, bool on); // throws if it can't be saved; then nothing changes
    QCoro::Task<> reset();                           // off for all

signals:
    void changed();

private:
    QCoro::Task<> read();
    QCoro::Task<> save(QString cameraKey, bool on);

    PreferencesStore &store_;
    QSet<QString> on_;
    async::Chain changes_;
    async::Once loading_;
};
