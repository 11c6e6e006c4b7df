/*
 * Translates between the texts in the preferences and a TemplateLibrary in memory. readLibrary()
 * parses entry by entry, so a damaged one lands in an unreadable list while the rest still load,
 * and it then adds the series and groups that the templates name. libraryDifference() goes the
 * other way: it compares two states field by field and puts the unreadable entries back whenever
 * it rewrites their list. The keep() and add functions make the edits that lie between two such
 * states.
 */
#include "templates/template_library.h"

#include "base/json.h"
#include "templates/built_in_templates.h"
#include "templates/template_json.h"

#include <algorithm>

namespace {

Template readTemplate(const QByteArray &text) {
    const std::optional<QJsonObject> object = json::parseObject(text);
    // Throwing marks the entry as unreadable: readEntries() catches this just as it catches what
    // templateFromJson() throws.
    if (!object) throw std::runtime_error("not a JSON object");
    return templateFromJson(*object);
}

QByteArray writeTemplate(const Template &design) { return json::compact(templateToJson(design)); }

// The readable entries; the others go to `unreadable` as they are.
template <class T>
QList<T> readEntries(const std::optional<QStringList> &texts, const QString &kind,
                     const std::function<T(const QByteArray &)> &read, QStringList &unreadable, QStringList &log) {
    QList<T> entries;
    // A list that was not stored counts as zero entries, so nothing is read or logged for it.
    const qsizetype count = texts ? texts->size() : 0;
    for (qsizetype i = 0; i < count; ++i) {
        try {
            entries << read(texts->at(i).toUtf8());
        } catch (const std::exception &error) {
            // The text stays as it was stored, since writeEntries() puts it back. The log counts
            // from 1: a damaged first entry of five is reported as 1/5.
            unreadable << texts->at(i);
            log << QString("第 %1/%2 条%3损坏，已跳过: %4").arg(i + 1).arg(count).arg(kind, error.what());
        }
    }
    return entries;
}

void readGroups(const QJsonObject &table, TemplateLibrary &library) {
    for (auto entry = table.begin(); entry != table.end(); ++entry) {
        // Keys that differ only in the blanks around them, such as "A" and " A", end up in one
        // list.
        const QString series = entry.key().trimmed();
        if (series.isEmpty()) continue;
        for (const QJsonValue &group : entry->toArray())
            library.groups[series] << group.toVariant().toString().trimmed();
        // Blank names and values without a text form have become empty strings above and go here.
        // The lookup also creates the entry, so a series without groups stays in the table.
        library.groups[series].removeAll(QString());
    }
}

template <class T>
QStringList writeEntries(const QList<T> &entries, const std::function<QByteArray(const T &)> &write,
                         const QStringList &unreadable) {
    QStringList texts;
    for (const T &entry : entries)
        texts << write(entry);
    // Unreadable entries go to the end: a stored list of A, a damaged one and B is written back as
    // A, B and the damaged one.
    return texts + unreadable;
}

template <class T>
void keepIn(QList<T> &entries, const T &entry) {
    const auto old = std::find_if(entries.begin(), entries.end(), [&](const T &e) { return e.id == entry.id; });
    if (old == entries.end())
        entries << entry;
    else
        *old = entry;
}

} // namespace

void TemplateLibrary::keep(const Template &design) { keepIn(templates, design); }
void TemplateLibrary::keep(const TemplateAsset &asset) { keepIn(assets, asset); }

void TemplateLibrary::addSeries(const QString &name) {
    if (const QString plain = name.trimmed(); !plain.isEmpty() && !series.contains(plain)) series << plain;
}

void TemplateLibrary::addGroup(const QString &inSeries, const QString &group) {
    const QString plainSeries = inSeries.trimmed(), plain = group.trimmed();
    if (plainSeries.isEmpty() || plain.isEmpty()) return;
    // A group brings its series along, so `groups` gets no key here that `series` lacks.
    addSeries(plainSeries);
    if (QStringList &names = groups[plainSeries]; !names.contains(plain)) names << plain;
}

TemplateLibrary readLibrary(const StoredLibrary &stored, const AssetFiles &files, QStringList &log) {
    TemplateLibrary library;
    // A stored but empty list is not the same as none: it gives the layered sample alone, not the
    // built-in templates.
    if (stored.templates) {
        library.templates =
            readEntries<Template>(stored.templates, "模板", readTemplate, library.unreadableTemplates, log);
        // Only readable templates are searched, so a damaged sample counts as missing and gets a
        // fresh one beside it.
        const bool hasSample = std::any_of(library.templates.begin(), library.templates.end(),
                                           [](const Template &t) { return t.id == "tpl-test-layers"; });
        if (!hasSample) library.templates << buildLayeredSampleTemplate();
    } else {
        library.templates = buildDefaultTemplates();
    }
    library.assets = readEntries<TemplateAsset>(
        stored.assets, "素材", [&](const QByteArray &entry) { return files.load(entry); }, library.unreadableAssets,
        log);
    library.series = stored.series.value_or(QStringList());
    readGroups(stored.groups, library);
    // JSON numbers are doubles; a value that is no number becomes version 0.
    for (auto entry = stored.cloudVersions.begin(); entry != stored.cloudVersions.end(); ++entry)
        library.cloudVersions[entry.key()] = int(entry->toDouble());
    library.cloudDesigns = stored.cloudDesigns;
    // Comes after the stored names, which thus keep their order; names known only from templates
    // follow them. When the series list is lost, this rebuilds it.
    for (const Template &design : library.templates) {
        library.addSeries(design.series.value_or(QString()));
        library.addGroup(design.series.value_or(QString()), design.group.value_or(QString()));
    }
    return library;
}

PreferencesStore::Changes libraryDifference(const TemplateLibrary &before, const TemplateLibrary &after) {
    PreferencesStore::Changes changes;
    // Only the readable templates are compared, so a difference in the unreadable ones alone
    // writes nothing.
    if (before.templates != after.templates)
        changes["pb_templates"] = writeEntries<Template>(after.templates, writeTemplate, after.unreadableTemplates);
    if (before.assets != after.assets)
        changes["pb_template_assets"] =
            writeEntries<TemplateAsset>(after.assets, AssetFiles::entryOf, after.unreadableAssets);
    if (before.series != after.series) changes["pb_template_series"] = after.series;
    // Tables are written whole, not as single edits: a key that is gone from `after` is thereby
    // gone from the stored text as well.
    if (before.groups != after.groups) {
        QJsonObject table;
        for (auto entry = after.groups.begin(); entry != after.groups.end(); ++entry)
            table[entry.key()] = QJsonArray::fromStringList(*entry);
        changes["pb_template_groups"] = QString(json::compact(table));
    }
    if (before.cloudVersions != after.cloudVersions) {
        QJsonObject table;
        for (auto entry = after.cloudVersions.begin(); entry != after.cloudVersions.end(); ++entry)
            table[entry.key()] = *entry;
        changes["pb_cloud_tpl_versions"] = QString(json::compact(table));
    }
    if (before.cloudDesigns != after.cloudDesigns)
        changes["pb_cloud_tpl_designs"] = QString(json::compact(after.cloudDesigns));
    return changes;
}
