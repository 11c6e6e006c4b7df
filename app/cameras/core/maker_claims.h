#pragma once

#include <QHash>

// The cameras of one maker are reached on one road at a time: its own software and ours would fight for them.
class MakerClaims {
public:
    void claim(const QString &maker, const QString &road); // throws a Problem when another one has them
    void release(const QString &maker, const QString &road);

private:
    QHash<QString, QString> roads_;
};
