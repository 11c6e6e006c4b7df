/*
 * Converts RGBA pixels in place from a source profile, or sRGB when none is given, to a printer's
 * profile with Little CMS. Both entry points check sizes first, then open the profiles, then build
 * a transform, and each stage has its own negative code: -1 arguments, -2 printer profile, -3
 * source, -4 transform. The conversion then runs in blocks of pixels on the worker threads.
 * Profiles and transforms are held by owning pointers, so early returns release them.
 */
#include "engine/glowcore.h"
#include "platform/worker_pool/worker_pool.h"

#include <lcms2.h>

#include <algorithm>
#include <memory>

namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

constexpr uint32_t smallest_profile = 132, largest_profile = 16 << 20, most_pixels = 64'000'000, last_intent = 3;

// Gives null both for bytes that do not parse and for profiles that are not RGB, since the
// transforms read and write RGBA.
Profile open_rgb_profile(const uint8_t *bytes, uint32_t length) {
    Profile profile(cmsOpenProfileFromMem(bytes, length), cmsCloseProfile);
    if (profile && cmsGetColorSpace(profile.get()) != cmsSigRgbData) profile.reset();
    return profile;
}

Profile open_printer_profile(const uint8_t *bytes, uint32_t length) {
    Profile profile = open_rgb_profile(bytes, length);
    if (!profile) return profile;
    const cmsProfileClassSignature kind = cmsGetDeviceClass(profile.get());
    if (kind != cmsSigDisplayClass && kind != cmsSigOutputClass && kind != cmsSigColorSpaceClass) profile.reset();
    return profile;
}

Profile srgb() { return {cmsCreate_sRGBProfile(), cmsCloseProfile}; }

Transform make_transform(const Profile &from, const Profile &to, uint32_t intent) {
    constexpr cmsUInt32Number flags = cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_COPY_ALPHA;
    return {cmsCreateTransform(from.get(), TYPE_RGBA_8, to.get(), TYPE_RGBA_8, intent, flags), cmsDeleteTransform};
}

} // namespace

// Builds a trial transform from sRGB and throws it away, so a profile that parses but cannot be
// used is found before printing.
int32_t print_icc_validate(const uint8_t *profile, uint32_t length) {
    if (!profile || length < smallest_profile || length > largest_profile) return -1;
    const Profile printer = open_printer_profile(profile, length);
    if (!printer) return -2;
    const Profile source = srgb();
    if (!source) return -3;
    return make_transform(source, printer, INTENT_RELATIVE_COLORIMETRIC) ? 0 : -4;
}

int32_t print_icc_transform(uint8_t *pixels, uint32_t pixel_count, const uint8_t *source, uint32_t source_length,
                            const uint8_t *destination, uint32_t destination_length, uint32_t intent) {
    if (!pixels || !destination || pixel_count < 1 || pixel_count > most_pixels ||
        destination_length < smallest_profile || destination_length > largest_profile ||
        source_length > largest_profile || intent > last_intent) {
        return -1;
    }
    const Profile to = open_printer_profile(destination, destination_length);
    if (!to) return -2;
    if (source_length > 0 && !source) return -3;
    const Profile from = source_length > 0 ? open_rgb_profile(source, source_length) : srgb();
    if (!from) return -3;
    const Transform transform = make_transform(from, to, intent);
    if (!transform) return -4;
    constexpr int block = 4096; // pixels
    // Ranges count blocks, not rows. 10,000 pixels make 3 blocks, and the last runs from 8192 to
    // 10,000 instead of 12,288.
    const auto convert = [&](int begin, int end) {
        const uint32_t first = uint32_t(begin) * block, last = std::min(uint32_t(end) * block, pixel_count);
        uint8_t *const from_here = pixels + size_t(first) * 4;
        cmsDoTransform(transform.get(), from_here, from_here, last - first);
    };
    try {
        parallel_rows(0, int((pixel_count + block - 1) / block), convert);
        return 0;
    } catch (...) { // the first call starts the threads
        return -4;
    }
}
