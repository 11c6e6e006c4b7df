/*
 * Finds the printers that suit a print's design, then submits copies of the print as one order.
 * Construction starts load(), and until loadNow() has ended ready_ is false and both setCopies()
 * and print() refuse. print() waits for the receipt, answers the guest, and leaves the printer's
 * outcome to follow(), which holds the services and the news itself and so runs on without the
 * page. Both write to the shared OrderNews, first "queued" and then how it ended.
 */
#include "guest_screens/compose/compose_review_printing.h"

#include <QPointer>

using namespace std::chrono_literals;

namespace {

using Services = ComposeReviewPrinting::Services;

void log(const QString &problem) { qWarning().noquote() << "[ComposePreview]" << problem; }
void logProblem(const Problem &problem) { log(problem.logged()); }

// The first match wins: a repeated order is told as repeated even if it also needs staff or is
// held up.
const char *answerTo(const SubmissionReceipt &receipt) {
    if (receipt.orderedBefore) return "notice_print_repeated";
    if (receipt.needsStaff) return "notice_print_needs_staff";
    return receipt.isHeldUp ? "notice_print_held" : "notice_print_ordered";
}

// "Sent" is not "printed": the order was safe long before, and only what goes wrong is worth a word.
QCoro::Task<> follow(Services services, QFuture<DispatchOutcome> outcome, int copies, std::shared_ptr<OrderNews> news) {
    const DispatchOutcome result = co_await outcome;
    // Cancelling is tested first, so an error text that comes with it does not turn the news into
    // "failed".
    if (result.cancelled)
        *news = {"cancelled", "打印任务已取消"};
    else if (result.uncertain || !result.error.isEmpty())
        *news = {"failed", "后台打印提交失败，请联系现场工作人员"};
    else
        *news = {"submitted", QStringLiteral("已发送系统打印队列，%1 份；请在现场确认出纸").arg(copies)};
    if (result.uncertain || (!result.cancelled && !result.error.isEmpty()))
        services.notices.tellGuests("notice_print_uncertain", NoticeService::Problem, 10s);
    if (result.uncertain)
        services.notices.show(services.locale.text("compose_print_uncertain"), NoticeService::Problem, 10s);
    else if (!result.cancelled && !result.error.isEmpty())
        services.notices.show(services.locale.text("compose_print_failed"), NoticeService::Problem, 10s);
}

} // namespace

QString orderedText(int copies) { return QStringLiteral("已加入现场打印队列，%1 份；请留意打印机出纸").arg(copies); }

ComposeReviewPrinting::ComposeReviewPrinting(const Services &services, const Template &design)
    : services_(services), design_(design) {
    load();
}

void ComposeReviewPrinting::load() {
    ready_ = false;
    emit changed();
    async::detach(this, loadNow(), logProblem);
}

QCoro::Task<> ComposeReviewPrinting::loadNow() {
    const QPointer self = this;
    QList<PrinterProfile> profiles;
    QString problem;
    try {
        auto finding = printersFor(services_.profiles, services_.printers, design_, IfGone::Refuse, IfUnbound::TakeAny);
        profiles = co_await finding;
    } catch (const std::exception &error) {
        // A failure is kept as text and not passed on: ready_ still becomes true with no profiles,
        // and print() shows the text when the guest tries.
        problem = Problem::of(error).text();
        log(QStringLiteral("打印配置加载失败: ") + error.what());
    }
    // The page may have been closed during the wait; its members must not be touched then.
    if (!self) co_return;
    profiles_ = profiles;
    problem_ = problem;
    // Only while nothing is chosen, so loading again keeps the guest's number. A profile with 0
    // copies gives 1, one with 50 gives 20.
    if (!copies_ && !profiles.isEmpty()) copies_ = std::clamp(profiles.first().copies, 1, mostCopies);
    ready_ = true;
    emit changed();
}

bool ComposeReviewPrinting::setCopies(int copies) {
    if (submitting_ || !ready_) return false;
    copies_ = std::clamp(copies, 1, mostCopies);
    emit changed();
    return true;
}

void ComposeReviewPrinting::setSubmitting(bool submitting) {
    submitting_ = submitting;
    emit changed();
}

QCoro::Task<bool> ComposeReviewPrinting::print(std::shared_ptr<const GuestPrint> print) {
    if (submitting_ || !ready_) co_return false;
    if (profiles_.isEmpty()) {
        services_.notices.tellGuests("notice_print_impossible", NoticeService::Problem);
        services_.notices.problem(problem_);
        // Looks for printers again, so a later press can succeed once one has been set up.
        load();
        co_return false;
    }
    // What is needed after the wait is copied here, since this object may be gone by then.
    const QPointer self = this;
    const Services services = services_;
    const std::shared_ptr<OrderNews> news = news_;
    const int copies = this->copies();
    PrintRequest request;
    request.image = print->print();
    request.profiles = profiles_;
    request.profiles.first().copies = copies;
    request.templateName = design_.name;
    request.templateId = design_.id;
    request.sessionRef = print->recordId();
    request.sourceRefs = print->taskIds();
    request.file = print->stored();
    // Set before the first wait, so a second press meanwhile gets false and orders nothing.
    setSubmitting(true);
    QString problem;
    try {
        request.place = services.printers.reservePlace("拍摄照片待打印", copies);
        const EventManifest event = print->group().result().event;
        request.eventId = event.eventId;
        request.eventName = event.eventName;
        auto submitting = services.printers.submitPrint(request);
        const SubmissionReceipt receipt = co_await submitting;
        const bool printsNow = !receipt.orderedBefore && !receipt.isHeldUp;
        services.notices.tellGuests(answerTo(receipt), printsNow ? NoticeService::Success : NoticeService::Info, 6s,
                                    {{"count", copies}});
        *news = {"queued", orderedText(copies)};
        // A repeated order is not followed a second time. The task is bound to the notices and not
        // to this object, so closing the page does not end it.
        if (!receipt.orderedBefore)
            async::detach(&services.notices, follow(services, receipt.outcome, copies, news), logProblem);
    } catch (const std::exception &error) {
        problem = QString::fromUtf8(error.what());
        services.printers.releasePlace(request.place);
        services.notices.tellGuests("notice_print_unsaved", NoticeService::Problem);
        log("打印任务未能保存: " + problem);
    }
    if (self) self->setSubmitting(false);
    co_return problem.isEmpty();
}
