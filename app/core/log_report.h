#pragma once

#include "core/app_log.h"

// What the booth tells the maker's support about itself, without secrets and names. At most 256 KB, the latest part.
// `diagnostics` is how retouching, sound and program stand now.
QCoro::Task<QString> buildLogReport(AppLog &log, QString diagnostics);

// The end of a text without secrets, in whole characters.
QString reportEnd(const QString &text, qsizetype bytes);

// Blocks. Empty if the file can't be read.
QByteArray lastBytes(const QString &path, qint64 count);
