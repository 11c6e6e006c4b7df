/*
 * Runs an edit of the template library as a detached coroutine, tells a failure through the notice
 * service and calls the follow-up only if the page still exists.
 */
#include "template_screens/library_change.h"

#include <QPointer>

static QCoro::Task<> changeNow(TemplateService &templates, QPointer<QObject> page,
                               std::function<void(TemplateLibrary &)> edit, std::function<void()> then) {
    co_await templates.change(edit);
    // The page may have been destroyed during the wait, and calling an empty std::function would
    // throw.
    if (page && then) then();
}

void changeLibrary(TemplateService &templates, NoticeService &notices, QObject *page,
                   std::function<void(TemplateLibrary &)> edit, std::function<void()> then) {
    async::detach(page, changeNow(templates, page, std::move(edit), std::move(then)),
                  [&notices](const Problem &problem) { notices.problem(problem.text()); });
}
