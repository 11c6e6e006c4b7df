#pragma once

#include <QByteArray>

// People who were cut out of their background stand in the template's scene. JPEGs, and with them the engine, know them
// on white only: this takes the white away again from a retouched photo whose original was transparent, and makes it a
// PNG. Any other stays as it is. Blocking.
QByteArray cutOutLike(const QByteArray &original, const QByteArray &retouched);
