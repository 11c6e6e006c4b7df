#pragma once

#include "beauty/engine_worker.h"

// Retouches whole photos in the engine, beside the screens. It never loses one: whoever calls it keeps the original and
// goes on with it when this fails.
class BeautyService {
public:
    static constexpr int fullSide = 4096;

    // Whether faces can be found and retouched at all: the library and its model are installed.
    QCoro::Task<bool> isReady();

    // The same bytes when the config changes nothing; throws with the reason when the engine can't do it.
    QCoro::Task<QByteArray> processImage(BeautyConfig config, QByteArray jpeg);

    // Takes the time that the first run needs, before anybody waits. Failures are only logged.
    QCoro::Task<> warmUp();

    // The library; everybody shares one loading, and a failed one stays failed.
    QCoro::Task<std::shared_ptr<const EngineBinding>> engine();

private:
    QCoro::Task<EngineWorker *> worker();

    using Loading = async::Shared<std::shared_ptr<const EngineBinding>>;
    std::optional<Loading> loading_;
    std::unique_ptr<EngineWorker> worker_;
};
