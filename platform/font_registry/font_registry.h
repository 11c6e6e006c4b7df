#pragma once

#include <QString>

// Lets Qt draw the font in this file under a family name of our choice, which need not be the one inside. Any thread
// may call it. False if there is no such font.
bool registerFont(const QString &file, const QString &family);

// The same for a font that anybody may have made: the name inside it never reaches Qt, where it might stand for a font
// of the booth's own.
bool registerFontAs(const QString &file, const QString &family);
