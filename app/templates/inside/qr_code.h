#pragma once

#include <QImage>

// One pixel a module, black on white, with the quiet border that scanners need. Null if no code can hold the text.
QImage qrCode(const QString &text);
