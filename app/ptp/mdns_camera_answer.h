#pragma once

#include <QHash>
#include <QHostAddress>

// A camera that has told of itself by multicast DNS.
struct MdnsCameraAnswer {
    QString name; // as its owner has called it
    QHostAddress address;
    int port = 0;
    QHash<QString, QString> properties = {};
    bool operator==(const MdnsCameraAnswer &) const = default;
};

QByteArray mdnsCameraQuestion();
QList<MdnsCameraAnswer> readMdnsCameraAnswer(const QByteArray &datagram, const QHostAddress &sender);
QString cameraMakerOf(const QString &name); // "Unknown" if it doesn't say
