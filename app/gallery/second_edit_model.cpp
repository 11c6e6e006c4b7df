/*
 * Takes a print from the search for its originals to the finished new one. start() runs prepare(),
 * which goes straight to editOn() if the print's own design is known; otherwise the wish waits in
 * asking_ for chooseTemplate(). edit() then asks for the look and hands everything to Rebeauty.
 * These tasks can outlast the model, so they work on copies of the services, and prepare() checks
 * a QPointer before it touches members.
 */
#include "gallery/second_edit_model.h"

#include "core/still_here.h"

#include <QPointer>

using namespace std::chrono_literals;

// It goes on when its page has gone, and its failure is told all the same.
void SecondEditModel::work(QCoro::Task<> task, const NoticeService::Answer &answer) {
    // Tied to the notices and not to this model; the handler, too, captures copies and no this.
    async::detach(&services_.desk.notices, std::move(task), [desk = services_.desk, answer](const Problem &problem) {
        qWarning().noquote() << "[Gallery] 二次美颜失败:" << problem.logged();
        answer.show(desk.text("edit_failed", {{"reason", problem.text()}}), NoticeService::Problem, 10s);
    });
}

void SecondEditModel::start(const GalleryItemRef &print) {
    // A missing print returns before the flag is set. The flag covers the search alone, so another
    // print can be started while this one is being made.
    if (!print || std::exchange(isSearching_, true)) return;
    const NoticeService::Answer answer = services_.desk.notices.answer();
    work(prepare(*print, answer), answer);
}

QCoro::Task<> SecondEditModel::prepare(GalleryItem print, NoticeService::Answer answer) {
    const QPointer self = this;
    const Services services = services_;
    const auto end = qScopeGuard([self] {
        if (self) self->isSearching_ = false;
    });
    const auto isHere = stillHere(services.navigator);
    co_await services.templates.ensureLoaded();
    std::optional<Template> today;
    // Copied, so that nothing depends on the service's pointer during the search.
    if (const Template *const known = services.templates.findTemplate(print.templateId)) today = *known;
    auto searching = services.rebeauty.sourceOf(print, today);
    const auto [originals, own, placement] = co_await searching;
    if (!self) co_return;
    // Checked before isHere(), so this is told even to an operator who has gone elsewhere, while
    // the questions below are then dropped.
    if (originals.isEmpty()) {
        answer.show(services.desk.text("edit_no_original"), NoticeService::Problem, 4s);
        co_return;
    }
    if (!isHere()) co_return;
    const Event *const event = services.events.find(print.eventId);
    asking_ = {print, event ? event->name : QString(), originals, {}, {}, placement};
    if (own) co_return editOn(*own);
    templates_ = offerTemplates(services.templates, event, true).templates;
    emit changed();
    if (templates_.isEmpty())
        answer.problem(services.desk.text("edit_no_template"));
    else
        emit templateWanted();
}

void SecondEditModel::chooseTemplate(const QString &id) {
    if (asking_.originals.isEmpty()) return; // a second tap
    asking_.placement = {};                  // that was on another one
    if (const Template *const design = services_.templates.findTemplate(id)) return editOn(*design);
    // Reached with an id that isn't found, the empty one included.
    asking_ = {};
    services_.desk.notices.answer().info(services_.desk.text("edit_no_choice"));
}

void SecondEditModel::editOn(const Template &design) {
    // Emptying asking_ is what makes a second tap in chooseTemplate() return early.
    Rebeauty::Edit wish = std::exchange(asking_, {});
    wish.design = design;
    const NoticeService::Answer answer = services_.desk.notices.answer();
    work(edit(services_, wish, answer), answer);
}

QCoro::Task<> SecondEditModel::edit(Services services, Rebeauty::Edit edit, NoticeService::Answer answer) {
    // prepare() has ruled out an empty list, so first() is valid. The look chosen on this photo is
    // applied to all the originals.
    const QVariantMap photo{{"photo", edit.originals.first()}};
    auto asking = services.navigator.askRoute("/beauty", photo);
    const QVariant chosen = co_await asking;
    const QVariant settings = chosen.toMap().value("settings");
    if (!settings.isValid()) co_return; // it was left
    auto reading = services.lookOf(settings.toMap());
    edit.look = co_await reading;
    auto making = services.rebeauty.make(edit);
    co_await making;
    answer.show(services.desk.text("edit_done"), NoticeService::Success, 4s);
}
