#pragma once

#include <QDebug>
#include <QString>

// A password or token. No log line and no text takes it; whoever hands it on to where it belongs reveals it there.
class Secret {
public:
    Secret() = default;
    explicit Secret(QString value) : value_(std::move(value)) {}

    bool isEmpty() const { return value_.isEmpty(); }
    const QString &reveal() const { return value_; }
    bool operator==(const Secret &) const = default;

private:
    QString value_;
};
QDebug operator<<(QDebug, const Secret &) = delete;
