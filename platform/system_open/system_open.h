#pragma once

#include "base/async.h"

#include <QUrl>

// Hands things to other programs of this machine. Each answers whether it worked.
namespace system_open {

bool openAddress(const QUrl &address);  // in the browser; http and https only
bool openFolder(const QString &folder); // made if it is missing
QCoro::Task<bool> revealFile(QString file);

} // namespace system_open
