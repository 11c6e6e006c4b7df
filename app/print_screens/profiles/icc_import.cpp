/*
 * Copies a colour profile into the store on a worker thread and reports the outcome by signals.
 */
#include "print_screens/profiles/icc_import.h"

#include "base/worker.h"

#include <QFileInfo>
#include <QPointer>

void IccImport::start(const QString &path) {
    if (!isRunning_) async::detach(this, run(path), [](const Problem &) {});
}

QCoro::Task<> IccImport::run(QString path) {
    const QPointer self = this;
    isRunning_ = true;
    emit changed();
    QString stored, problem;
    try {
        // Captures copies, so the worker doesn't touch this object, which may be gone by then.
        const auto import = [store = store_, path] { return store.import(path); };
        stored = co_await async::inWorker(import);
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
    }
    if (!self) co_return;
    isRunning_ = false;
    if (problem.isEmpty())
        emit imported(stored, QFileInfo(path).fileName());
    else
        emit failed(problem);
    // Comes after imported(), so listeners have taken over the file when the page redraws.
    emit changed();
}
