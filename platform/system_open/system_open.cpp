#include "platform/system_open/system_open.h"

#include <QCoroDBusPendingCall>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>

bool system_open::openAddress(const QUrl &address) {
    const bool web = address.scheme() == "https" || address.scheme() == "http";
    return web && address.isValid() && QDesktopServices::openUrl(address);
}

bool system_open::openFolder(const QString &folder) {
    return QDir().mkpath(folder) && QDesktopServices::openUrl(QUrl::fromLocalFile(folder));
}

QCoro::Task<bool> system_open::revealFile(QString file) {
    if (!QFileInfo::exists(file)) co_return false;
    QDBusMessage call = QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                                       "org.freedesktop.FileManager1", "ShowItems");
    call << QStringList{QUrl::fromLocalFile(file).toString()} << QString();
    const QDBusPendingCall pending = QDBusConnection::sessionBus().asyncCall(call);
    const QDBusMessage answer = co_await pending;
    // Not every desktop has a file manager that selects files.
    co_return answer.type() == QDBusMessage::ReplyMessage || openFolder(QFileInfo(file).path());
}
