/*
 * Runs scripts/maker-server as a child process and gives it orders over a local socket. The script
 * runs a small shell command, whose one line of output learn() takes apart into addresses and
 * account. That command's cat then waits on its input, which keeps the server up until stop()
 * closes it.
 */
#include "testing/maker_server.h"

#include <QCoreApplication>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalSocket>

MakerServer::MakerServer(Network network) : network_(network) { start(); }
MakerServer::~MakerServer() { stop(); }

void MakerServer::start() {
    const QString script = QCoreApplication::applicationDirPath() + "/../../scripts/maker-server";
    const QString tell =
        "echo $BOOTH_SERVER $BOOTH_SERVER_CA $BOOTH_STORAGE $BOOTH_PHONE $BOOTH_PASSWORD; cat >/dev/null";
    server_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    QStringList arguments{"--folder", folder_.path(), "--quiet"};
    if (network_ == Breakable) arguments << "--faults";
    server_.start(script, arguments + QStringList{"--run", "sh", "-c", tell});
    // Output may arrive in pieces, so this waits for a whole line. If the process ends or stays
    // silent for a minute, learn() gets too few words and ends the program.
    while (!server_.canReadLine() && server_.waitForReadyRead(60'000)) {
    }
    learn(QString::fromUtf8(server_.readLine()).trimmed().split(' '));
}

void MakerServer::learn(const QStringList &told) {
    if (told.size() != 5) qFatal("the maker's server does not start");
    address_ = told[0];
    authority_ = told[1];
    storage_ = told[2];
    phone_ = told[3];
    password_ = told[4];
}

void MakerServer::stop() {
    // An object made from another one's told() has started no process, so its destructor has
    // nothing to end.
    if (server_.state() == QProcess::NotRunning) return;
    server_.closeWriteChannel(); // its command ends, and it with that
    server_.waitForFinished();
}

void MakerServer::fault(const QString &path, const QString &kind, int times, const QString &target) {
    call({"fault", path, kind, QString::number(times), target});
}

// Each order has a connection of its own: one line of JSON out, one back.
QJsonValue MakerServer::call(const QStringList &command) {
    QLocalSocket control;
    control.connectToServer(folder_.filePath("control"));
    control.write(QJsonDocument(QJsonArray::fromStringList(command)).toJson(QJsonDocument::Compact) + "\n");
    while (!control.canReadLine() && control.waitForReadyRead(60'000)) {
    }
    const QJsonObject answer = QJsonDocument::fromJson(control.readLine()).object();
    // No answer within the wait parses to an empty object, so it ends the program just like a
    // refusal.
    if (!answer.contains("result")) qFatal("the maker's server refuses: %s", qPrintable(answer["problem"].toString()));
    return answer["result"];
}
