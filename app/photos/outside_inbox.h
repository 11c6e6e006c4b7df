#pragma once

#include <QString>

inline constexpr const char *folderTaken = "folder_taken"; // the Problem's code: something else lives there

// Whatever comes into the photographers' inbox is printed, so the booth's own photos must never be kept in there.
// Throws a Problem for the operator if the folder is an inbox or lies in one. Blocking; it makes nothing.
void checkOutsideInbox(const QString &folder);
