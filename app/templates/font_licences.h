#pragma once

#include "templates/font_entry.h"

// Where the fonts in use come from and what may be done with them, for people to read.
QString fontLicences(const QList<FontEntry> &fonts);
