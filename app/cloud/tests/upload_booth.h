#pragma once

#include "cloud/tests/store_booth.h"
#include "cloud/uploads/upload_backfill.h"
#include "cloud/uploads/upload_watch.h"

#include <QCryptographicHash>

// From now on booths find this server and its storage, and no keyring, least of all the developer's own.
inline void useServer(const MakerServer &server) {
    qputenv("BOOTH_SERVER", server.address().toUtf8());
    qputenv("BOOTH_STORAGE", server.storage().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
}

// A signed-in booth that takes photos and brings them to its store's album.
struct UploadBooth : StoreBooth {
    UploadBooth(const MakerServer &server, const QString &folder) : StoreBooth(server, folder) { start(); }
    UploadBooth(const MakerServer &server, const QString &folder, const QString &phone, const QString &password)
        : StoreBooth(server, folder, phone, password) {
        start();
    }
    ~UploadBooth() { end(); }

    PhotoGroup guest(const Event &event) { return async::wait(archive.startGroup({event.id, event.name})); }
    QString shoot(const PhotoGroup &group, const QByteArray &content, int index = 1) {
        const NewPhoto photo{.content = content, .kind = PhotoKind::Beauty, .index = index};
        return async::wait(archive.save(group, photo)).path;
    }

    // What the storage should have in the end: the places of all photos and their digests.
    QMap<QString, QString> expected(const QList<PhotoKind> &kinds = {PhotoKind::Composed, PhotoKind::Beauty}) {
        QMap<QString, QString> digests;
        const EventFolders::Album album = async::wait(folders.album({}));
        for (const AlbumFolder &folder : album.folders)
            for (const FoundPhoto &photo : photosIn(folder.path, kinds))
                digests[uploadKey(*batchOfPhoto(photo.path), photoKindKey(photo.kind), photo.path)] =
                    QCryptographicHash::hash(readFile(photo.path), QCryptographicHash::Md5).toHex();
        return digests;
    }

    EventFolders folders{config, preferences, events, folder};
    PhotoNumbering numbering{folder, config, [this] { return folders.photoRoots(); }};
    PhotoArchive archive{folders, numbering};
    ObjectStorage storage{api, http};
    CloudUpload uploads{storage, api, config, events, owners, folder};
    UploadWatch watch{uploads, storage, api};
    UploadBackfill backfill{uploads, folders, storage, api, config};

private:
    void start() {
        archive.setStoreBooths([this] { return StoreBooths{api.machineId(), machine.storeMachines()}; });
        async::wait(config.change([this](Settings &settings) { settings.storageRoot = folder + "/photos"; }));
        archive.setUploadSink(&uploads);
        async::wait(uploads.restore());
    }
};

// What lies in the storage, except for the groups' manifests and pages.
inline QMap<QString, QString> photosIn(MakerServer &server) {
    QMap<QString, QString> digests;
    const QJsonObject objects = server.call({"objects", "events/"}).toObject();
    for (auto object = objects.begin(); object != objects.end(); ++object)
        if (object.key().count('/') == 3) digests[object.key()] = object->toString();
    return digests;
}
