/*
 * Hands out as QStrings the texts compiled in as macros.
 */
#include "core/build_info.h"

QString build::version() { return QStringLiteral(BOOTH_VERSION); }
QString build::number() { return QStringLiteral(BOOTH_BUILD); }
QString build::versionLabel() { return QStringLiteral(BOOTH_LABEL); }
