#pragma once

#include <QByteArray>
#include <QString>

// Of a whole file, in hexadecimal digits; empty if it can't be read. Blocks.
QByteArray sha256OfFile(const QString &path);
