#pragma once

#include "platform/preferences/preferences_store.h"
#include "platform/serial_queue/serial_queue.h"

#include <QFuture>

// The file behind PreferencesStore, in a thread of its own.
class PreferencesDatabase {
public:
    explicit PreferencesDatabase(QString file) : file_(std::move(file)) {}
    ~PreferencesDatabase();

    struct Content {
        QMap<QString, Preference> values;
        QString damagedFile;
    };
    QFuture<Content> open(); // fails with a message for the operator
    QFuture<bool> write(PreferencesStore::Changes changes);

private:
    Content openNow();
    bool writeNow(const PreferencesStore::Changes &changes);

    QString file_;
    SerialQueue queue_;
};
