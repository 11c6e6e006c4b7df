/*
 * Averages a run of landmarks, and from the centres of both eyes derives a radius that scales with
 * the face.
 */
#include "engine/face_list.h"

#include <cmath>

Point centre_of(const FaceRecord &face, landmarks::Run run) {
    Point sum;
    if (face.points.size() < size_t(run.first + run.count)) return sum;
    for (int i = run.first; i < run.first + run.count; ++i) {
        sum.x += face.points[i].x;
        sum.y += face.points[i].y;
    }
    return {sum.x / run.count, sum.y / run.count};
}

float eye_radius(const FaceRecord &face) {
    if (face.points.size() < 30) return 0;
    const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
    // Eyes 120 pixels apart give a radius of 30.
    return std::hypot(left.x - right.x, left.y - right.y) / 4;
}
