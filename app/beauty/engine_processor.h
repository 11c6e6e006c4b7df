#pragma once

#include "beauty/engine_worker.h"
#include "beauty/photo_processor.h"

// The retouch engine: the only one that finds faces and knows every setting.
class EngineProcessor : public PhotoProcessor {
public:
    static constexpr int fullSide = 4096;
    static constexpr std::chrono::seconds usualLimit{10}; // for one photo; then the next processor has its turn

    EngineProcessor() = default;
    EngineProcessor(std::shared_ptr<const EngineBinding> engine, std::chrono::milliseconds limit);

    // The library; everybody shares one loading, and a failed one stays failed.
    QCoro::Task<std::shared_ptr<const EngineBinding>> engine();

    QCoro::Task<QByteArray> process(PhotoLook look, QByteArray jpeg) override {
        return processWithin(limit_, look, jpeg);
    }
    QCoro::Task<QByteArray> processWithin(std::chrono::milliseconds limit, PhotoLook look, QByteArray jpeg);

    // How the latest photo went, for a report to support; empty before the first.
    const QString &latest() const { return latest_; }

    // Takes the time that the first run needs, before anybody waits. Failures are only logged.
    QCoro::Task<> warmUp();

private:
    QCoro::Task<EngineWorker *> worker();

    using Loading = async::Shared<std::shared_ptr<const EngineBinding>>;
    const std::chrono::milliseconds limit_ = usualLimit;
    std::optional<Loading> loading_;
    std::unique_ptr<EngineWorker> worker_;
    QString latest_;
};

// Such as "2027-06-12T21:40:05 faces=2".
QString retouchNote(const QString &outcome);
