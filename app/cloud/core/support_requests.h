#pragma once

#include "cloud/core/vendor_api.h"

#include <QDateTime>

// What the store's people have asked the maker's support. Only one that was opened has its message and replies.
struct Feedback {
    struct Reply {
        QDateTime createdAt;
        QString status, text;
    };
    QString id, title, status, message, reply;
    QDateTime createdAt;
    QList<Reply> history;
};

// The maker's support, as the signed-in store. A question that is sent again, since its answer was lost, keeps its
// request id and is stored once.
class SupportRequests {
public:
    struct Question {
        QString requestId, title, message, category;
        std::optional<QString> logs;
    };
    struct Page {
        QList<Feedback> rows;
        qint64 total = 0;
    };
    static constexpr int pageSize = 20;

    explicit SupportRequests(VendorApi &api) : api_(api) {}

    QCoro::Task<QString> send(Question question); // its number there
    QCoro::Task<Page> list(int page);             // from 1, the newest first
    QCoro::Task<Feedback> find(QString id);

private:
    VendorApi &api_;
};
