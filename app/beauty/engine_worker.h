#pragma once

#include "beauty/engine_binding.h"
#include "beauty/watched_thread.h"

// Runs one engine in a thread of its own, one job after another. After a failure, or when another working side is asked
// for, the next job gets a fresh engine.
class EngineWorker {
public:
    EngineWorker(std::shared_ptr<const EngineBinding> engine, int faceReuseLimit,
                 std::optional<std::chrono::milliseconds> limit);
    Q_DISABLE_COPY(EngineWorker)

    QCoro::Task<EngineContext::Photo> retouch(QByteArray jpeg, EngineRunParams params,
                                              std::optional<std::chrono::milliseconds> limit = {});

    // `source` names the stream: the faces of one stream are of no use for another.
    QCoro::Task<EngineContext::Frame> retouchFrame(QByteArray jpeg, EngineRunParams params, QString source);

    void releaseEngine(); // gives its memory back, after the running job

private:
    struct Engine {
        Engine(int side, const QString &source, std::shared_ptr<const EngineBinding> engine, int reuse)
            : side(side), source(source), context(std::move(engine), side, reuse) {}

        int side;
        QString source;
        EngineContext context;
    };

    template <class Result>
    QCoro::Task<Result> run(int side, QString source, std::function<Result(EngineContext &)> job,
                            std::optional<std::chrono::milliseconds> limit = {});

    const std::shared_ptr<const EngineBinding> binding_;
    const int faceReuseLimit_;
    std::optional<Engine> engine_; // with its last-error text, it belongs to the thread alone
    WatchedThread thread_;         // ends before the engine dies
};
