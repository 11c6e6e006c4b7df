/*
 * Lets the guest pick one of the event's templates and passes the choice to the capture page. The
 * list is rebuilt whenever the template service changes and once more when loading ends, and the
 * selection is kept by id, so it survives a new order. Going on, going back and running out of
 * patience all pass through leave(), which lets just the first of them navigate.
 */
#include "guest_screens/start/template_selection_model.h"

#include "guest_screens/phone/phone_screens.h"

TemplateSelectionModel::TemplateSelectionModel(TemplateService &templates, LiveCameras &live, SessionCamera &camera,
                                               SoundService &sounds, Navigator &navigator, const QVariantMap &arguments,
                                               std::chrono::milliseconds patience)
    : templates_(templates), sounds_(sounds), navigator_(navigator), camera_(live, camera),
      ofEvent_(arguments.value("templateIds").toStringList()), eventId_(arguments.value("eventId").toString()),
      onward_(phoneSessionOf(arguments)), selectedId_(arguments.value("activeTemplateId").toString()),
      patience_(
          patience, *this, [] { return false; }, [this] { goBack(); }) {
    connect(&templates_, &TemplateService::changed, this, &TemplateSelectionModel::update);
    async::detach(this, load(&templates_, this), [](const Problem &) {});
}

QVariantMap TemplateSelectionModel::argumentsFor(const Event *event) {
    return {{"eventId", event ? event->id : QString()},
            {"templateIds", event ? event->templateIds : QStringList()},
            {"activeTemplateId", event ? event->activeTemplateId : QString()}};
}

QCoro::Task<> TemplateSelectionModel::load(TemplateService *templates, QPointer<TemplateSelectionModel> self) {
    auto loading = templates->ensureLoaded();
    co_await loading;
    // An empty list gets one more attempt after a second. If it is still empty, the page counts as
    // loaded all the same and shows no templates.
    if (templates->templates().isEmpty()) {
        const auto moment = std::chrono::seconds(1);
        co_await QCoro::sleepFor(moment);
        auto again = templates->ensureLoaded();
        co_await again;
    }
    // Until here only the service was used, as the page may have closed during the waits.
    if (!self) co_return;
    self->loaded_ = true;
    self->update();
}

void TemplateSelectionModel::update() {
    shown_.clear();
    ids_.clear();
    const QList<const Template *> offered = forGuests(templates_.templates(), ofEvent_);
    for (const Template *design : offered) {
        ids_ << design->id;
        shown_ << choiceOf(*design, templates_);
    }
    // Before loading ends the list may be incomplete, and replacing the selection then would lose
    // the event's active template. Afterwards an id that isn't offered gives way to the first:
    // with {a, b} and c selected, a is taken.
    if (loaded_ && !ids_.isEmpty() && !ids_.contains(selectedId_)) selectedId_ = ids_.first();
    emit templatesChanged();
    emit selectedChanged();
}

int TemplateSelectionModel::selected() const { return int(ids_.indexOf(selectedId_)); }

void TemplateSelectionModel::select(int index) {
    // Tapping the selected template again makes no sound and no signal.
    if (leaving_ || index < 0 || index >= ids_.size() || index == selected()) return;
    sounds_.play("select");
    selectedId_ = ids_[index];
    emit selectedChanged();
}

void TemplateSelectionModel::proceed() {
    // The selection is tested first because leave() can't be undone: with nothing selected, the
    // page would otherwise be locked without going anywhere.
    if (selected() < 0 || !leave()) return;
    qInfo().noquote() << "[TemplateSelection] 使用模板" << selectedId_;
    // Starting from the phone's session keeps the next page in the hands of the same phones.
    QVariantMap arguments = onward_;
    arguments["templateId"] = selectedId_;
    arguments["eventId"] = eventId_;
    navigator_.replaceRoute("/session-flow", arguments);
}

void TemplateSelectionModel::goBack() {
    if (leave()) navigator_.enterKioskHome();
}

bool TemplateSelectionModel::leave() {
    if (std::exchange(leaving_, true)) return false;
    emit leavingChanged();
    return true;
}

void openTemplates(const EventOfToday &today, Navigator &navigator, const QVariantMap &phone) {
    QVariantMap arguments = TemplateSelectionModel::argumentsFor(today.event());
    arguments.insert(phone);
    navigator.openRoute("/template-select", arguments);
}
