#pragma once

#include <QCoreApplication>
#include <QEventLoop>
#include <QMap>
#include <QProcess>

// What a program beside this file prints for each phone that opens an address.
inline QMap<QByteArray, QByteArrayList> phoneFigures(const QString &program, const QString &address) {
    QProcess phones;
    phones.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    QEventLoop loop;
    QObject::connect(&phones, &QProcess::finished, &loop, &QEventLoop::quit);
    phones.start("node", {QCoreApplication::applicationDirPath() + "/../../app/cloud/tests/" + program, address});
    loop.exec();
    QMap<QByteArray, QByteArrayList> figures;
    for (const QByteArray &line : phones.readAllStandardOutput().split('\n'))
        figures[line.split(' ').first()] = line.split(' ').mid(1);
    return figures;
}
