/*
 * Sends a profile to the printer list and passes on the page it resolves to, unless the question
 * has been overtaken.
 */
#include "print_screens/profiles/paper_question.h"

#include <QPointer>

void PaperQuestion::ask(const PrinterProfile &profile) {
    async::detach(this, askNow(profile),
                  [](const Problem &problem) { qWarning().noquote() << "[PrinterProfile]" << problem.logged(); });
}

void PaperQuestion::forget() {
    // Makes a waiting answer stale: asked as number 4, it finds 5 on its return and is dropped.
    ++question_;
    asking_ = false;
    problem_.clear();
}

QCoro::Task<> PaperQuestion::askNow(PrinterProfile profile) {
    const QPointer self = this;
    forget();
    const int question = question_;
    asking_ = true;
    emit changed();
    std::optional<PrinterProfile> page;
    QString problem;
    try {
        auto asking = printers_.resolvePage(profile);
        page = co_await asking;
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
    }
    if (!self || question != question_) co_return;
    asking_ = false;
    problem_ = problem;
    // Before changed(), so the new paper is in place when the page redraws.
    if (page) emit answered(*page);
    emit changed();
}
