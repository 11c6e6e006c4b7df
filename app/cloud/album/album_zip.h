#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

// A ZIP of photos as a stream: uncompressed, so its length is known before the first byte, and never more of it in
// memory than a piece of one photo. A photo that has gone or changed by the time its turn comes leaves a gap that no
// program minds. Blocking.
class AlbumZip {
public:
    struct Entry {
        QString name; // in the ZIP: ASCII
        QString path;
    };

    explicit AlbumZip(const QList<Entry> &entries); // what can't be read is left out
    ~AlbumZip();
    Q_DISABLE_COPY(AlbumZip)

    int count() const { return int(files_.size()); }
    qint64 size() const { return size_; }

    // The next bytes; -1 if a photo broke off in its middle, or so many have gone that their disk must be away.
    qint64 read(char *place, qint64 room);

private:
    struct File {
        QByteArray name;
        QString path;
        qint64 size = 0;
        quint32 time = 0; // as DOS has it
    };
    void startNext();
    void startList();
    void close();

    QList<File> files_;
    bool isLarge_ = false; // it needs the longer numbers of ZIP64
    qint64 size_ = 0, written_ = 0;
    qsizetype next_ = 0;
    int file_ = -1;
    qint64 left_ = 0;  // of the open file
    QByteArray ready_; // heads, and at last the list of all files
    QByteArray list_;
    qint64 listed_ = 0;
    qint64 gap_ = 0; // what left-out photos would have taken
    bool isListReady_ = false;
};
