/*
 * Lists the templates with exactly one photo slot by series and group, as rows of two. update()
 * builds groups_ from the service and lays rows_ out over them; a row holds its group's place and
 * the place of its first template in it, so the two lists must change together. Opening or closing
 * a group adds or removes just its further rows. The chosen ids come from outside through
 * setChosen() and affect the counts, and whether a new group starts open.
 */
#include "event_screens/single_shot_templates.h"

#include "templates/template_series.h"

namespace {

enum Role { IsHeading = Qt::UserRole, Label, Count, Chosen, IsOpen, Designs };

constexpr int inRow = 2;

// Gives "series · group", the series alone if there is no group, and an empty label without a
// series, even if a group is set.
QString labelOf(const Template &design) {
    const QString series = seriesOf(design), group = groupOf(design);
    return series.isEmpty() || group.isEmpty() ? series : series + " · " + group;
}

} // namespace

SingleShotTemplates::SingleShotTemplates(TemplateService &templates, const QStringList &chosen)
    : templates_(templates), chosen_(chosen) {
    connect(&templates_, &TemplateService::changed, this, &SingleShotTemplates::update);
    update();
}

// Groups that were here before stay as they were opened.
void SingleShotTemplates::update() {
    QList<Group> groups;
    for (const Template &design : templates_.templates()) {
        if (photoSlotCount(design.elements) != 1) continue;
        const QString label = labelOf(design);
        const auto isThis = [&](const Group &group) { return group.label == label; };
        const auto known = std::find_if(groups.begin(), groups.end(), isThis);
        // The reference holds only until the next emplaceBack, which may move the groups; each
        // turn of the loop takes a new one.
        Group &group = known == groups.end() ? groups.emplaceBack(Group{label}) : *known;
        group.ids << design.id;
    }
    beginResetModel();
    rows_.clear();
    for (int i = 0; i < groups.size(); ++i) {
        Group &group = groups[i];
        const auto isThis = [&](const Group &other) { return other.label == group.label; };
        const auto before = std::find_if(groups_.begin(), groups_.end(), isThis);
        // groups_ still holds the former groups here, which is why it is replaced only after this
        // loop. A new group starts open if there are at most three groups or one of its templates
        // is chosen.
        group.isOpen = before == groups_.end() ? groups.size() <= 3 || chosenIn(group) > 0 : before->isOpen;
        // The first row is made even for a closed group, as it carries the heading. Five templates
        // give rows starting at 0, 2 and 4 when open, and only 0 when closed.
        for (int first = 0; first == 0 || (group.isOpen && first < group.ids.size()); first += inRow)
            rows_ << Row{i, first};
    }
    groups_ = groups;
    endResetModel();
    emit changed();
}

int SingleShotTemplates::count() const {
    return std::accumulate(groups_.begin(), groups_.end(), 0,
                           [](int sum, const Group &group) { return sum + int(group.ids.size()); });
}

int SingleShotTemplates::chosenIn(const Group &group) const {
    return int(
        std::count_if(group.ids.begin(), group.ids.end(), [this](const QString &id) { return chosen_.contains(id); }));
}

void SingleShotTemplates::setChosen(const QStringList &ids) {
    if (std::exchange(chosen_, ids) == ids) return;
    // Only the numbers of chosen templates change; groups stay open or closed as they are. The
    // check for rows avoids a range ending at -1.
    if (!rows_.isEmpty()) emit dataChanged(index(0), index(rowCount() - 1), {Chosen});
}

// The row must be the first of its group, because the others are inserted or removed right below
// it.
void SingleShotTemplates::toggleGroup(int row) {
    if (row < 0 || row >= rows_.size()) return;
    const int place = rows_[row].group;
    Group &group = groups_[place];
    // Five templates give (5 - 1) / 2 = 2 further rows; one or two give none, and then only the
    // flag and the first row's designs change.
    const int more = int(group.ids.size() - 1) / inRow; // rows beside the first one
    group.isOpen = !group.isOpen;
    if (more > 0 && group.isOpen) {
        beginInsertRows({}, row + 1, row + more);
        for (int i = 1; i <= more; ++i)
            rows_.insert(row + i, Row{place, i * inRow});
        endInsertRows();
    } else if (more > 0) {
        beginRemoveRows({}, row + 1, row + more);
        rows_.remove(row + 1, more);
        endRemoveRows();
    }
    // The first row stays in place but gains or loses its own designs, so views must read it again
    // in either case.
    emit dataChanged(index(row), index(row), {IsOpen, Designs});
}

QVariantList SingleShotTemplates::designsOf(const Row &row) const {
    QVariantList designs;
    const Group &group = groups_[row.group];
    // A closed group yields no designs, which leaves only the heading of its first row. mid()
    // stops at the end, so the last of five templates stands alone.
    for (const QString &id : group.isOpen ? group.ids.mid(row.first, inRow) : QStringList())
        if (const Template *const design = templates_.findTemplate(id))
            designs << QVariant::fromValue(
                SingleShotTemplate{id, design->name, templates_.previewOf(*design), canvasAspect(*design) > 1});
    return designs;
}

QVariant SingleShotTemplates::data(const QModelIndex &index, int role) const {
    if (index.row() < 0 || index.row() >= rows_.size()) return {};
    const Row &row = rows_[index.row()];
    const Group &group = groups_[row.group];
    switch (role) {
    case IsHeading:
        return row.first == 0;
    case Label:
        return group.label;
    case Count:
        // Label, count and chosen number are those of the whole group, whichever of its rows is
        // asked.
        return group.ids.size();
    case Chosen:
        return chosenIn(group);
    case IsOpen:
        return group.isOpen;
    case Designs:
        return designsOf(row);
    }
    return {};
}

QHash<int, QByteArray> SingleShotTemplates::roleNames() const {
    return {{IsHeading, "isHeading"}, {Label, "label"},   {Count, "count"},
            {Chosen, "chosen"},       {IsOpen, "isOpen"}, {Designs, "designs"}};
}
