#include "console_screens/about_model.h"

#include "core/build_info.h"
#include "core/legal_documents.h"

QString AboutModel::version() const { return build::versionLabel; }

QString AboutModel::documentText(const QString &id) const { return legalDocument(id, locale_.displayLocale()); }
