/*
 * Finds the photo number for a print and writes the outcome of prints back to the capture tasks.
 * The service's signal brings the task ids and the outcome, and a chain runs note() for one signal
 * after the other, so that two outcomes can't mix their steps. Failures are logged and stop
 * neither the print nor the chain's owner.
 */
#include "printing/capture_marks.h"

#include "photos/photo_number_mark.h"

QCoro::Task<std::optional<PhotoNumber>> numberForPrint(PhotoNumbering &numbering, QByteArray image, QString eventId) {
    try {
        auto asking = numbering.numberOfPicture(image, eventId);
        co_return co_await asking;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[打印] 照片编号查询失败:" << Problem::of(error).logged();
    }
    // Without an answer from the numbering, a number already marked in the picture still counts.
    co_return readPhotoNumber(image);
}

CaptureMarks::CaptureMarks(PrinterService &service, CaptureTaskStore &tasks) : tasks_(tasks) {
    connect(&service, &PrinterService::sourcesMarked, this,
            [this](const QStringList &taskIds, PrintMark mark, const QString &message) {
                // Captured by value, as its turn may come long after the signal has returned.
                const auto inTurn = [this, taskIds, mark, message] { return note(taskIds, mark, message); };
                async::detach(this, notes_.run(inTurn),
                              [](const Problem &problem) { qWarning().noquote() << "[打印]" << problem.logged(); });
            });
}

// A print that no printer took was submitted as well: tasks can't fail before.
QCoro::Task<> CaptureMarks::note(QStringList taskIds, PrintMark mark, QString message) {
    const CaptureTaskStep step;
    const std::optional<QString> none, error = message.isEmpty() ? none : std::optional(message);
    co_await tasks_.completeChainTasks(taskIds, step);
    co_await tasks_.transitionTasks(taskIds, CaptureTaskStatus::PrintSubmitted, none);
    if (mark == PrintMark::Completed)
        co_await tasks_.transitionTasks(taskIds, CaptureTaskStatus::PrintCompleted, error);
    if (mark == PrintMark::Failed) co_await tasks_.transitionTasks(taskIds, CaptureTaskStatus::PrintFailed, error);
}
