#pragma once

#include "gpu_bridge/glowlink.h"
#include "looks/colour_matrix.h"
#include "platform/native_library/native_library.h"

#include <QByteArray>
#include <memory>

// The functions of the library that retouches on the graphics chip, found by name when the program runs.
class GpuBinding {
public:
    // Throws with a message for the log if the library is missing or lacks a function.
    static std::shared_ptr<const GpuBinding> load();

    struct Strengths { // as the library takes them
        float smoothing = 0, whitening = 0, brightness = 0;
        float faceSlim = 0.5f, chinSlim = 0.5f, headShrink = 0.5f, eyeScale = 0.5f;
        float grain = 0;
    };

    // Blocking. Both throw when there is no chip, or when it fails.
    QString chip() const;
    QByteArray retouch(const QByteArray &jpeg, const Strengths &strengths, const ColorMatrix &colours) const;

    // Named as in the library.
    decltype(&::bridge_describe_chip) bridge_describe_chip = nullptr;
    decltype(&::bridge_apply_beauty_gpu_v2) bridge_apply_beauty_gpu_v2 = nullptr;
    decltype(&::bridge_free_buffer) bridge_free_buffer = nullptr;

private:
    GpuBinding();

    NativeLibrary library_;
};
