/*
 * Offers the service's templates as a flat list of ids, narrowed by chosen_. Each change in the
 * service or of the choice rebuilds rows_ under a model reset, while names and previews are looked
 * up only when a view asks for them. The list of series depends on the service alone, so it has a
 * signal of its own that choosing doesn't emit.
 */
#include "event_screens/template_choices.h"

#include "templates/template_series.h"

namespace {

enum Role { TemplateId = Qt::UserRole, Name, Preview };

} // namespace

TemplateChoices::TemplateChoices(TemplateService &templates) : templates_(templates) {
    connect(&templates_, &TemplateService::changed, this, &TemplateChoices::update);
    connect(&templates_, &TemplateService::changed, this, &TemplateChoices::seriesChanged);
    async::detach(this, templates_.ensureLoaded(), [](const Problem &) {});
    update();
}

QStringList TemplateChoices::series() const {
    QStringList series = templates_.series();
    const QList<Template> &all = templates_.templates();
    const bool hasOthers =
        std::any_of(all.begin(), all.end(), [](const Template &design) { return seriesOf(design).isEmpty(); });
    // The empty entry is offered only while some template has no series.
    if (hasOthers) series << QString();
    return series;
}

void TemplateChoices::chooseSeries(const QVariant &series) {
    // Undefined lifts the narrowing, whereas an empty string is a choice too: the templates
    // without a series.
    chosen_ = series.isValid() ? std::optional(series.toString()) : std::nullopt;
    update();
}

void TemplateChoices::update() {
    beginResetModel();
    rows_.clear();
    for (const Template &design : templates_.templates())
        if (!chosen_ || seriesOf(design) == *chosen_) rows_ << design.id;
    endResetModel();
    emit changed();
}

QVariant TemplateChoices::data(const QModelIndex &index, int role) const {
    // value() returns an empty id for a row out of range, where plain indexing would be undefined.
    // A template no longer found gives no data.
    const Template *const design = templates_.findTemplate(rows_.value(index.row()));
    if (!design) return {};
    switch (role) {
    case TemplateId:
        return design->id;
    case Name:
        return design->name;
    case Preview:
        return QVariant::fromValue(templates_.previewOf(*design));
    }
    return {};
}

QHash<int, QByteArray> TemplateChoices::roleNames() const {
    return {{TemplateId, "templateId"}, {Name, "name"}, {Preview, "preview"}};
}
