#pragma once

#include <QtGlobal>
#include <optional>

// The code that an EOS camera has for a setting, behind the several that callers use; nothing if it has none.
std::optional<quint32> toEosPropertyCode(quint32 code);
