/*
 * Passes frames, failures and the end on to the listeners of one camera, and signals when the
 * first comes and the last leaves. The callers own the listeners; here they are only QPointers.
 * Both signals go through zero timers, so they come from the event loop and not from within admit
 * or a destructor.
 */
#include "ptp/live_audience.h"

LiveAudience::LiveAudience() {
    coming_.setSingleShot(true);
    connect(&coming_, &QTimer::timeout, this, [this] {
        if (!deviceKey_.isEmpty()) emit wanted(deviceKey_);
    });
    leaving_.setSingleShot(true);
    connect(&leaving_, &QTimer::timeout, this, [this] {
        if (!listeners_.empty()) return; // somebody came in meanwhile
        deviceKey_.clear();
        emit abandoned();
    });
}

std::unique_ptr<LiveFrames> LiveAudience::admit(const QString &deviceKey) {
    const bool isFirst = deviceKey_ != deviceKey;
    if (isFirst)
        for (const auto &listener : dismiss())
            if (listener) emit listener->takenOver();
    auto frames = std::make_unique<LiveFrames>();
    connect(frames.get(), &QObject::destroyed, this, &LiveAudience::oneLeft);
    listeners_.emplace_back(frames.get());
    deviceKey_ = deviceKey;
    if (isFirst) coming_.start(0); // it listens by then
    return frames;
}

void LiveAudience::show(const QByteArray &jpeg) {
    const auto listeners = listeners_; // one may leave while it is told
    for (const auto &listener : listeners)
        if (listener) emit listener->frame(jpeg);
}

void LiveAudience::fail(const Problem &problem) {
    for (const auto &listener : dismiss())
        if (listener) emit listener->failed(problem);
}

void LiveAudience::end() {
    for (const auto &listener : dismiss())
        if (listener) emit listener->ended();
}

std::vector<QPointer<LiveFrames>> LiveAudience::dismiss() {
    // The state is emptied before anyone is told. When dismissed listeners are destroyed later,
    // oneLeft finds none to erase and starts no timer.
    deviceKey_.clear();
    return std::exchange(listeners_, {});
}

void LiveAudience::oneLeft() {
    // QPointers are already null when destroyed is emitted, which is how the leaver is found.
    const auto gone = std::erase_if(listeners_, [](const auto &listener) { return !listener; });
    if (gone > 0 && listeners_.empty()) leaving_.start(0); // listeners may leave at the program's end, after all work
}
