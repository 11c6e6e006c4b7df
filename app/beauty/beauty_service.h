#pragma once

#include "beauty/engine_processor.h"
#include "beauty/fallback_processor.h"
#include "beauty/gpu_processor.h"

#include <QScopeGuard>

// Gives whole photos their look, beside the screens. It never loses one: whoever calls it keeps the original and goes
// on with it when this fails.
class BeautyService {
public:
    // `chipMark`: see GpuProcessor.
    explicit BeautyService(QString chipMark = {}) : gpu_(std::move(chipMark)) {}
    BeautyService(std::shared_ptr<const EngineBinding> engine, std::chrono::milliseconds limit)
        : engine_(std::move(engine), limit) {}
    Q_DISABLE_COPY_MOVE(BeautyService)

    // Whether faces can be found and retouched at all: the library and its model are installed.
    QCoro::Task<bool> isReady();

    // The same bytes when the look changes nothing; throws with the engine's reason when no processor can do it.
    QCoro::Task<QByteArray> processImage(PhotoLook look, QByteArray jpeg);

    // The same by the engine or not at all, for whoever can ask a person what to do then.
    QCoro::Task<QByteArray> processByEngine(PhotoLook look, QByteArray jpeg);

    // The same for a page on which somebody tries looks: smaller, for the screen, and with what was found in it. It has
    // an engine of its own, so guests' photos don't queue behind it; endPreviews() gives its memory back.
    struct Preview {
        QImage picture;
        int faces = -1; // nobody looked for them
        BodyShaping bodies = {};
    };
    QCoro::Task<Preview> preview(PhotoLook look, QByteArray jpeg, int side);
    void endPreviews();

    // Live pictures rest while anybody's whole photo is being retouched, or they would change between retouched and
    // plain. Who uses an engine of its own for that counts it by keeping this.
    [[nodiscard]] auto countAsAtWork() {
        ++running_;
        return qScopeGuard([this] { --running_; });
    }
    bool isAtWork() const { return running_ > 0; }

    // After its driver took the booth down.
    bool isChipResting() const { return gpu_.isResting(); }

    const QString &latest() const { return engine_.latest(); } // how that photo went, for support

    // One more that stands in when those before it fail.
    void add(PhotoProcessor &next) { processors_.push_back(&next); }

    QCoro::Task<> warmUp() { return engine_.warmUp(); }
    QCoro::Task<std::shared_ptr<const EngineBinding>> engine() { return engine_.engine(); }

private:
    QCoro::Task<QByteArray> process(PhotoLook look, QByteArray jpeg, size_t first);

    EngineProcessor engine_;
    GpuProcessor gpu_;
    FallbackProcessor fallback_;
    std::vector<PhotoProcessor *> processors_{&engine_, &gpu_, &fallback_};
    std::unique_ptr<EngineWorker> previews_;
    int running_ = 0;
};
