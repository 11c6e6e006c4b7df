#pragma once

#include "templates/template.h"

#include <QMap>

// What the operator looks for in the library. The two underlined names stand for templates without a series or group;
// a group "外景/夜" is the part 夜 of the folder 外景.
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

struct TemplateFolder {
    QString series, name;
    QList<const Template *> templates;
};

// What the page shows of it. It points into the list of templates.
struct LibraryView {
    int all = 0;             // that pass the filter
    QList<NameCount> series; // with the number of their templates
    int withoutSeries = 0;
    int inSeries = 0;         // templates of the chosen series
    QList<NameCount> folders; // of the chosen series
    int withoutGroup = 0;
    int inFolder = 0;
    QList<NameCount> subfolders; // of the chosen folder

    int visible = 0;
    QList<TemplateFolder> folderCards;
    QList<const Template *> ungrouped, cards; // `cards` are those of the chosen folder
};

// `groups` are the ones that the library knows for a series, even without templates.
LibraryView viewOf(const QList<Template> &templates, const QMap<QString, QStringList> &groups,
                   const LibraryChoice &choice);

QString topFolder(const QString &group);
QString subfolderOf(const QString &group);
