#pragma once

#include "cloud/core/vendor_api.h"

#include <QSet>

// The storage behind the cloud albums. The booth holds no key to it: the maker's server signs an address for each
// object, and the storage takes nothing else. Who is refused gets a Problem with the status in its text, as uploads
// keep it, and in its code (VendorApi::refusalStatus).
class ObjectStorage {
public:
    // Everybody may read objects below `base`; without one it is the maker's own storage, or BOOTH_STORAGE for one run.
    ObjectStorage(VendorApi &api, HttpClient &http, QString base = {});

    QString addressOf(const QString &key) const;

    // Ends when the storage has said that it has the whole object. A weak line may take as long as it needs, as long
    // as something moves.
    QCoro::Task<> put(QString key, QByteArray content, QByteArray type, QByteArray cacheControl = {});

    // The same for a file, in two steps: the first may run while others are on their way. Nobody knows how long its
    // address is good for, so it is used soon, or made anew.
    QCoro::Task<QUrl> prepare(QString key, QString path, qint64 size);
    static constexpr const char *expired = "address_expired";
    QCoro::Task<> putFile(QUrl address, QString path, std::function<void(qint64 sent)> progress = {},
                          std::stop_token stop = {});

    QCoro::Task<QByteArray> read(QString key);
    // Into a file, for large ones. Its time runs from here on, so nobody asks before the line is free for it.
    QCoro::Task<> download(QString key, QString path, qint64 mostBytes, std::stop_token stop = {});
    QCoro::Task<QSet<QString>> keys(QString prefix);
    QCoro::Task<bool> isReachable();

private:
    QCoro::Task<QUrl> sign(QJsonObject wish);

    VendorApi &api_;
    HttpClient &http_;
    const QString base_;
};

// Stands before what the server said to a refused wish.
inline const QString refusedError = QStringLiteral(" 被拒: ");

QByteArray contentTypeOf(const QString &path);
