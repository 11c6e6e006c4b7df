/*
 * Works out what a library or store page shows for a choice of filter, series, folder and
 * subfolder. Both viewOf() overloads end in viewOfList(), which narrows the list step by step and
 * takes each count from the step it belongs to, so that the chips of a level still show the
 * alternatives to the chosen one. Nothing is copied but names and numbers: the entries are
 * pointers into the caller's templates, which must outlive the view.
 */
#include "template_screens/library/library_view.h"

#include "templates/template_series.h"

#include <algorithm>

namespace {

template <class Entry>
using List = QList<const Entry *>;

// With this pair the function templates below can call seriesOf() and groupOf() on either kind of
// entry.
QString seriesOf(const CloudTemplate &entry) { return entry.series; }
QString groupOf(const CloudTemplate &entry) { return entry.group; }

// Any filter other than "favorites" and "recent" lets everything through, as "all" does.
List<Template> filtered(const QList<Template> &templates, const QString &filter) {
    constexpr int mostRecent = 10;
    List<Template> chosen;
    for (const Template &design : templates)
        if (filter != "favorites" || design.isFavorited) chosen << &design;
    if (filter != "recent") return chosen;
    // Stable, so templates with the same time keep their order in the library and the cut after
    // ten doesn't vary between calls.
    std::stable_sort(chosen.begin(), chosen.end(),
                     [](const Template *a, const Template *b) { return a->updatedAt > b->updatedAt; });
    return chosen.first(std::min<qsizetype>(chosen.size(), mostRecent));
}

template <class Entry, class Test>
List<Entry> those(const List<Entry> &templates, Test test) {
    List<Entry> chosen;
    std::copy_if(templates.begin(), templates.end(), std::back_inserter(chosen),
                 [&](const Entry *design) { return test(*design); });
    return chosen;
}

// By name; the empty one is left out.
template <class Entry, class NameOf>
QList<NameCount> counted(const List<Entry> &templates, NameOf nameOf, const QStringList &known = {}) {
    QMap<QString, int> counts;
    // The mere access puts the name in the map with 0, so a known folder without templates is
    // listed too.
    for (const QString &name : known)
        counts[name];
    for (const Entry *design : templates)
        ++counts[nameOf(*design)];
    counts.remove({});
    QList<NameCount> sorted;
    // QMap goes through its keys in order, which is what sorts the names.
    for (auto entry = counts.begin(); entry != counts.end(); ++entry)
        sorted << NameCount{entry.key(), *entry};
    return sorted;
}

template <class Entry>
QString folderOf(const Entry &design) {
    return topFolder(groupOf(design));
}

template <class Entry>
QList<FolderOf<Entry>> foldersOf(const List<Entry> &templates) {
    // The series is part of the key, since two series may each have a folder of the same name and
    // need a card each.
    QMap<std::pair<QString, QString>, FolderOf<Entry>> folders;
    for (const Entry *design : templates) {
        const QString series = seriesOf(*design), name = folderOf(*design);
        if (series.isEmpty() || name.isEmpty()) continue;
        FolderOf<Entry> &folder = folders[{series, name}];
        folder.series = series;
        folder.name = name;
        folder.templates << design;
    }
    return folders.values();
}

template <class Entry>
ViewOf<Entry> viewOfList(const List<Entry> &base, const QMap<QString, QStringList> &groups,
                         const LibraryChoice &choice) {
    const auto isUngrouped = [](const Entry &design) { return groupOf(design).isEmpty(); };
    // The placeholder becomes the empty series that such entries have. The test below must look at
    // choice.series instead, where empty means all: with "__none__" only entries without a series
    // pass, with "" every entry does.
    const QString series = choice.series == LibraryChoice::noSeries ? QString() : choice.series;
    const List<Entry> inSeries =
        choice.series.isEmpty() ? base : those(base, [&](const Entry &design) { return seriesOf(design) == series; });
    const bool isFolder = !choice.folder.isEmpty() && choice.folder != LibraryChoice::noGroup;
    const List<Entry> inFolder =
        isFolder ? those(inSeries, [&](const Entry &design) { return folderOf(design) == choice.folder; })
        : choice.folder.isEmpty() ? inSeries
                                  : those(inSeries, isUngrouped);
    // With the folder 外景 and the subfolder 夜, an entry of the group 外景/夜 passes, while one of
    // plain 外景 has an empty subfolder and drops out.
    const List<Entry> visible = choice.subfolder.isEmpty() ? inFolder : those(inFolder, [&](const Entry &design) {
        return subfolderOf(groupOf(design)) == choice.subfolder;
    });

    QStringList known;
    // Groups are cut to their folders, so 外景/夜 and 外景/日 both lead to the one name 外景.
    for (const QString &group : groups.value(series))
        known << topFolder(group.trimmed());

    ViewOf<Entry> view;
    view.all = int(base.size());
    view.series = counted(base, [](const Entry &design) { return seriesOf(design); });
    view.withoutSeries = int(those(base, [](const Entry &design) { return seriesOf(design).isEmpty(); }).size());
    view.inSeries = int(inSeries.size());
    view.folders = counted(
        inSeries, [](const Entry &design) { return folderOf(design); }, known);
    view.withoutGroup = int(those(inSeries, isUngrouped).size());
    view.inFolder = int(inFolder.size());
    // Counted before the subfolder narrows the list, so the other subfolders stay on offer.
    // Entries right in the folder have no subfolder name and aren't counted.
    if (isFolder) view.subfolders = counted(inFolder, [](const Entry &design) { return subfolderOf(groupOf(design)); });
    view.visible = int(visible.size());
    view.folderCards = foldersOf(visible);
    view.ungrouped = those(visible, isUngrouped);
    // Also filled for the choice of templates without a group, where the folder is the
    // placeholder.
    if (!choice.folder.isEmpty()) view.cards = visible;
    return view;
}

} // namespace

QString topFolder(const QString &group) { return group.section('/', 0, 0); }
// Everything after the first slash: "a/b/c" gives "b/c", and "a" gives an empty string.
QString subfolderOf(const QString &group) { return group.section('/', 1); }

LibraryView viewOf(const QList<Template> &templates, const QMap<QString, QStringList> &groups,
                   const LibraryChoice &choice) {
    return viewOfList(filtered(templates, choice.filter), groups, choice);
}

StoreView viewOf(const QList<const CloudTemplate *> &templates, const LibraryChoice &choice) {
    return viewOfList(templates, {}, choice);
}

// For 7 in all, of which 5 are in A and 2 in none, the counts are 7, 5 and 2. The last chip is
// left out when its count is 0.
QVariantList chipsFor(int all, const QList<NameCount> &names, const QString &rest, int restCount) {
    const auto chip = [](const QString &value, const QString &name, int count) {
        return QVariantMap{{"value", value}, {"name", name}, {"count", count}};
    };
    QVariantList chips{chip({}, {}, all)};
    for (const NameCount &entry : names)
        chips << chip(entry.name, entry.name, entry.count);
    if (restCount > 0) chips << chip(rest, {}, restCount);
    return chips;
}
