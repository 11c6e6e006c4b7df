/*
 * Builds a booth for tests and benchmarks, with settings, events, the photo archive and the album,
 * all below one folder. The constructor loads and sets up, but the album runs only once the caller
 * starts it, and get needs it running to have a port to ask. The helpers wait for their results,
 * so tests read as plain steps.
 */
#pragma once

#include "base/wait.h"
#include "cloud/album/cloud_album.h"
#include "platform/http_client/http_client.h"

// A booth in a folder of its own whose album runs on any free port.
struct AlbumBooth {
    explicit AlbumBooth(const QString &folder) : folder(folder) {
        async::wait(config.load());
        async::wait(events.load());
        async::wait(config.change([folder](Settings &settings) {
            settings.cloudPort = 0;
            settings.storageRoot = folder + "/photos";
        }));
    }
    ~AlbumBooth() {
        // The album ends first, then the client, and work still under way gets up to ten seconds,
        // all while the members exist.
        async::wait(album.stop());
        http.close();
        async::finishAll(std::chrono::seconds(10));
    }

    Event add(const QString &name) {
        Event wish;
        wish.name = name;
        return async::wait(events.create(wish));
    }
    PhotoGroup start(const Event &event) { return async::wait(archive.startGroup({event.id, event.name})); }
    SavedPhoto save(const PhotoGroup &group, const QByteArray &content, PhotoKind kind = PhotoKind::Original) {
        return async::wait(archive.save(group, {.content = content, .kind = kind}));
    }
    HttpAnswer get(const QString &path) {
        HttpRequest request;
        // Strict, so that a malformed path isn't quietly repaired before the album sees it.
        request.address = QUrl(QString("http://127.0.0.1:%1%2").arg(album.port()).arg(path), QUrl::StrictMode);
        return async::wait(http.send(request));
    }

    const QString folder;
    // Later members are built from earlier ones, so the order of declaration has to stay.
    PreferencesStore preferences{folder + "/preferences.sqlite"};
    AppConfig config{preferences};
    EventService events{preferences, folder};
    EventFolders folders{config, preferences, events, folder};
    PhotoNumbering numbering{folder, config, [this] { return folders.photoRoots(); }};
    PhotoArchive archive{folders, numbering};
    HttpClient http;
    CloudAlbum album{{config, events, folders, archive}, folder + "/thumbnails", folder + "/tools"};
};
