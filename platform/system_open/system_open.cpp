/*
 * Opens addresses and folders by starting xdg-open, and asks the file manager over D-Bus to show a
 * single file. When that call fails, revealFile() opens the folder around the file instead.
 */
#include "platform/system_open/system_open.h"

#include <QCoroDBusPendingCall>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QDir>
#include <QFileInfo>
#include <QProcess>

// True means that xdg-open was started, not that it found a program for the address.
static bool open(const QUrl &url) { return QProcess::startDetached("xdg-open", {QString(url.toEncoded())}); }

bool system_open::openAddress(const QUrl &address) {
    // Anything else, such as a file: address, would start whatever program the desktop has for it.
    const bool web = address.scheme() == "https" || address.scheme() == "http";
    return web && address.isValid() && open(address);
}

bool system_open::openFolder(const QString &folder) {
    return QDir().mkpath(folder) && open(QUrl::fromLocalFile(folder));
}

QCoro::Task<bool> system_open::revealFile(QString file) {
    if (!QFileInfo::exists(file)) co_return false;
    QDBusMessage call = QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                                       "org.freedesktop.FileManager1", "ShowItems");
    // ShowItems takes a list of addresses, here just one, and a startup id, which stays empty.
    call << QStringList{QString(QUrl::fromLocalFile(file).toEncoded())} << QString();
    const QDBusPendingCall pending = QDBusConnection::sessionBus().asyncCall(call);
    const QDBusMessage answer = co_await pending;
    // Not every desktop has a file manager that selects files.
    co_return answer.type() == QDBusMessage::ReplyMessage || openFolder(QFileInfo(file).path());
}
