#pragma once

#include <QByteArray>
#include <QString>

// People who were cut out of their background stand in the template's scene. JPEGs, and with them the engine, know them
// on white only: this takes the white away again from a retouched photo whose original was transparent, and makes it a
// PNG. Any other stays as it is. Blocking.
QByteArray cutOutLike(const QByteArray &original, const QByteArray &retouched);

// The same for a photo's file. The new one gets its format's ending behind `stem`, and tells where it is.
QString writeRetouched(const QString &original, const QByteArray &retouched, const QString &stem);
