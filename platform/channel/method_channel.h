#pragma once

#include "base/async.h"

#include <QVariant>

// What a channel's other side answered instead of a value.
struct ChannelError : std::runtime_error {
    ChannelError(QString code, const QString &message)
        : std::runtime_error(message.toStdString()), code(std::move(code)) {}
    QString code;
};
struct NotImplemented : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// One call's answer. It may be given from any thread and is delivered on the caller's, once: later answers are ignored,
// and a call whose answer is dropped fails with the code "NO_ANSWER".
class ChannelAnswer {
public:
    explicit ChannelAnswer(std::shared_ptr<QPromise<QVariant>> promise);

    void value(const QVariant &value = {}) const;
    void error(const QString &code, const QString &message) const;
    void notImplemented() const;

private:
    struct Once;
    std::shared_ptr<Once> once_;
};

// Calls from the application to a service of the machine, by name. Values are null, bool, qint64, double, QString,
// QVariantList, QVariantMap and QByteArray. Both sides live on the GUI thread.
class MethodChannel {
public:
    using Handler = std::function<void(const QString &method, const QVariant &arguments, const ChannelAnswer &answer)>;

    explicit MethodChannel(QString name) : name_(std::move(name)) {}

    void setHandler(Handler handler) { handler_ = std::move(handler); }

    // Throws ChannelError or NotImplemented.
    QCoro::Task<QVariant> call(QString method, QVariant arguments = {});

private:
    QString name_;
    Handler handler_;
};
