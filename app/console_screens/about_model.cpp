#include "console_screens/about_model.h"

#include "base/files.h"
#include "core/build_info.h"
#include "platform/app_paths/app_paths.h"

QString AboutModel::version() const { return build::versionLabel; }

QString AboutModel::documentText(const QString &id) const {
    return readFile(AppPaths::shipped("assets/legal/" + id + "_" + locale_.displayLocale().replace('-', '_') + ".txt"));
}
