#pragma once

#include "platform/preferences/preferences_store.h"
#include "templates/asset_files.h"
#include "templates/template.h"

#include <algorithm>

// All that the booth keeps about templates, and how it lies in the preferences.
struct TemplateLibrary {
    QList<Template> templates;
    QList<TemplateAsset> assets;
    QStringList series;
    QMap<QString, QStringList> groups; // by series
    QMap<QString, int> cloudVersions;  // of the templates that came from the maker's server, by id
    QJsonObject cloudDesigns;          // these as they are there, by id

    // Entries that this version can't read. They are written back as they were.
    QStringList unreadableTemplates, unreadableAssets;

    // Names without blanks around them; an empty one means none.
    void addSeries(const QString &name);
    void addGroup(const QString &series, const QString &group);

    // In the place of the one with the same id, or at the end.
    void keep(const Template &design);
    void keep(const TemplateAsset &asset);

    bool operator==(const TemplateLibrary &) const = default;
};

// A template or an asset in a list of them; null: there is none with this id.
template <class T>
const T *findById(const QList<T> &list, const QString &id) {
    const auto found = std::find_if(list.begin(), list.end(), [&](const T &entry) { return entry.id == id; });
    return found == list.end() ? nullptr : &*found;
}

struct StoredLibrary {
    std::optional<QStringList> templates, assets, series;
    QJsonObject groups;        // lists of names, by series
    QJsonObject cloudVersions; // numbers, by template
    QJsonObject cloudDesigns;  // by template
};

// Never fails: what is damaged costs only itself and gives a line for the log. Without any stored list the built-in
// templates come; the layered sample comes back whenever it is missing.
TemplateLibrary readLibrary(const StoredLibrary &stored, const AssetFiles &files, QStringList &log);

// The keys that differ between two states, with their new values. The pictures are kept already.
PreferencesStore::Changes libraryDifference(const TemplateLibrary &before, const TemplateLibrary &after);
