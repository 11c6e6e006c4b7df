/*
 * Appends each line with its time to a log file and repeats it through qInfo(), even when the file
 * cannot be opened.
 */
#include "core/window_trace.h"

#include <QDateTime>
#include <QDebug>
#include <QDir>
#include <QFile>

WindowTrace::WindowTrace(const QString &home) {
    if (home.isEmpty()) return;
    const QString folder = home + "/com.example/snapkiosk_app/logs";
    QDir().mkpath(folder);
    file_ = folder + "/window_trace.log";
}

void WindowTrace::write(const QString &text) {
    if (file_.isEmpty()) return;
    constexpr qint64 fullFile = 512 * 1024;
    QFile file(file_);
    // Emptied whole, not shortened, before the new line goes in: a file of 600 KiB ends up with
    // that line alone.
    if (file.size() > fullFile) file.resize(0);
    if (file.open(QFile::WriteOnly | QFile::Append)) {
        const QString time = QDateTime::currentDateTime().toString(Qt::ISODateWithMs);
        file.write(QStringLiteral("[%1] %2\n").arg(time, text).toUtf8());
    }
    qInfo().noquote() << "[AppWindow]" << text;
}
