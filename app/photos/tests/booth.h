/*
 * Builds the services of a booth in one folder and turns their asynchronous calls into blocking
 * ones for the tests. The members are made in the order of their declaration, and the later ones
 * take the earlier ones as arguments, so they can't be reordered freely.
 */
#pragma once

#include "base/wait.h"
#include "events/event_of_today.h"
#include "events/shot_counter.h"
#include "photos/composite_store.h"

// All services of the room below one folder, as the application makes them.
struct Booth {
    // With different preferences files, two booths can work on the same folder and still have
    // settings of their own.
    explicit Booth(const QString &folder, const QString &preferencesFile = "preferences.sqlite",
                   std::chrono::milliseconds diskPatience = std::chrono::seconds(10))
        : folder(folder), preferences(folder + "/" + preferencesFile), diskPatience(diskPatience) {
        async::wait(config.load());
        async::wait(events.load());
    }
    // Runs before the members are destroyed, while unfinished work can still use them.
    ~Booth() { async::finishAll(std::chrono::seconds(10)); }

    QString folder;
    PreferencesStore preferences;
    std::chrono::milliseconds diskPatience;
    AppConfig config{preferences};
    EventService events{preferences, folder};
    EventFolders folders{config, preferences, events, folder, diskPatience};
    EventOfToday today{events, folders};
    // The roots are asked for at each call, so setRoot() takes effect later too. The lambda holds
    // this, so a Booth must stay where it was made.
    PhotoNumbering numbering{folder, config, [this] { return folders.photoRoots(); }, diskPatience};
    PhotoArchive archive{folders, numbering};
    ShotCounter shots{events, folders, archive};
    CompositeStore composites{events, folders, numbering, folder};

    Event add(const QString &name) {
        Event wish;
        wish.name = name;
        return async::wait(events.create(wish));
    }
    void setRoot(const QString &path) {
        async::wait(config.change([path](Settings &settings) { settings.storageRoot = path; }));
    }
    PhotoGroup start(const Event &event) { return async::wait(archive.startGroup({event.id, event.name})); }
    SavedPhoto save(const PhotoGroup &group, const QByteArray &content, int index = 1,
                    PhotoKind kind = PhotoKind::Original) {
        return async::wait(archive.save(group, {.content = content, .kind = kind, .index = index}));
    }
};
