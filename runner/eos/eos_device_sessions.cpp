/*
 * Turns a camera's callback-style open and close requests into futures that coroutines wait for
 * with a time limit. An opening is kept by camera uuid between open(), which asks, and
 * awaitOpen(), which needs that entry and reports how it went. close() drops the entry, asks and
 * waits in one call.
 */
#include "runner/eos/eos_device_sessions.h"

#include "runner/eos/ic_ptp_error.h"

EosDeviceSessions::Answer EosDeviceSessions::ask(const std::function<void(const PtpCameraDevice::Done &)> &request) {
    const auto promise = std::make_shared<QPromise<void>>(); // ends as well when the camera forgets the question
    promise->start();
    Answer answer{promise->future(), std::make_shared<std::optional<QString>>()};
    request([promise, error = answer.error](const QString &problem) {
        *error = problem;
        // Comes after the text is stored, because whoever this wakes reads it at once.
        promise->finish();
    });
    return answer;
}

static QCoro::Task<> settled(QFuture<void> answer) { co_await answer; }

QCoro::Task<> EosDeviceSessions::await(Answer answer, double seconds) const {
    const std::chrono::milliseconds limit(qint64(clock_.patience(seconds) * 1000));
    auto settling = async::withTimeout(settled(answer.given), limit);
    // Running out of time is no error here: the callers look at the Answer to tell late from
    // refused.
    try {
        co_await settling;
    } catch (const async::TimedOut &) {
    }
}

void EosDeviceSessions::open(const PtpCamera &camera) {
    const auto known = openings_.constFind(camera->uuid());
    // Asks again only if the last opening ended in an error or without a reply; a pending one is
    // shared.
    if (known != openings_.cend() && (!known->given.isFinished() || known->isGood())) return;
    const auto request = [&](const PtpCameraDevice::Done &done) { camera->openSession(done); };
    openings_[camera->uuid()] = ask(request);
}

QCoro::Task<> EosDeviceSessions::awaitOpen(PtpCamera camera) {
    const double start = EosClock::now();
    const Answer opening = openings_.value(camera->uuid());
    co_await await(opening, 60);
    if (!opening.given.isFinished()) throw Problem("相机已发现，但未完成通信初始化", EosProblem::silent);
    // Finished without a stored text means the callback was dropped uncalled, which counts as
    // cancelled.
    if (!opening.error->has_value()) throw ICCancelled();
    const auto elapsed = qint64((EosClock::now() - start) * 1000);
    const QString result = opening.isGood() ? "open_complete" : "open_failed error=" + **opening.error;
    log_(QString("CAM_SESSION %1 model=%2 awaited_ms=%3").arg(result, camera->name()).arg(elapsed));
    if (!opening.isGood()) throw Problem(**opening.error);
}

QCoro::Task<> EosDeviceSessions::close(PtpCamera camera) {
    forget(camera); // even if the confirmation never comes
    const auto request = [&](const PtpCameraDevice::Done &done) { camera->closeSession(done); };
    const Answer closing = ask(request);
    co_await await(closing, 8);
    if (!closing.isGood())
        throw Problem(closing.error->value_or("相机会话关闭未完成，仍保持隔离，请稍后重试或重接相机"));
    log_("CAM_SESSION close_complete model=" + camera->name());
}
