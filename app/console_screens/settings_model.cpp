/*
 * Gives the settings page the version label of this build.
 */
#include "console_screens/settings_model.h"

#include "core/build_info.h"

QString SettingsModel::version() const { return build::versionLabel(); }
