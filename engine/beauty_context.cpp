/*
 * Checks an engine's limits once and then decides for each picture how its faces are found: taken
 * over from the last one, or searched for anew and, in a steady run of live frames, passed through
 * the tracker. The size, time and faces of the previous call steer the choice, so pictures must
 * come in order and from one thread at a time.
 */
#include "engine/beauty_context.h"

#include "engine/face_detection.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr int default_preview = 1280, default_capture = 4096, largest_side = 8192, most_reuses = 30;
constexpr int deserted_after = 25, live_search_interval = 5; // frames
constexpr int widest_live_frame = 1024;                      // exclusive

bool in_range(int value, int largest) { return value >= 0 && value <= largest; }

} // namespace

BeautyContext::BeautyContext(const BeautyEngineConfig *config) {
    if (!config || !in_range(config->preview_max_side, largest_side) ||
        !in_range(config->capture_max_side, largest_side) || !in_range(config->face_reuse_limit, most_reuses)) {
        throw std::invalid_argument("Invalid beauty engine configuration");
    }
    // Zero means the default here, while a face_reuse_limit of zero makes `steady` false below and
    // so rules out both reuse and tracking.
    preview_max_side_ = config->preview_max_side > 0 ? config->preview_max_side : default_preview;
    capture_max_side_ = config->capture_max_side > 0 ? config->capture_max_side : default_capture;
    face_reuse_limit_ = config->face_reuse_limit;
}

FaceList BeautyContext::find_faces(const ImageBuffer &image, const RunSettings &settings, Clock::time_point now) {
    const float seconds = std::chrono::duration<float>(now - std::exchange(last_time_, now)).count();
    const bool same_size = image.width == last_width_ && image.height == last_height_;
    if (!same_size) {
        last_faces_.clear();
        reused_ = 0;
        last_width_ = image.width;
        last_height_ = image.height;
    }
    const bool steady = face_reuse_limit_ > 0 && image.width < widest_live_frame && settings.live_preview &&
                        seconds < 0.3f && same_size;
    const bool needs_landmarks = geometry.shapes_faces() || settings.reshapes_faces();
    // With a limit of 3, one search serves its own frame and the next three.
    if (steady && !needs_landmarks && !last_faces_.empty() && reused_ < face_reuse_limit_) {
        ++reused_;
        return last_faces_;
    }
    // A booth that nobody stands at would search in vain all day.
    const bool searches = empty_frames_ < deserted_after || empty_frames_ % live_search_interval == 0;
    // After 25 empty results in a row the search is still full, after 26 to 29 it is a glance,
    // after 30 full again.
    const FaceSearch live = searches ? FaceSearch::live : FaceSearch::glance;
    last_faces_ = build_face_list(image, settings.live_preview ? live : FaceSearch::photo);
    empty_frames_ = last_faces_.empty() ? empty_frames_ + 1 : 0;
    if (steady) {
        last_faces_ = tracker_.follow(last_faces_, std::clamp(seconds, 0.004f, 0.5f));
    } else {
        tracker_.forget();
    }
    reused_ = 0;
    return last_faces_;
}
