#pragma once

#include <QImage>
#include <QMutex>

// Decoded decorations of the templates in use, the latest ones first. Any thread may call it.
class PictureCache {
public:
    explicit PictureCache(int mostEntries = 8) : mostEntries_(mostEntries) {}

    QImage get(const QString &key); // null if it isn't there
    void put(const QString &key, const QImage &picture);

private:
    struct Entry {
        QString key;
        QImage picture;
    };
    const int mostEntries_;
    QMutex mutex_;
    QList<Entry> entries_;
};
