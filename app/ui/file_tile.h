#pragma once

#include <QHash>

// What a FileTile shows: the roles of the lists that give it its files.
namespace file_tile {

enum Role { Name = Qt::UserRole, Details, IsFolder, Thumbnail, Chosen };

inline QHash<int, QByteArray> roleNames() {
    return {{Name, "name"}, {Details, "details"}, {IsFolder, "isFolder"}, {Thumbnail, "thumbnail"}, {Chosen, "chosen"}};
}

} // namespace file_tile
