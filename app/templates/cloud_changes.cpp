/*
 * Merges the cloud's designs and names into the library without losing the booth's own work. The
 * library remembers each design as the cloud has it, and comparing digests with that memory tells
 * whether somebody edited it here. Installing saves an edited design as a copy before replacing
 * it, and renaming afterwards clears away groups that it emptied.
 */
#include "templates/cloud_changes.h"

#include "templates/built_in_templates.h"
#include "templates/template_json.h"
#include "templates/template_series.h"

#include <algorithm>

namespace {

// The same content gives the same name each time, so installing a bundle again adds no further
// copy of its picture.
QString nameByContent(const TemplateAsset &asset) {
    return QString("%1-%2-%3").arg(asset.id, QString(asset.picture.digest().first(16)), asset.extension);
}

// Whether nobody on this booth has changed it since. Compared as this release reads it: a newer one writes more of each
// design.
bool isAsInCloud(const TemplateLibrary &library, const Template &design) {
    try {
        const Template known = templateFromJson(library.cloudDesigns.value(design.id).toObject());
        return digestOf(known) == digestOf(design);
    } catch (const std::exception &) { // damaged: the booth may have edited it
        return false;
    }
}

} // namespace

void rememberInCloud(TemplateLibrary &library, const Template &design, int version) {
    library.cloudVersions[design.id] = version;
    library.cloudDesigns[design.id] = templateToJson(design);
}

QString installBundle(TemplateLibrary &library, TemplateBundle bundle, const CloudTemplate &entry,
                      const QStringList &knownPrinters) {
    Template &design = bundle.design;
    design.series = entry.series;
    design.group = entry.group;
    // Points into library.templates, and the append below may move those elements. Whatever is
    // needed from it has to be read before then.
    const Template *const mine = findById(library.templates, design.id);
    design.isFavorited = mine && mine->isFavorited;
    design.printerProfileIds = knownPrinterProfileIds(mine ? *mine : design, knownPrinters);
    QString keptAs;
    // Of those that an earlier release installed nobody knows whether they were edited: each stays once, too.
    if (mine && !isAsInCloud(library, *mine) && !isAsBuiltIn(*mine)) {
        Template own = *mine;
        // The end of the old id stays readable: a copy of tpl-001 ends in -001.
        own.id = newTemplateId() + "-" + mine->id.right(3);
        own.name += " 副本";
        keptAs = own.name;
        library.templates << own;
    }

    for (TemplateAsset asset : std::as_const(bundle.assets)) {
        const TemplateAsset *const kept = findById(library.assets, asset.id);
        // The name is taken by another picture, so the new one gets a name of its own and the
        // elements of the incoming design are pointed at it. This has to happen before the design
        // is kept.
        if (kept && kept->picture != asset.picture) {
            const QString name = nameByContent(asset);
            for (TemplateElement &element : design.elements)
                if (element.assetPath == asset.id) element.assetPath = name;
            asset.id = name;
        }
        library.keep(asset);
    }
    library.keep(design);
    library.addSeries(entry.series);
    library.addGroup(entry.series, entry.group);
    // Remembers the design with its new series, group and picture names. Remembered as it arrived,
    // it would look edited at the next install.
    rememberInCloud(library, design, bundle.version);
    return keptAs;
}

int applyCloudNaming(TemplateLibrary &library, const QList<CloudTemplate> &cloud) {
    QMap<QString, std::pair<QString, QString>> names; // series and group
    for (const CloudTemplate &entry : cloud)
        names[entry.id] = {entry.series, entry.group};

    int changed = 0;
    // Series and group that a template is about to leave, noted before they are overwritten.
    QList<std::pair<QString, QString>> left;
    for (Template &design : library.templates) {
        const auto name = names.constFind(design.id);
        // Templates that the cloud doesn't list keep their names.
        if (name == names.constEnd() || matchesSeriesAndGroup(design, *name)) continue;
        if (const QString group = groupOf(design); !group.isEmpty()) left << std::pair(seriesOf(design), group);
        design.series = name->first;
        design.group = name->second;
        ++changed;
    }
    if (changed == 0) return 0;

    for (const CloudTemplate &entry : cloud)
        library.addSeries(entry.series);
    // Runs after all templates have moved, as one group may lose several of them. Just the groups
    // left here are candidates, so one that was empty all along stays.
    for (const auto &place : left) {
        const bool isEmpty = std::none_of(library.templates.begin(), library.templates.end(),
                                          [&](const Template &t) { return matchesSeriesAndGroup(t, place); });
        if (isEmpty && library.groups.contains(place.first)) library.groups[place.first].removeOne(place.second);
    }
    for (const Template &design : library.templates)
        library.addGroup(seriesOf(design), groupOf(design));
    return changed;
}
