/*
 * Picks one format from the list that a camera offers. Each entry in ordinary memory is narrowed
 * to a single fixed format by read, and largest keeps the one with the best rank. The live and the
 * photo choice differ only in the test that ranks first.
 */
#include <gst/gst.h> // before Qt, whose keywords are names in GLib

#include "platform/capture_devices/webcam_format.h"

#include <climits>
#include <optional>
#include <tuple>

namespace {

struct Candidate {
    WebcamFormat format;
    double rate = 0;
};

std::optional<Candidate> read(const GstStructure *offered) {
    const bool isJpeg = gst_structure_has_name(offered, "image/jpeg");
    if (!isJpeg && !gst_structure_has_name(offered, "video/x-raw")) return {};
    // Fixating changes a structure in place, and the offered one belongs to the caller.
    GstStructure *chosen = gst_structure_copy(offered);
    // The nearest value to INT_MAX is the largest of a list or range. This has to precede the
    // general fixate, which would settle the size by its own rule.
    gst_structure_fixate_field_nearest_int(chosen, "width", INT_MAX);
    gst_structure_fixate_field_nearest_int(chosen, "height", INT_MAX);
    if (gst_structure_has_field(chosen, "framerate"))
        gst_structure_fixate_field_nearest_fraction(chosen, "framerate", 30, 1);
    gst_structure_fixate(chosen);

    Candidate candidate{.format = {.isJpeg = isJpeg}};
    int pictures = 0, seconds = 1;
    const bool isWhole = gst_structure_get_int(chosen, "width", &candidate.format.width) &&
                         gst_structure_get_int(chosen, "height", &candidate.format.height);
    if (gst_structure_get_fraction(chosen, "framerate", &pictures, &seconds) && seconds > 0)
        candidate.rate = double(pictures) / seconds;
    // The caps take over `chosen`, so they are made even if the size is missing; otherwise it
    // would leak.
    candidate.format.caps.reset(gst_caps_new_full(chosen, nullptr), gst_caps_unref);
    return isWhole ? std::optional(candidate) : std::nullopt;
}

// A JPEG is made smaller while it is decoded. Other pictures cost what they have.
bool isLive(const Candidate &candidate) {
    return candidate.rate >= 25 && (candidate.format.isJpeg || candidate.format.height <= 1080);
}

WebcamFormat largest(const GstCaps *offered, bool isWanted(const Candidate &)) {
    const auto rank = [&](const Candidate &candidate) {
        // Compared from left to right. For live pictures 1280x720 at 30 beats 1920x1080 at 5; if
        // no entry is wanted, the largest still wins.
        return std::tuple(isWanted(candidate), candidate.format.pixels(), candidate.rate, candidate.format.isJpeg);
    };
    std::optional<Candidate> best;
    for (guint i = 0; offered && i < gst_caps_get_size(offered); ++i) {
        if (!gst_caps_features_is_equal(gst_caps_get_features(offered, i), GST_CAPS_FEATURES_MEMORY_SYSTEM_MEMORY))
            continue; // interlaced, or left in the graphics card
        const auto candidate = read(gst_caps_get_structure(offered, i));
        if (candidate && (!best || rank(*candidate) > rank(*best))) best = candidate;
    }
    return best ? best->format : WebcamFormat();
}

} // namespace

WebcamFormat liveFormat(const GstCaps *offered) { return largest(offered, isLive); }
WebcamFormat photoFormat(const GstCaps *offered) {
    return largest(offered, [](const Candidate &) { return true; });
}
