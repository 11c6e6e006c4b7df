#pragma once

#include "base/files.h"
#include "platform/app_paths/app_paths.h"

// A document that ships in each language of the pages, such as "agreement".
inline QString legalDocument(const QString &id, const QString &displayLocale) {
    return readFile(AppPaths::shipped("assets/legal/" + id + "_" + QString(displayLocale).replace('-', '_') + ".txt"));
}
