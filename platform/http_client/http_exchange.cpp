/*
 * Follows one reply from its first byte to the settled promise. Pieces come in through read(),
 * which hands them to take_ or gathers them in answer_. Timers and stop tokens lead to end(),
 * which notes the reason in ended_ and aborts the reply. Either way the reply's finished signal
 * brings finish(), which picks answer or problem, settles the promise and has the object deleted.
 */
#include "platform/http_client/http_exchange.h"

namespace {

Problem problemOf(const QByteArray &code, const QString &reason) {
    const QString text = code == HttpClient::timedOut    ? QStringLiteral("服务器没有及时回应")
                         : code == HttpClient::untrusted ? QStringLiteral("服务器的证书不可信")
                         : code == HttpClient::tooLarge  ? QStringLiteral("服务器的回应过大")
                         : code == HttpClient::stopped   ? QStringLiteral("已停止")
                                                         : QStringLiteral("无法连接服务器");
    return Problem(text, code, reason);
}

// Qt also calls a refusal an error. What else it calls so has kept us from hearing the whole answer.
bool isRefusal(QNetworkReply::NetworkError error) {
    // Going by Qt's numbering, these are the errors made from a status, such as 404, 400
    // (ProtocolInvalidOperationError) or 500. ContentReSendError lies in the same range but means
    // that the body couldn't be sent again.
    return (error > QNetworkReply::UnknownProxyError && error < QNetworkReply::ProtocolUnknownError &&
            error != QNetworkReply::ContentReSendError) ||
           error == QNetworkReply::ProtocolInvalidOperationError || error > QNetworkReply::ProtocolFailure;
}

} // namespace

// A token that has already been stopped calls back right here in the constructor. That works
// because endSoon() only queues. Both callbacks are the last members, so they are destroyed first
// and can't reach a half-destroyed object.
HttpExchange::HttpExchange(QNetworkReply *reply, const HttpRequest &request, const std::stop_token &closing, Take take,
                           QPromise<HttpAnswer> promise, Hear progress)
    : reply_(reply), take_(std::move(take)), mostBytes_(request.mostBytes), promise_(std::move(promise)),
      stop_(request.stop, [this] { endSoon(); }), close_(closing, [this] { endSoon(); }) {
    for (QTimer *timer : {&limit_, &silence_}) {
        timer->setSingleShot(true);
        connect(timer, &QTimer::timeout, this, [this] { end(HttpClient::timedOut); });
    }
    if (request.limit.count() > 0) limit_.start(request.limit);
    silence_.setInterval(request.silence);
    // Left inactive for 0, so isActive() later tells whether pauses are watched at all.
    if (request.silence.count() > 0) silence_.start();
    reply->setReadBufferSize(4 << 20); // a slow disk slows the server, and takes no memory
    connect(reply, &QNetworkReply::uploadProgress, this, [this, progress](qint64 sent, qint64) {
        if (silence_.isActive()) silence_.start();
        if (progress && sent > 0) progress(sent); // Qt says 0 once more at the end
    });
    connect(reply, &QNetworkReply::readyRead, this, [this] { read(); });
    // abort() can emit finished while read() or end() is still running; queued, finish() waits
    // until they have returned.
    connect(
        reply, &QNetworkReply::finished, this, [this] { finish(); }, Qt::QueuedConnection);
}

void HttpExchange::read() {
    if (ended_) return;
    if (silence_.isActive()) silence_.start();
    const QByteArray piece = reply_->readAll();
    if (piece.isEmpty()) return;
    // Needed before the end, because the status decides where the piece goes: a refusal's body
    // stays in memory and doesn't reach the file or the lines.
    answer_.status = reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    received_ += piece.size();
    if (received_ > mostBytes_) return end(HttpClient::tooLarge);
    if (!take_ || !answer_.isGood()) {
        answer_.body += piece;
        return;
    }
    try {
        take_(piece);
    } catch (const Problem &problem) {
        // Kept as it was thrown, since end() would put a problem of its own in its place.
        ended_ = problem;
        reply_->abort();
    }
}

void HttpExchange::end(const char *code) {
    // The first reason stands. A reply that has finished keeps its result, and finish() is already
    // queued.
    if (ended_ || reply_->isFinished()) return;
    ended_ = problemOf(code, reply_->url().host());
    reply_->abort();
}

// From any thread.
void HttpExchange::endSoon() {
    // The reply may be touched only in its own thread.
    QMetaObject::invokeMethod(
        this, [this] { end(HttpClient::stopped); }, Qt::QueuedConnection);
}

void HttpExchange::finish() {
    // Takes what is still buffered. It comes before problem(), because take_ may fail on this last
    // piece too.
    read();
    answer_.status = reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    answer_.headers = reply_->rawHeaderPairs();
    answer_.reason = reply_->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
    if (const auto failure = problem())
        promise_.setException(std::make_exception_ptr(*failure));
    else
        promise_.addResult(std::move(answer_));
    promise_.finish();
    deleteLater();
}

std::optional<Problem> HttpExchange::problem() const {
    // Asked first, because our own abort leaves an error in the reply that would pass for an
    // unreachable server.
    if (ended_) return ended_;
    const auto error = reply_->error();
    if (error == QNetworkReply::SslHandshakeFailedError) return problemOf(HttpClient::untrusted, reply_->errorString());
    // A connection cut after a status of 200 is a failure, while a 404 received whole is an
    // answer. Status 0 means that no answer came.
    if (answer_.status == 0 || (error != QNetworkReply::NoError && !isRefusal(error)))
        return problemOf(HttpClient::unreachable, reply_->errorString());
    return {};
}
