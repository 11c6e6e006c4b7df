#pragma once

#include "platform/http_client/http_client.h"

#include <QNetworkReply>
#include <optional>

// One request on its way, in the thread of its manager. Deletes itself at the end.
class HttpExchange : public QObject {
public:
    using Take = std::function<void(const QByteArray &piece)>; // of a good answer; without it the body stays in memory
    using Hear = std::function<void(qint64 sent)>;

    HttpExchange(QNetworkReply *reply, const HttpRequest &request, const std::stop_token &closing, Take take,
                 QPromise<HttpAnswer> promise, Hear progress);

private:
    void read();
    void end(const char *code); // before the server does
    void endSoon();
    void finish();
    std::optional<Problem> problem() const;

    const std::unique_ptr<QNetworkReply> reply_;
    const Take take_;
    const qint64 mostBytes_;
    QPromise<HttpAnswer> promise_;
    HttpAnswer answer_;
    qint64 received_ = 0;
    std::optional<Problem> ended_; // why we did
    QTimer limit_, silence_;
    std::stop_callback<std::function<void()>> stop_, close_;
};
