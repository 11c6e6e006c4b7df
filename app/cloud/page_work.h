#pragma once

#include "ui/notice_service.h"

#include <QCoroTask>
#include <QPointer>

// Ends what a button of the page has started: `flag`, which the page shows meanwhile, goes, and the operator reads what
// went wrong. Also after a failure the page shows what stands.
template <class Model>
QCoro::Task<> finishWork(QPointer<Model> model, bool *flag, QCoro::Task<> task, NoticeService *notices,
                         QString advice) {
    QString problem;
    try {
        co_await task;
    } catch (const Problem &error) {
        problem = error.text() + advice;
    }
    if (!model) co_return;
    *flag = false;
    emit model->changed();
    if (!problem.isEmpty()) notices->show(problem, NoticeService::Problem, std::chrono::seconds(4));
}

template <class Model>
void work(Model *model, bool &flag, QCoro::Task<> task, NoticeService &notices, const QString &advice = {}) {
    flag = true;
    emit model->changed();
    async::detach(model, finishWork<Model>(model, &flag, std::move(task), &notices, advice), [](const Problem &) {});
}
