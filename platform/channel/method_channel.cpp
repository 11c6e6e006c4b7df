/*
 * Turns a call into a future that the handler completes through a ChannelAnswer. Copies of an
 * answer share one Once, whose flag lets the first reply through; when the last copy goes, its
 * destructor replies if nobody has.
 */
#include "platform/channel/method_channel.h"

struct ChannelAnswer::Once {
    std::shared_ptr<QPromise<QVariant>> promise;
    std::atomic_flag answered;

    // A future carries only exceptions that were thrown.
    template <class Error>
    void fail(const Error &error) {
        // test_and_set gives the former value, so of several threads that answer together only one
        // goes on.
        if (answered.test_and_set()) return;
        promise->setException(std::make_exception_ptr(error));
        promise->finish();
    }
    ~Once() { fail(ChannelError("NO_ANSWER", "没有收到答复")); }
};

ChannelAnswer::ChannelAnswer(std::shared_ptr<QPromise<QVariant>> promise) : once_(std::make_shared<Once>()) {
    once_->promise = std::move(promise);
}

void ChannelAnswer::value(const QVariant &value) const {
    if (once_->answered.test_and_set()) return;
    once_->promise->addResult(value);
    once_->promise->finish();
}

void ChannelAnswer::error(const QString &code, const QString &message) const {
    once_->fail(ChannelError(code, message));
}

void ChannelAnswer::notImplemented() const { once_->fail(NotImplemented("not implemented")); }

QCoro::Task<QVariant> MethodChannel::call(QString method, QVariant arguments) {
    const auto promise = std::make_shared<QPromise<QVariant>>();
    promise->start();
    const QFuture<QVariant> answer = promise->future();
    // The handler may answer before it returns or later from another thread; the future keeps the
    // result until it is awaited.
    if (handler_)
        handler_(method, arguments, ChannelAnswer(promise));
    else
        throw NotImplemented(QStringLiteral("%1: %2").arg(name_, method).toStdString());
    co_return co_await answer;
}
