#pragma once

#include <QByteArray>
#include <QString>

// The file of a picture that templates use, read only when somebody needs its pixels. Two are equal when their content
// is, which their digests tell: nobody compares megabytes.
class AssetPicture {
public:
    AssetPicture() = default;
    AssetPicture(const QByteArray &bytes); // in memory; implicit, so that whoever has the bytes just hands them over

    // In a file whose content never changes, as its digest is known.
    AssetPicture(QString file, QByteArray digest, qint64 size)
        : file_(std::move(file)), digest_(std::move(digest)), size_(size) {}

    // In a file that anybody may replace: its time and size stand for its content.
    static AssetPicture inFile(const QString &file);

    bool isEmpty() const { return size_ == 0; }
    qint64 size() const { return size_; }
    const QByteArray &digest() const { return digest_; }
    bool isInMemory() const { return !bytes_.isEmpty(); }

    // Blocking. Empty if the file has gone since.
    QByteArray read() const;

    // A copy for cards, if the library has one; otherwise the picture itself. Blocking.
    QByteArray readSmall() const;
    void setSmall(const QByteArray &bytes) { small_ = bytes; } // whoever has its pixels saves the library a decoding
    const QByteArray &small() const { return small_; }
    static QString smallFileOf(const QString &file) { return file + "-small"; }

    bool operator==(const AssetPicture &other) const { return digest_ == other.digest_; }

private:
    QByteArray bytes_, small_;
    QString file_;
    QByteArray digest_; // SHA-256 in hexadecimal
    qint64 size_ = 0;
};
