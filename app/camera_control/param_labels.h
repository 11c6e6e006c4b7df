#pragma once

#include "core/locale_service.h"

// How people read a camera's setting. The devices page has room for more than the panel beside the live picture.
enum class ParamStyle { Short, Long };
QString paramLabel(const LocaleService &locale, const QString &name, qint64 code, ParamStyle style = ParamStyle::Short);
