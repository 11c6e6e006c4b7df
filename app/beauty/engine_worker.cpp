#include "beauty/engine_worker.h"

#include "platform/serial_queue/serial_queue.h"

#include <QPromise>

// The engine, its context and its last-error text belong to this thread alone.
class EngineWorker::Thread {
public:
    struct Engine {
        Engine(int side, const QString &source, std::shared_ptr<const EngineBinding> engine, int reuse)
            : side(side), source(source), context(std::move(engine), side, reuse) {}

        int side;
        QString source;
        EngineContext context;
    };

    std::optional<Engine> engine; // touched on the queue only
    SerialQueue queue;            // ends before the engine dies
};

EngineWorker::EngineWorker(std::shared_ptr<const EngineBinding> engine, int faceReuseLimit,
                           std::optional<std::chrono::milliseconds> limit)
    : engine_(std::move(engine)), faceReuseLimit_(faceReuseLimit), limit_(limit) {}

EngineWorker::~EngineWorker() = default;

QCoro::Task<EngineContext::Photo> EngineWorker::retouch(QByteArray jpeg, EngineRunParams params) {
    return run<EngineContext::Photo>(params.block.max_side, {},
                                     [=](EngineContext &context) { return context.retouch(jpeg, params); });
}

QCoro::Task<EngineContext::Frame> EngineWorker::retouchFrame(QByteArray jpeg, EngineRunParams params, QString source) {
    return run<EngineContext::Frame>(params.block.max_side, source,
                                     [=](EngineContext &context) { return context.retouchFrame(jpeg, params); });
}

void EngineWorker::releaseEngine() {
    if (thread_) thread_->queue.post([thread = thread_.get()] { thread->engine.reset(); });
}

template <class Result>
QCoro::Task<Result> EngineWorker::run(int side, QString source, std::function<Result(EngineContext &)> job) {
    const QDeadlineTimer end = limit_ ? QDeadlineTimer(*limit_) : QDeadlineTimer(QDeadlineTimer::Forever);
    return jobs_.run([this, side, source, job, end] { return runNow(side, source, job, end); });
}

template <class Result>
QCoro::Task<Result> EngineWorker::runNow(int side, QString source, std::function<Result(EngineContext &)> job,
                                         QDeadlineTimer end) {
    if (!latest_.isFinished()) throw Problem("引擎仍停在之前的一张照片上");
    if (!thread_) thread_ = std::make_unique<Thread>();
    const auto promise = std::make_shared<QPromise<Result>>();
    promise->start();
    latest_ = QFuture<void>(promise->future());
    thread_->queue.post(
        [engine = engine_, reuse = faceReuseLimit_, thread = thread_.get(), side, source, job, promise] {
            auto &own = thread->engine;
            try {
                if (own && (own->side != side || own->source != source)) own.reset();
                if (!own) own.emplace(side, source, engine, reuse);
                promise->addResult(job(own->context));
            } catch (...) {
                own.reset();
                promise->setException(std::current_exception());
            }
            promise->finish();
        });

    const auto answer = [](QFuture<Result> future) -> QCoro::Task<Result> { co_return co_await future; };
    auto result = answer(promise->future());
    if (end.isForever()) co_return co_await result;
    auto limited = async::withTimeout(std::move(result), std::chrono::milliseconds(end.remainingTime()));
    co_return co_await limited;
}
