/*
 * Offers the templates of today's event to guests' phones in two passes: names and slot counts at
 * once, then the same list with pictures. The booth's signals drive it: opening forgets what was
 * offered, and showing the welcome or templates phase compares the present offer with that memory
 * and draws only when they differ. Each new offer gets a run number, by which an older drawing
 * that is still waiting for the composer notices that it is outdated.
 */
#include "guest_screens/phone/phone_templates.h"

#include "base/json.h"
#include "guest_screens/phone/phone_picture.h"
#include "guest_screens/template_choice.h"
#include "templates/template_json.h"

#include <QCryptographicHash>
#include <QPointer>

static constexpr int mostTemplates = 100, side = 260, largestPicture = 50'000;

// The whole template goes into the key, not just its id, so an edited design gets a new picture.
static QByteArray keyOf(const Template &design) {
    return QCryptographicHash::hash(json::compact(templateToJson(design)), QCryptographicHash::Sha256);
}

PhoneTemplates::PhoneTemplates(RemoteBooth &booth, const EventOfToday &today, TemplateService &templates,
                               TemplateCompose &composer)
    : booth_(booth), today_(today), templates_(templates), composer_(composer) {
    connect(&booth, &RemoteBooth::opened, this, [this] { shown_.clear(); });
    connect(&booth, &RemoteBooth::shown, this, [this](const QString &phase) {
        if (phase == "welcome" || phase == "templates") offer();
    });
}

QList<Template> PhoneTemplates::offered() const {
    const Event *event = today_.event();
    if (!event || event->templateIds.isEmpty()) return {}; // phones can't start then
    QList<const Template *> offered = forGuests(templates_.templates(), event->templateIds);
    // Phones get the order of the event's own list: with ids {b, a}, b comes first. Sorting before
    // the cut means that the end of that list is what falls away.
    std::stable_sort(offered.begin(), offered.end(), [&ids = event->templateIds](const auto *a, const auto *b) {
        return ids.indexOf(a->id) < ids.indexOf(b->id);
    });
    QList<Template> list;
    for (const Template *design : offered.mid(0, mostTemplates))
        list << *design;
    return list;
}

void PhoneTemplates::offer() {
    const QList<Template> templates = offered();
    if (templates == shown_) return;
    shown_ = templates;
    ++run_;
    async::detach(this, draw(templates), [](const Problem &) {});
}

QCoro::Task<> PhoneTemplates::draw(QList<Template> templates) {
    const QPointer self = this;
    const int run = run_;
    QJsonArray list;
    for (const Template &design : std::as_const(templates)) {
        QStringList place;
        for (const auto &part : {design.series, design.group})
            if (!part.value_or(QString()).isEmpty()) place << *part;
        list << QJsonObject{{"id", design.id},
                            {"name", design.name},
                            {"group", place.join(" / ")},
                            {"count", photoSlotCount(design.elements)}};
    }
    booth_.offerTemplates(list, false);

    QHash<QByteArray, QString> drawn;
    for (int index = 0; index < int(templates.size()); ++index) {
        const QByteArray key = keyOf(templates[index]);
        QString picture = drawn_.value(key);
        if (picture.isNull()) {
            QByteArray jpeg;
            try {
                auto composing = composer_.composeWithTemplate({.design = templates[index]}, side);
                jpeg = co_await composing;
            } catch (const std::exception &) { // it has its name
            }
            // While the composer worked, this object may have gone or a newer offer begun. The
            // pointer has to be tested first, since run_ is a member.
            if (!self || run != run_) co_return;
            picture = phoneText(jpeg);
        }
        drawn[key] = picture;
        QJsonObject entry = list[index].toObject();
        // The limit counts characters of the encoded text. A larger picture is left out, and its
        // template is still offered by name.
        if (!picture.isEmpty() && picture.size() <= largestPicture) entry["preview"] = picture;
        list[index] = entry;
    }
    // Replacing the store, not adding to it, drops pictures of templates that are no longer
    // offered. An outdated run never gets here and stores nothing.
    drawn_ = drawn;
    booth_.offerTemplates(list, true);
}
