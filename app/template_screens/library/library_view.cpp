#include "template_screens/library/library_view.h"

#include "templates/template_series.h"

#include <algorithm>

namespace {

using Templates = QList<const Template *>;

Templates filtered(const QList<Template> &templates, const QString &filter) {
    constexpr int mostRecent = 10;
    Templates chosen;
    for (const Template &design : templates)
        if (filter != "favorites" || design.isFavorited) chosen << &design;
    if (filter != "recent") return chosen;
    std::stable_sort(chosen.begin(), chosen.end(),
                     [](const Template *a, const Template *b) { return a->updatedAt > b->updatedAt; });
    return chosen.first(std::min<qsizetype>(chosen.size(), mostRecent));
}

template <class Test>
Templates those(const Templates &templates, Test test) {
    Templates chosen;
    std::copy_if(templates.begin(), templates.end(), std::back_inserter(chosen),
                 [&](const Template *design) { return test(*design); });
    return chosen;
}

// By name; the empty one is left out.
template <class NameOf>
QList<NameCount> counted(const Templates &templates, NameOf nameOf, const QStringList &known = {}) {
    QMap<QString, int> counts;
    for (const QString &name : known)
        counts[name];
    for (const Template *design : templates)
        ++counts[nameOf(*design)];
    counts.remove({});
    QList<NameCount> sorted;
    for (auto entry = counts.begin(); entry != counts.end(); ++entry)
        sorted << NameCount{entry.key(), *entry};
    return sorted;
}

QString folderOf(const Template &design) { return topFolder(groupOf(design)); }

QList<TemplateFolder> foldersOf(const Templates &templates) {
    QMap<std::pair<QString, QString>, TemplateFolder> folders;
    for (const Template *design : templates) {
        const QString series = seriesOf(*design), name = folderOf(*design);
        if (series.isEmpty() || name.isEmpty()) continue;
        TemplateFolder &folder = folders[{series, name}];
        folder.series = series;
        folder.name = name;
        folder.templates << design;
    }
    return folders.values();
}

} // namespace

QString topFolder(const QString &group) { return group.section('/', 0, 0); }
QString subfolderOf(const QString &group) { return group.section('/', 1); }

LibraryView viewOf(const QList<Template> &templates, const QMap<QString, QStringList> &groups,
                   const LibraryChoice &choice) {
    const auto isUngrouped = [](const Template &design) { return groupOf(design).isEmpty(); };
    const Templates base = filtered(templates, choice.filter);
    const QString series = choice.series == LibraryChoice::noSeries ? QString() : choice.series;
    const Templates inSeries =
        choice.series.isEmpty() ? base : those(base, [&](const auto &design) { return seriesOf(design) == series; });
    const bool isFolder = !choice.folder.isEmpty() && choice.folder != LibraryChoice::noGroup;
    const Templates inFolder =
        isFolder ? those(inSeries, [&](const auto &design) { return folderOf(design) == choice.folder; })
        : choice.folder.isEmpty() ? inSeries
                                  : those(inSeries, isUngrouped);
    const Templates visible = choice.subfolder.isEmpty() ? inFolder : those(inFolder, [&](const auto &design) {
        return subfolderOf(groupOf(design)) == choice.subfolder;
    });

    QStringList known;
    for (const QString &group : groups.value(series))
        known << topFolder(group.trimmed());

    LibraryView view;
    view.all = int(base.size());
    view.series = counted(base, seriesOf);
    view.withoutSeries = int(those(base, [](const auto &design) { return seriesOf(design).isEmpty(); }).size());
    view.inSeries = int(inSeries.size());
    view.folders = counted(inSeries, folderOf, known);
    view.withoutGroup = int(those(inSeries, isUngrouped).size());
    view.inFolder = int(inFolder.size());
    if (isFolder) view.subfolders = counted(inFolder, [](const auto &design) { return subfolderOf(groupOf(design)); });
    view.visible = int(visible.size());
    view.folderCards = foldersOf(visible);
    view.ungrouped = those(visible, isUngrouped);
    if (!choice.folder.isEmpty()) view.cards = visible;
    return view;
}
