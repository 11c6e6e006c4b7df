#pragma once

#include <QImage>
#include <QMutex>

// Decoded decorations of the templates in use, the latest ones first. Any thread may call it.
class PictureCache {
public:
    QImage get(const QString &key); // null if it isn't there
    void put(const QString &key, const QImage &picture);

private:
    struct Entry {
        QString key;
        QImage picture;
    };
    QMutex mutex_;
    QList<Entry> entries_;
};
