#pragma once

#include "engine/glowcore.h"
#include "platform/native_library/native_library.h"

#include <QImage>
#include <memory>

// The colour part of the image engine, found when the program runs. Its functions keep no state and block.
class IccEngine {
public:
    static std::shared_ptr<const IccEngine> load(); // throws if the engine is missing

    void validate(const QByteArray &profile) const;

    // Brings the pixels (Format_RGBA8888) from their own colours, sRGB if `source` is empty, to the printer's.
    void transform(QImage &image, const QByteArray &source, const QByteArray &printer, int intent) const;

private:
    IccEngine();

    NativeLibrary library_ = openGlowcore();
    decltype(&::print_icc_validate) validate_ = nullptr;
    decltype(&::print_icc_transform) transform_ = nullptr;
};
