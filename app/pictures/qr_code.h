#pragma once

#include <QImage>

// How much of a code may be covered or worn before it can't be read any more. A stronger one has smaller modules.
enum class QrStrength { Screen, Print };

// One pixel a module, black on white, with the quiet border that scanners need. Null if no code can hold the text.
QImage qrCode(const QString &text, QrStrength strength = QrStrength::Print);
