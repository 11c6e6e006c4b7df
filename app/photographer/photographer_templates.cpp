/*
 * Picks a single-photo template for a photographer's photo. choose() narrows the candidates in
 * steps, from the wished one through the event's pool for photographers to the event's general
 * templates, and next() then deals one out of what is left. The order dealt so far is kept in
 * turns_, so the choice depends on earlier calls; random_ only mixes each new round.
 */
#include "photographer/photographer_templates.h"

#include <algorithm>

namespace {

QList<Template> singles(const QStringList &ids, const QList<Template> &candidates) {
    QList<Template> found;
    for (const QString &id : ids) {
        const auto design = std::find_if(candidates.begin(), candidates.end(),
                                         [&](const Template &candidate) { return candidate.id == id; });
        if (design != candidates.end() && photoSlotCount(design->elements) == 1) found << *design;
    }
    return found;
}

} // namespace

bool isLandscapePhoto(QSize upright) {
    const int longSide = std::max(upright.width(), upright.height());
    // Sides less than 5% apart count as square: 1040 by 1000 gives false, 1060 by 1000 gives true.
    const bool isSquare = longSide < 1.05 * std::min(upright.width(), upright.height());
    return !isSquare && upright.width() > upright.height();
}

PhotographerTemplates::Choice PhotographerTemplates::choose(const std::optional<Event> &event, const QString &wished,
                                                            bool isLandscape, const QList<Template> &candidates) {
    if (const QList<Template> own = singles({wished}, candidates); !own.isEmpty()) return {own.first()};
    const QList<Template> pool = event ? singles(event->photographerTemplateIds, candidates) : QList<Template>();
    QList<Template> fitting = pool;
    // A square canvas has aspect 1 and so goes with upright photos, as a square photo does.
    fitting.removeIf([&](const Template &design) { return (canvasAspect(design) > 1) != isLandscape; });
    QString note;
    if (fitting.isEmpty() && !pool.isEmpty()) {
        fitting = pool;
        note = QStringLiteral("摄影师模板池无%1版，暂用另一方向").arg(isLandscape ? "横" : "竖");
    }
    if (fitting.isEmpty() && event) {
        fitting = singles(event->templateIds, candidates);
        note = "摄影师模板池为空，使用活动模板";
    }
    // next() takes the first of its ids, so it must not be called with none.
    if (fitting.isEmpty()) return {{}, "无可用单拍模板，原图直打"};

    QStringList ids;
    for (const Template &design : fitting)
        ids << design.id;
    ids.removeDuplicates();
    const QString id = next((event ? event->id : "-") + (isLandscape ? "|L" : "|P"), ids);
    return {*std::find_if(fitting.begin(), fitting.end(), [&](const Template &design) { return design.id == id; }),
            note};
}

// Never the same one twice in a row, as long as there are two.
QString PhotographerTemplates::next(const QString &turn, const QStringList &ids) {
    auto &[ahead, last] = turns_[turn];
    const bool isFirst = ahead.isEmpty() && last.isEmpty();
    ahead.removeIf([&](const QString &id) { return !ids.contains(id); });
    if (ahead.size() < 2) {
        ahead = shuffled(ids);
        // With A given last and A, B shuffled, A moves to the end and B is next.
        if (!isFirst && ahead.size() > 1 && ahead.first() == last) ahead.move(0, ahead.size() - 1);
    }
    last = ahead.takeFirst();
    return last;
}

QStringList PhotographerTemplates::shuffled(QStringList ids) {
    std::shuffle(ids.begin(), ids.end(), random_);
    return ids;
}
