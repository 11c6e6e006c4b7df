#pragma once

#include <QString>

// Which build of the booth this is.
namespace build {

inline const QString versionLabel = QStringLiteral("v1.035测试版"); // as the operator sees it

} // namespace build
