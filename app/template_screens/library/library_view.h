#pragma once

#include "templates/cloud_template.h"
#include "templates/template.h"

#include <QMap>
#include <QVariant>

// What the operator looks for among templates, in the library or in the cloud. The two underlined names stand for
// templates without a series or group; a group "外景/夜" is the part 夜 of the folder 外景.
struct LibraryChoice {
    static constexpr const char *noSeries = "__none__", *noGroup = "__ungrouped";

    QString filter = "all";            // "all", "favorites" or "recent"
    QString series, folder, subfolder; // empty: all
};

struct NameCount {
    QString name;
    int count = 0;
    bool operator==(const NameCount &) const = default;
};

template <class Entry>
struct FolderOf {
    QString series, name;
    QList<const Entry *> templates;
};

// What a page shows of them. It points into the list of templates.
template <class Entry>
struct ViewOf {
    int all = 0;             // that pass the filter
    QList<NameCount> series; // with the number of their templates
    int withoutSeries = 0;
    int inSeries = 0;         // templates of the chosen series
    QList<NameCount> folders; // of the chosen series
    int withoutGroup = 0;
    int inFolder = 0;
    QList<NameCount> subfolders; // of the chosen folder

    int visible = 0;
    QList<FolderOf<Entry>> folderCards;
    QList<const Entry *> ungrouped, cards; // `cards` are those of the chosen folder
};

using TemplateFolder = FolderOf<Template>;
using LibraryView = ViewOf<Template>;
using StoreView = ViewOf<CloudTemplate>;

// `groups` are the ones that the library knows for a series, even without templates.
LibraryView viewOf(const QList<Template> &templates, const QMap<QString, QStringList> &groups,
                   const LibraryChoice &choice);
StoreView viewOf(const QList<const CloudTemplate *> &templates, const LibraryChoice &choice);

QString topFolder(const QString &group);
QString subfolderOf(const QString &group);

// For a ChipRow, of {value, name, count}: the first one is for all, the last one for the rest. The page has their
// names.
QVariantList chipsFor(int all, const QList<NameCount> &names, const QString &rest = {}, int restCount = 0);
