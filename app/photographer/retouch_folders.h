#pragma once

#include <QString>

// A retouching program gets the photos in one folder and brings them back in another. Throws a Problem for the operator
// if the two can't be kept apart, from each other or from the inbox. Blocking; it makes nothing.
void checkRetouchFolders(const QString &handedOut, const QString &returned, const QString &inbox = {});
