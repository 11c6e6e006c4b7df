#pragma once

#include "beauty/gpu_binding.h"
#include "beauty/photo_processor.h"
#include "beauty/watched_thread.h"

// The graphics chip: it finds faces as the engine does, but knows fewer settings. Nothing of it is loaded before the
// engine fails for the first time.
class GpuProcessor : public PhotoProcessor {
public:
    static constexpr std::chrono::seconds usualLimit{3}; // for one photo; then the next processor has its turn

    // `mark` is a file that lies there while the chip works. One that is left over tells that its driver took the
    // program down, or the whole machine: then the chip rests until the next start. Empty: no file.
    explicit GpuProcessor(QString mark = {}, std::shared_ptr<const GpuBinding> bridge = {},
                          std::chrono::milliseconds limit = usualLimit);

    bool isResting() const { return isResting_; }

    QCoro::Task<QByteArray> process(PhotoLook look, QByteArray jpeg) override;

private:
    QByteArray retouch(const PhotoLook &look, const QByteArray &jpeg);

    const QString mark_;
    bool isResting_ = false;
    std::shared_ptr<const GpuBinding> bridge_; // belongs to the thread
    WatchedThread thread_;
};
