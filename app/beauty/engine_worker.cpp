/*
 * Turns requests into jobs for the worker's thread, where a job can reuse the engine left by the
 * one before. Photos and live frames share run(), which compares the wanted side and stream with
 * those of the standing engine. Photos pass an empty source.
 */
#include "beauty/engine_worker.h"

EngineWorker::EngineWorker(std::shared_ptr<const EngineBinding> engine, int faceReuseLimit,
                           std::optional<std::chrono::milliseconds> limit)
    : binding_(std::move(engine)), faceReuseLimit_(faceReuseLimit), thread_(limit) {}

QCoro::Task<EngineContext::Photo> EngineWorker::retouch(QByteArray jpeg, EngineRunParams params,
                                                        std::optional<std::chrono::milliseconds> limit) {
    // Copies what it needs, as it runs later in another thread.
    const auto job = [=](EngineContext &context) { return context.retouch(jpeg, params); };
    return run<EngineContext::Photo>(params.block.max_side, {}, job, limit);
}

QCoro::Task<EngineContext::Frame> EngineWorker::retouchFrame(QByteArray jpeg, EngineRunParams params, QString source) {
    return run<EngineContext::Frame>(params.block.max_side, source,
                                     [=](EngineContext &context) { return context.retouchFrame(jpeg, params); });
}

void EngineWorker::releaseEngine() {
    // Posted, because only the thread may touch engine_.
    thread_.post([this] { engine_.reset(); });
}

template <class Result>
QCoro::Task<Result> EngineWorker::run(int side, QString source, std::function<Result(EngineContext &)> job,
                                      std::optional<std::chrono::milliseconds> limit) {
    const auto work = [this, side, source, job] {
        try {
            if (engine_ && (engine_->side != side || engine_->source != source)) engine_.reset();
            if (!engine_) engine_.emplace(side, source, binding_, faceReuseLimit_);
            return job(engine_->context);
        } catch (...) {
            // The context dies here, in its own thread, before the error travels on.
            engine_.reset();
            throw;
        }
    };
    return thread_.run<Result>(work, limit);
}
