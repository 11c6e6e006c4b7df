/*
 * Builds one text from the log, a fixed note on native logs and the diagnostics. The log files are
 * read in a worker after the flush; if they give nothing, the entries in memory stand in. Secrets
 * are taken out of the whole before its size is measured in UTF-8 bytes.
 */
#include "core/log_report.h"

#include "base/worker.h"
#include "core/log_redaction.h"

#include <QFile>

namespace {

constexpr qint64 logShare = 176 * 1024;
// The 64 bytes leave room for the headline that a cut report gets.
constexpr qsizetype diagnosticsShare = 16 * 1024, wholeReport = 256 * 1024, cutReport = wholeReport - 64;

QString allLines(const AppLog &log) {
    QStringList lines;
    for (const AppLog::Entry &entry : log.entries())
        lines << AppLog::formatLine(entry);
    return lines.join('\n');
}

// Whole lines only: half a secret would not be recognised. After a restart the evening lies in the older file.
QString lastLines(const QString &path, const QString &older) {
    QByteArray end = lastBytes(path, logShare);
    // If the current file holds 100 KB, the older one adds its last 76 KB in front.
    if (end.size() < logShare) end.prepend(lastBytes(older, logShare - end.size()));
    // A full share probably begins inside a line, so everything up to the first line break goes.
    return end.size() < logShare ? end : end.mid(end.indexOf('\n') + 1);
}

} // namespace

QByteArray lastBytes(const QString &path, qint64 count) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return {};
    file.seek(qMax<qint64>(0, file.size() - count));
    return file.read(count);
}

QString reportEnd(const QString &text, qsizetype bytes) {
    const QByteArray whole = redactForReport(text).toUtf8();
    qsizetype begin = qMax<qsizetype>(0, whole.size() - bytes);
    // Bytes of the form 10xxxxxx continue a character. With two characters of 3 bytes each and a
    // limit of 5, begin moves from 1 to 3 and the second one stays whole.
    while (begin < whole.size() && (whole[begin] & 0xC0) == 0x80)
        ++begin;
    return QString::fromUtf8(whole.mid(begin));
}

QCoro::Task<QString> buildLogReport(AppLog &log, QString diagnostics) {
    co_await log.flush();
    const auto reading = async::inWorker([path = log.filePath(), older = log.oldFilePath()] {
        return path.isEmpty() ? QString() : lastLines(path, older);
    });
    QString lines = co_await reading;
    if (lines.isEmpty()) lines = reportEnd(allLines(log), logShare);
    const QString report = QStringList{"===== 运行日志 =====",           lines,
                                       "===== 美颜原生日志 =====",       "本机尚无可读取的原生日志",
                                       "===== 当前美颜与声音诊断 =====", reportEnd(diagnostics, diagnosticsShare)}
                               .join('\n');
    const QString whole = redactForReport(report);
    if (whole.toUtf8().size() <= wholeReport) co_return whole;
    co_return "[仅保留最近日志]\n" + reportEnd(whole, cutReport);
}
