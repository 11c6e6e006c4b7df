/*
 * Carries an event's record into a draft of typed texts and back. Two tables pair fields of the
 * draft with those of the record and of its welcome part, and the take() overloads convert between
 * their types, so reading and saving walk the same pairs. For these pairs applyTo() writes only
 * what differs from the draft as it was opened.
 */
#include "event_screens/event_draft.h"

#include <QRegularExpression>

namespace {

// For fields that have one type on both sides. Texts go to the QString overload instead, which the
// compiler prefers to a template, and are trimmed there.
template <class Target>
void take(Target &target, const Target &value) {
    target = value;
}
void take(QString &target, const QString &typed) { target = typed.trimmed(); }
void take(QString &target, const std::optional<double> &amount) { target = amountText(amount); }
// There are three outcomes: blank clears the amount, "99.5" sets it, and "abc" leaves the target
// as it was.
void take(std::optional<double> &target, const QString &typed) {
    if (typed.trimmed().isEmpty())
        target.reset();
    else if (const auto amount = amountFrom(typed))
        target = amount;
}
// The record says "none" with an empty optional, the draft with an invalid QDateTime; this
// overload and the next translate between them.
void take(QDateTime &target, const std::optional<QDateTime> &time) { target = time.value_or(QDateTime()); }
void take(std::optional<QDateTime> &target, const QDateTime &time) {
    target = time.isValid() ? std::optional(time) : std::nullopt;
}

// Each field of a draft with the record's.
template <class Visitor>
void eachField(Visitor &&visit) {
    // A field added here is both read by of() and saved by applyTo(), so its two types need a
    // take() in each direction.
    visit(&EventDraft::name, &Event::name);
    visit(&EventDraft::type, &Event::type);
    visit(&EventDraft::location, &Event::location);
    visit(&EventDraft::folder, &Event::negativeFolder);
    visit(&EventDraft::start, &Event::start);
    visit(&EventDraft::end, &Event::end);
    visit(&EventDraft::deposit, &Event::depositAmount);
    visit(&EventDraft::balance, &Event::finalPaymentAmount);
    visit(&EventDraft::pending, &Event::pendingAmount);
    visit(&EventDraft::amountNote, &Event::amountNote);
    visit(&EventDraft::equipment, &Event::equipmentList);
    visit(&EventDraft::equipmentNote, &Event::equipmentNote);
    visit(&EventDraft::templateIds, &Event::templateIds);
    visit(&EventDraft::activeTemplateId, &Event::activeTemplateId);
    visit(&EventDraft::photographerTemplateIds, &Event::photographerTemplateIds);
    visit(&EventDraft::retouchMode, &Event::photographerRetouchMode);
}

template <class Visitor>
void eachWelcomeField(Visitor &&visit) {
    visit(&EventDraft::titleZh, &WelcomeConfig::titleZh);
    visit(&EventDraft::titleEn, &WelcomeConfig::titleEn);
    visit(&EventDraft::sloganZh, &WelcomeConfig::sloganZh);
    visit(&EventDraft::buttonLabel, &WelcomeConfig::buttonLabel);
    visit(&EventDraft::buttonLabelEn, &WelcomeConfig::buttonLabelEn);
    visit(&EventDraft::picture, &WelcomeConfig::backgroundImagePath);
    visit(&EventDraft::quickStart, &WelcomeConfig::showQuickStartChip);
    visit(&EventDraft::autoPrint, &WelcomeConfig::showAutoPrintChip);
    visit(&EventDraft::offline, &WelcomeConfig::showOfflineChip);
    visit(&EventDraft::remoteControl, &WelcomeConfig::remoteControlEnabled);
    visit(&EventDraft::remotePrint, &WelcomeConfig::remotePrintEnabled);
}

void orUsual(QString &text, const QString &usual) {
    if (text.isEmpty()) text = usual;
}

} // namespace

EventDraft EventDraft::newEvent(const QDateTime &now) {
    EventDraft draft = of(Event());
    draft.start = now.addDays(1);
    return draft;
}

EventDraft EventDraft::of(const Event &event) {
    EventDraft draft;
    eachField([&](auto field, auto stored) { take(draft.*field, event.*stored); });
    eachWelcomeField([&](auto field, auto stored) { draft.*field = event.welcome.*stored; });
    // Replaces the start that eachField() took: the draft opens with the time by which the
    // calendar sorts the event. applyTo() writes it back only if the operator changes it.
    draft.start = scheduleTime(event);
    if (draft.type.isEmpty()) draft.type = EventDraft().type;
    if (!event.thirdPartyRetouchApp.isEmpty()) draft.retouchProgram = event.thirdPartyRetouchApp;
    draft.toRetouchFolder = event.thirdPartyRetouchInDir;
    draft.retouchedFolder = event.thirdPartyRetouchOutDir;
    return draft;
}

Event EventDraft::newRecord() const {
    Event event;
    EventDraft nothing;
    // Otherwise a draft with the usual type would count as unchanged, and the type would not reach
    // the new record.
    nothing.type.clear();
    applyTo(event, nothing);
    return event;
}

void EventDraft::applyTo(Event &event, const EventDraft &opened) const {
    eachField([&](auto field, auto stored) {
        // Comparing with opened, not with the record, leaves alone what was changed in the record
        // meanwhile in fields that the operator did not touch.
        if (this->*field != opened.*field) take(event.*stored, this->*field);
    });
    // Through welcome() a cleared title goes into the record as its usual words, not as an empty
    // text.
    const WelcomeConfig typed = welcome();
    eachWelcomeField([&](auto field, auto stored) {
        if (this->*field != opened.*field) event.welcome.*stored = typed.*stored;
    });
    if (start != opened.start) event.date = start;
    if (retouchMode != "thirdParty") return;
    event.thirdPartyRetouchApp = retouchProgram;
    event.thirdPartyRetouchInDir = toRetouchFolder.trimmed();
    event.thirdPartyRetouchOutDir = retouchedFolder.trimmed();
}

WelcomeConfig EventDraft::welcome() const {
    WelcomeConfig config;
    eachWelcomeField([&](auto field, auto stored) { take(config.*stored, this->*field); });
    const WelcomeConfig usual;
    for (auto text : {&WelcomeConfig::titleZh, &WelcomeConfig::titleEn, &WelcomeConfig::sloganZh,
                      &WelcomeConfig::buttonLabel, &WelcomeConfig::buttonLabelEn})
        orUsual(config.*text, usual.*text);
    return config;
}

void EventDraft::toggleTemplate(const QString &id) {
    // removeAll() returns how many it took out: 0 means that the id was not chosen yet, so it is
    // added at the end.
    if (templateIds.removeAll(id) == 0) {
        templateIds << id;
        if (activeTemplateId.isEmpty()) activeTemplateId = id;
    } else if (activeTemplateId == id) {
        // With A, B and C chosen and A active, taking out A makes B active; value(0) gives an
        // empty id when none is left.
        activeTemplateId = templateIds.value(0);
    }
}

void EventDraft::togglePhotographerTemplate(const QString &id) {
    if (photographerTemplateIds.removeAll(id) == 0) photographerTemplateIds << id;
}

std::optional<double> amountFrom(const QString &text) {
    static const QRegularExpression plain("\\A[+-]?(\\d+\\.?\\d*|\\.\\d+)\\z");
    const QString number = text.trimmed();
    return plain.match(number).hasMatch() ? std::optional(number.toDouble()) : std::nullopt;
}

QString amountText(std::optional<double> amount) {
    if (!amount) return {};
    // Gives the fewest digits that read back as the same number, without an exponent: 99.5 becomes
    // "99.5", and 1500 becomes "1500.0" below.
    const QString text = QString::number(*amount, 'f', QLocale::FloatingPointShortest);
    return text.contains('.') ? text : text + ".0";
}
