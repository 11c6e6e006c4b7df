/*
 * Renames and removes series and groups in the library it is given, without saving anything. The
 * list of names changes first, then the templates whose trimmed names match follow.
 */
#include "templates/template_series.h"

namespace {

// The new name takes the old one's place, or goes if it is there already.
void renameIn(QStringList &names, const QString &from, const QString &to) {
    // With A, B, C in the list, A renamed to D gives D, B, C, and A renamed to B gives B, C. An
    // unknown old name just adds the new one.
    if (names.contains(to))
        names.removeAll(from);
    else if (const qsizetype place = names.indexOf(from); place >= 0)
        names[place] = to;
    else
        names << to;
}

} // namespace

QString seriesOf(const Template &design) { return design.series.value_or(QString()).trimmed(); }
QString groupOf(const Template &design) { return design.group.value_or(QString()).trimmed(); }
bool matchesSeriesAndGroup(const Template &design, const std::pair<QString, QString> &place) {
    return seriesOf(design) == place.first && groupOf(design) == place.second;
}

void renameSeries(TemplateLibrary &library, const QString &from, const QString &wish) {
    const QString to = wish.trimmed();
    // An unchanged name must stop here: renameIn() would find it in the list and remove it.
    if (to.isEmpty() || to == from) return;
    // Has to come before addGroup(), which would otherwise put the new series at the end instead
    // of in the old one's place. Groups that both series have are merged.
    renameIn(library.series, from, to);
    for (const QString &group : library.groups.take(from))
        library.addGroup(to, group);
    for (Template &design : library.templates)
        if (seriesOf(design) == from) design.series = to;
}

void deleteSeries(TemplateLibrary &library, const QString &series) {
    library.series.removeAll(series);
    library.groups.remove(series);
    for (Template &design : library.templates)
        if (seriesOf(design) == series) design.series = design.group = QString();
}

void renameGroup(TemplateLibrary &library, const QString &series, const QString &from, const QString &wish) {
    const QString to = wish.trimmed();
    if (to.isEmpty() || to == from) return;
    renameIn(library.groups[series], from, to);
    // The series is compared too, since another one may have a group of the same name.
    for (Template &design : library.templates)
        if (seriesOf(design) == series && groupOf(design) == from) design.group = to;
}

void deleteGroup(TemplateLibrary &library, const QString &series, const QString &group) {
    // Asked first because operator[] would create an entry for an unknown series.
    if (library.groups.contains(series)) library.groups[series].removeAll(group);
    for (Template &design : library.templates)
        if (seriesOf(design) == series && groupOf(design) == group) design.group = QString();
}
