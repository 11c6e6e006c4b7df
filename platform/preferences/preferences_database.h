#pragma once

#include "platform/preferences/preferences_store.h"
#include "platform/serial_queue/serial_queue.h"

#include <QFuture>
#include <QTemporaryDir>

// The file behind PreferencesStore, in a thread of its own.
class PreferencesDatabase {
public:
    explicit PreferencesDatabase(QString file) : file_(std::move(file)) {}
    ~PreferencesDatabase();

    struct Content {
        QMap<QString, Preference> values;
        QString damagedFile, problem; // as PreferencesStore tells them
    };
    QFuture<Content> open();
    QFuture<bool> write(PreferencesStore::Changes changes);

private:
    Content openNow();
    bool writeNow(const PreferencesStore::Changes &changes);

    const QString file_; // also the name of the connection
    std::optional<QTemporaryDir> copy_;
    SerialQueue queue_;
};
