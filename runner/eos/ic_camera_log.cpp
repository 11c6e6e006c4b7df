/*
 * Stamps each message with the time, the run, the process and the epoch and queues it for the
 * file, while the bare message goes to standard output on the calling thread.
 */
#include "runner/eos/ic_camera_log.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QUuid>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

ICCameraLog::ICCameraLog(QString path)
    : path_(std::move(path)), run_(QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper()) {}

void ICCameraLog::write(const QString &message, quint64 epoch) {
    const QString time = QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss.zzz");
    // The message is joined on after the last arg, so a %1 inside it stays as it is.
    const QString line =
        QString("[%1] run=%2 pid=%3 epoch=%4 ").arg(time, run_).arg(QCoreApplication::applicationPid()).arg(epoch) +
        message + '\n';
    disk_.post([this, line = line.toUtf8()] { append(line); });
    console(message);
}

void ICCameraLog::console(const QString &message) {
    std::puts(qPrintable(message));
    std::fflush(stdout); // whoever follows the log sees it at once
}

void ICCameraLog::append(const QByteArray &line) const {
    constexpr off_t largest = 10'000'000;
    const QByteArray path = QFile::encodeName(path_);
    struct stat about {};
    // Keeps one older file, since rename replaces a former ".1". The size is looked at before the
    // write, so the last line may go past the limit.
    if (::lstat(path, &about) == 0 && about.st_size > largest) ::rename(path, path + ".1");

    const int file = ::open(path, O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (file < 0) return;
    // A lost line is no reason to disturb anybody.
    [[maybe_unused]] const ssize_t written = ::write(file, line.constData(), size_t(line.size()));
    ::close(file);
}
