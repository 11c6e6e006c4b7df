#pragma once

#include "base/chain.h"
#include "beauty/engine_binding.h"

#include <QDeadlineTimer>
#include <optional>

// Runs one engine in a thread of its own, one job after another. After a failure, or when another working side is asked
// for, the next job gets a fresh engine.
class EngineWorker {
public:
    // A photo that isn't done `limit` after it was asked for fails, but the thread is left alone with its run: a thread
    // that is stopped inside the engine would lock it for ever. Until that run ends after all, every other fails at
    // once.
    EngineWorker(std::shared_ptr<const EngineBinding> engine, int faceReuseLimit,
                 std::optional<std::chrono::milliseconds> limit);
    ~EngineWorker();
    Q_DISABLE_COPY(EngineWorker)

    QCoro::Task<EngineContext::Photo> retouch(QByteArray jpeg, EngineRunParams params);

    // `source` names the stream: the faces of one stream are of no use for another.
    QCoro::Task<EngineContext::Frame> retouchFrame(QByteArray jpeg, EngineRunParams params, QString source);

    void releaseEngine(); // gives its memory back, after the running job

private:
    class Thread;

    template <class Result>
    QCoro::Task<Result> run(int side, QString source, std::function<Result(EngineContext &)> job);
    template <class Result>
    QCoro::Task<Result> runNow(int side, QString source, std::function<Result(EngineContext &)> job,
                               QDeadlineTimer end);

    const std::shared_ptr<const EngineBinding> engine_;
    const int faceReuseLimit_;
    const std::optional<std::chrono::milliseconds> limit_;
    async::Chain jobs_;
    std::unique_ptr<Thread> thread_;
    QFuture<void> latest_; // the run that the thread was given last
};
