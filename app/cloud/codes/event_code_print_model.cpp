/*
 * Offers an event's templates, composes the chosen one with the event's code, and prints exactly
 * the bytes that the preview shows. The constructor starts load(), which picks the first template
 * through choose(); that composes print and picture, and order() submits the print. busy_ is set
 * during each of these steps, so that neither another choice nor an order can cut in, and end()
 * clears it with or without a problem. The coroutines may outlive the model: they hold a QPointer
 * to it and check that after waiting, before they touch a member.
 */
#include "cloud/codes/event_code_print_model.h"

#include "base/worker.h"
#include "pictures/photo_codec.h"
#include "printing/printer_choice.h"

#include <QPointer>

// No page is left when the printer turns it down.
static QCoro::Task<> tellFailure(PrintDesk desk, QFuture<DispatchOutcome> ending) {
    const DispatchOutcome outcome = co_await ending;
    if (!outcome.error.isEmpty()) desk.notices.problem(desk.text("output_failed", {{"reason", outcome.error}}));
}

EventCodePrintModel::EventCodePrintModel(const Services &services, Subject subject)
    : services_(services), subject_(std::move(subject)) {
    async::detach(this, load(), [this](const Problem &problem) { end(problem.text()); });
}

QStringList EventCodePrintModel::templates() const {
    QStringList names;
    for (const Template &design : designs_)
        names << design.name;
    return names;
}

QCoro::Task<> EventCodePrintModel::load() {
    const QPointer self = this;
    co_await services_.templates.ensureLoaded();
    if (!self) co_return;
    designs_ = services_.templates.qrTemplatesOfEvent(subject_.templateIds);
    if (designs_.isEmpty()) co_return end(services_.desk.text("event_code_no_template"));
    // choose() turns everything down while busy_ is set, and a new model starts busy; so this must
    // come first.
    busy_ = false;
    choose(0);
}

void EventCodePrintModel::choose(int design) {
    // With three templates, 0 to 2 pass; -1 and 3 change nothing.
    if (busy_ || design < 0 || design >= designs_.size()) return;
    chosen_ = design;
    busy_ = true;
    // An empty print_ keeps isReady() false even after end(), so a template that failed to compose
    // can't be ordered with the previous one's print.
    print_.clear();
    picture_ = {};
    problem_.clear();
    emit changed();
    async::detach(this, compose(design), [this](const Problem &problem) {
        end(services_.desk.text("event_code_failed", {{"reason", problem.text()}}));
    });
}

// Its photos stay empty, and all of its codes lead to the event.
QCoro::Task<> EventCodePrintModel::compose(int chosen) {
    const QPointer self = this;
    // A copy: the codes are redirected for this print only, and designs_ stays as it was loaded.
    Template design = designs_[chosen];
    for (TemplateElement &element : design.elements)
        if (element.type == ElementType::Qr) element.qrContent = QrContent::Event;
    PrintOptions options;
    options.eventId = subject_.eventId;
    options.reserveNumber = false;
    options.eventCodeAddress = eventCodeAddress(subject_.album, design.id);
    if (options.eventCodeAddress->isEmpty()) throw Problem(services_.desk.text("event_code_no_address"));
    const QList<QByteArray> noPhotos;
    auto composing = services_.composer.composeWithCodes(design, noPhotos, options);
    const QByteArray print = co_await composing;
    // Only locals are used between the two waits, so one check of the model after the second is
    // enough.
    const auto show = [print] { return decodePhoto(print, 900); };
    auto showing = async::inWorker(show);
    const QImage picture = co_await showing;
    if (!self) co_return;
    print_ = print;
    picture_ = picture;
    end();
}

void EventCodePrintModel::order() {
    if (!isReady()) return;
    busy_ = true;
    problem_.clear();
    emit changed();
    async::detach(this, orderNow(), [this](const Problem &problem) { end(problem.text()); });
}

QCoro::Task<> EventCodePrintModel::orderNow() {
    const QPointer self = this;
    // A copy, because the desk is still needed after submitting, when the model may be gone.
    const PrintDesk desk = services_.desk;
    const Template design = designs_[chosen_];
    // busy_ keeps choose() out during this wait, so print_ still belongs to this design
    // afterwards.
    auto choosing = printersFor(desk.profiles, desk.service, design, IfGone::Refuse, IfUnbound::AskSomebody);
    QList<PrinterProfile> profiles = co_await choosing;
    if (!self) co_return;
    if (profiles.isEmpty()) throw Problem(desk.text("event_code_no_printer"));
    profiles.first().copies = copies_;
    PrintRequest request;
    request.image = print_;
    request.profiles = profiles;
    request.templateName = design.name + " · 活动二维码";
    request.templateId = design.id;
    request.eventId = subject_.eventId;
    request.eventName = subject_.name;
    auto submitting = desk.service.submitPrint(request);
    const SubmissionReceipt receipt = co_await submitting;
    // Bound to the notices and started before the model is checked, so a failing printer is
    // reported even if the card has been closed.
    async::detach(&desk.notices, tellFailure(desk, receipt.outcome), [](const Problem &) {});
    if (!self) co_return;
    desk.notices.show(desk.text("event_code_ordered"), NoticeService::Success, std::chrono::seconds(4));
    end();
    emit ordered();
}

// An empty problem means success. print_ is left alone: after a failed order it is still there,
// and the operator can try again.
void EventCodePrintModel::end(const QString &problem) {
    busy_ = false;
    problem_ = problem;
    emit changed();
}
