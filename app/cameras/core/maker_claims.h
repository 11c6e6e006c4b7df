#pragma once

#include <QHash>
#include <memory>
#include <mutex>

// The cameras of one maker are reached on one road at a time: its own software and ours would fight for them. For any
// thread.
class MakerClaims {
public:
    using Claim = std::shared_ptr<const QString>; // a road has the cameras as long as somebody there keeps one

    Claim claim(const QString &maker, const QString &road);        // throws a Problem when another one has them
    bool isTaken(const QString &maker, const QString &road) const; // by another one

private:
    mutable std::mutex mutex_;
    QHash<QString, std::weak_ptr<const QString>> roads_;
};
