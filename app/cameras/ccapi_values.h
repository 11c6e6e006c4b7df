#pragma once

#include <QString>
#include <optional>

// The settings of Canon's bodies on the Wi-Fi: their names and words there, and the codes that stand for them here.
// These codes are a scale of their own, not that of the same settings on the cable.
namespace ccapi {

enum Property : quint32 { whiteBalance = 0x106, iso = 0x402, aperture = 0x405, shutterSpeed = 0x406 };
constexpr int automatic = -1; // as ISO

QString nameOf(quint32 property); // empty: it has no such setting
quint32 propertyOf(const QString &name);
std::optional<int> codeOf(quint32 property, QString word);
std::optional<QString> wordFor(quint32 property, qint64 code);

} // namespace ccapi
