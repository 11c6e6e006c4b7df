#pragma once

#include "engine/beauty_pass.h"
#include "engine/face_tracker.h"
#include "engine/glowcore.h"
#include "engine/portrait_geometry.h"

#include <chrono>

// One engine instance: its limits, the settings that outlive a run, and the faces of the latest live frame.
class BeautyContext {
public:
    using Clock = std::chrono::steady_clock;

    explicit BeautyContext(const BeautyEngineConfig *config); // throws std::invalid_argument

    // The faces of the frame, which a quick run of live frames may take over from the one before.
    FaceList find_faces(const ImageBuffer &image, const RunSettings &settings, Clock::time_point now = Clock::now());

    int preview_max_side() const { return preview_max_side_; }
    int capture_max_side() const { return capture_max_side_; }

    std::optional<SkinDetails> details;
    PortraitGeometry geometry;
    GeometryStatus status; // of the latest run

private:
    int preview_max_side_, capture_max_side_, face_reuse_limit_;
    FaceTracker tracker_;
    FaceList last_faces_;
    int last_width_ = 0, last_height_ = 0, reused_ = 0;
    int empty_frames_ = 0; // since the last live frame with a face
    Clock::time_point last_time_;
};
