#pragma once

#include "cloud/core/vendor_api.h"

// An event's photos in the cloud, as the store's people see them.
struct WorkspaceAlbum {
    struct Photo {
        QString key;
        QString picture; // its path at the server
    };
    QString eventId, eventName;
    int photoCount = 0;
    QList<Photo> photos; // only of an album that was opened
};

// What the operator can do with these albums directly. Photos of the booth come there by CloudUpload.
class WorkspaceAlbums {
public:
    explicit WorkspaceAlbums(VendorApi &api) : api_(api) {}

    QCoro::Task<QList<WorkspaceAlbum>> list();
    QCoro::Task<WorkspaceAlbum> open(QString eventId);
    QCoro::Task<> remove(QString eventId, QStringList keys);
    QCoro::Task<> add(QString eventId, QByteArray image);
    QCoro::Task<QByteArray> picture(WorkspaceAlbum::Photo photo);

private:
    VendorApi &api_;
};
