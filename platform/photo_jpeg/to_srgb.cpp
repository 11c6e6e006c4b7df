/*
 * Converts decoded JPEG pixels to sRGB in place, or tells whether a JPEG needs it. The profile
 * comes from the file's ICC data or, failing that, from an Exif hint of Adobe RGB; Little CMS
 * opens it, a few sample colours are tried, and it is applied if these visibly change. An empty,
 * oversized, unreadable or non-RGB profile gives no transform, and the pixels then stay as they
 * are.
 */
#include "platform/photo_jpeg/jpeg_markers.h"
#include "platform/worker_pool/worker_pool.h"

#include <lcms2.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace photo_jpeg {
namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

constexpr size_t largest_profile = 16 << 20;

Bytes make_adobe_rgb() {
    const cmsCIExyY white{0.3127, 0.329, 1};
    const cmsCIExyYTRIPLE primaries{{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}};
    cmsToneCurve *const curve = cmsBuildGamma(nullptr, 563. / 256), *const curves[] = {curve, curve, curve};
    const Profile profile(cmsCreateRGBProfile(&white, &primaries, curves), cmsCloseProfile);
    cmsFreeToneCurve(curve);
    cmsUInt32Number size = 0;
    // Without a buffer, the first call just reports the size that the second one needs.
    cmsSaveProfileToMem(profile.get(), nullptr, &size);
    Bytes bytes(size);
    cmsSaveProfileToMem(profile.get(), bytes.data(), &size);
    return bytes;
}

Transform transform_from(ByteView icc, cmsUInt32Number layout) {
    Transform transform(nullptr, cmsDeleteTransform);
    if (icc.empty() || icc.size() > largest_profile) return transform;
    const Profile from(cmsOpenProfileFromMem(icc.data(), cmsUInt32Number(icc.size())), cmsCloseProfile);
    if (!from || cmsGetColorSpace(from.get()) != cmsSigRgbData) return transform;
    const Profile to(cmsCreate_sRGBProfile(), cmsCloseProfile);
    // Alpha has to be copied explicitly, or Little CMS leaves the output's fourth byte unwritten
    // and changes_colours would compare uninitialised memory.
    constexpr cmsUInt32Number flags = cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_COPY_ALPHA;
    transform.reset(cmsCreateTransform(from.get(), layout, to.get(), layout, INTENT_RELATIVE_COLORIMETRIC, flags));
    return transform;
}

// Most profiles say sRGB in other words. A few colours from all over tell.
bool changes_colours(const Transform &transform, int channels) {
    uint8_t before[6 * 6 * 6 * 4], after[sizeof before];
    int count = 0;
    for (int colour = 0; colour < 6 * 6 * 6; ++colour) {
        uint8_t *const pixel = before + count++ * channels;
        // The base 6 digits of colour pick steps of 51: 100 has the digits 4, 4, 2, so 204, 204,
        // 102. Whether red or blue comes first doesn't matter, as the grid is the same either way.
        pixel[0] = uint8_t(colour % 6 * 51);
        pixel[1] = uint8_t(colour / 6 % 6 * 51);
        pixel[2] = uint8_t(colour / 36 * 51);
        if (channels == 4) pixel[3] = 255;
    }
    cmsDoTransform(transform.get(), before, after, cmsUInt32Number(count));
    return !std::equal(before, before + count * channels, after, [](int a, int b) { return std::abs(a - b) <= 2; });
}

} // namespace

Bytes colour_profile(std::span<const Segment> segments) {
    const Bytes icc = collect_icc(segments);
    const auto exif = std::ranges::find_if(segments, is_exif);
    // An embedded profile wins over the Exif hint; with neither, the empty icc goes back and means
    // no conversion.
    if (!icc.empty() || exif == segments.end() || !means_adobe_rgb(exif->body)) return icc;
    static const Bytes adobe_rgb = make_adobe_rgb();
    return adobe_rgb;
}

void to_srgb(ByteView icc, uint8_t *pixels, Size size, size_t stride, PixelFormat format) {
    if (icc.empty() || format == PixelFormat::grey) return;
    const Transform transform = transform_from(icc, format == PixelFormat::bgra   ? TYPE_BGRA_8
                                                    : format == PixelFormat::rgba ? TYPE_RGBA_8
                                                                                  : TYPE_RGB_8);
    if (!transform || !changes_colours(transform, bytes_per_pixel(format))) return;
    parallel_rows(0, size.height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            uint8_t *const row = pixels + size_t(y) * stride;
            // One transform serves all workers. Input and output share a layout, so a row can be
            // converted onto itself, and bytes past the width stay untouched.
            cmsDoTransform(transform.get(), row, row, cmsUInt32Number(size.width));
        }
    });
}

bool needs_srgb(ByteView jpeg) {
    const Transform transform = transform_from(colour_profile(header_segments(jpeg)), TYPE_RGB_8);
    return transform && changes_colours(transform, 3);
}

} // namespace photo_jpeg
