/*
 * Steadies the boxes, centres and landmarks of faces from frame to frame, with a separate filter
 * for each value. follow() runs a copy of the detected list through them. Their state outlives the
 * call, so frames must come in order.
 */
#include "engine/face_tracker.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// How far a low-pass filter of this frequency moves towards a new value.
float weight(float hertz, float seconds) { return 1 / (1 + 1 / (2 * std::numbers::pi_v<float> * hertz) / seconds); }

} // namespace

// The first value passes unchanged. Later the smoothed speed raises the cutoff from 1 hertz: at
// speed 0 and 30 frames a second, step is about 0.17.
float FaceTracker::Filter::next(float x, float seconds, float beta) {
    if (!started) {
        started = true;
        return value = x;
    }
    const float slow = weight(1, seconds);
    speed = slow * (x - value) / seconds + (1 - slow) * speed;
    const float step = weight(1 + beta * std::abs(speed), seconds);
    return value = step * x + (1 - step) * value;
}

FaceList FaceTracker::follow(const FaceList &detected, float seconds) {
    const auto same_points = [](const Face &face, const FaceRecord &record) {
        return face.x.size() == record.points.size();
    };
    // Another number of faces or landmarks restarts all filters, since state is matched by index.
    if (!std::ranges::equal(faces_, detected, same_points)) {
        faces_.clear();
        for (const FaceRecord &record : detected) {
            faces_.push_back(
                {{}, std::vector<Filter>(record.points.size()), std::vector<Filter>(record.points.size())});
        }
    }
    // next() divides by the time, so it must not be 0.
    seconds = std::max(seconds, 0.001f);
    FaceList followed = detected;
    for (size_t i = 0; i < followed.size(); ++i) {
        FaceRecord &record = followed[i];
        Face &face = faces_[i];
        // Relates speed to face width: one width a second gives a cutoff of 7 hertz.
        const float beta = 6 / std::max(record.face_w, 1.f);
        Filter *box = face.box;
        for (float *value : {&record.box_x, &record.box_y, &record.box_w, &record.box_h, &record.face_w, &record.face_h,
                             &record.centre_x, &record.centre_y}) {
            *value = (box++)->next(*value, seconds, beta);
        }
        for (size_t p = 0; p < record.points.size(); ++p) {
            record.points[p] = {face.x[p].next(record.points[p].x, seconds, beta),
                                face.y[p].next(record.points[p].y, seconds, beta)};
        }
        // The contour repeats the first landmarks, so it takes their steadied values.
        const size_t contour = std::min(record.contour.size(), record.points.size());
        std::copy_n(record.points.begin(), contour, record.contour.begin());
    }
    return followed;
}
