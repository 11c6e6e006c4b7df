/*
 * Keeps named numbers in a temporary JSON file, read once at the start and rewritten on each
 * change.
 */
#include "platform/fake_sdk_host/fake_sdk_memory.h"

#include <QDir>
#include <QJsonDocument>
#include <QSaveFile>
#include <unistd.h>

// The parent's process id is in the file name, so a host started anew by the same parent finds its
// numbers again.
FakeSdkMemory::FakeSdkMemory(const QString &name)
    : path_(QDir::temp().filePath(QString("scripted_%1_%2").arg(name).arg(::getppid()))) {
    QFile file(path_);
    if (file.open(QIODevice::ReadOnly)) values_ = QJsonDocument::fromJson(file.readAll()).object();
}

void FakeSdkMemory::set(const QString &name, qint64 value) {
    values_[name] = value;
    QSaveFile file(path_); // the program may be killed at any moment
    if (file.open(QIODevice::WriteOnly)) file.write(QJsonDocument(values_).toJson(QJsonDocument::Compact));
    file.commit();
}
