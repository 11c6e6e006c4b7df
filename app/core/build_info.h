#pragma once

#include <QString>

// Which build of the booth this is. The build system says it: BOOTH_VERSION and its companions.
namespace build {

QString version();      // "4.7.149"
QString number();       // "1045"
QString versionLabel(); // as the operator sees it

} // namespace build
