#include "engine/face_list.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <span>
#include <utility>

namespace {

constexpr float least_confidence = 0.7f, least_size = 0.005f;

// The point at a share of the way along a line, counted by points.
Point along(std::span<const Point> line, float share) {
    const float at = share * float(line.size() - 1);
    const size_t before = size_t(at), after = std::min(before + 1, line.size() - 1);
    const float rest = at - float(before);
    return {line[before].x + rest * (line[after].x - line[before].x),
            line[before].y + rest * (line[after].y - line[before].y)};
}

bool dump_wanted() { return std::getenv("BEAUTY_LM_DUMP") != nullptr; }

void dump_regions(const FaceLandmarks &face) {
    static std::atomic<int> dumped = 0;
    if (dumped++ > 3) return;
    int first = 0;
    const auto next = [&](const auto &region) { return std::exchange(first, first + int(region.size())); };
    next(face.contour);
    const int left_eye = next(face.left_eye), right_eye = next(face.right_eye);
    next(face.left_brow), next(face.right_brow), next(face.nose), next(face.outer_lips);
    std::fprintf(stderr,
                 "[LM-REGION] contour=%zu leftEye=%zu(r%d) rightEye=%zu(r%d) lBrow=%zu rightBrow=%zu nose=%zu "
                 "outerLips=%zu total=%d bbox=%.4f,%.4f,%.4f,%.4f\n",
                 face.contour.size(), face.left_eye.size(), left_eye, face.right_eye.size(), right_eye,
                 face.left_brow.size(), face.right_brow.size(), face.nose.size(), face.outer_lips.size(), first,
                 face.left, face.top, face.width, face.height);
}

void dump_eyes(const FaceRecord &face, const ImageBuffer &image) {
    const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
    std::fprintf(stderr, "[LM-EYE] left=(%.1f,%.1f) right=(%.1f,%.1f) r=%.1f img=%dx%d bbox=(%.0f,%.0f,%.0f,%.0f)\n",
                 left.x, left.y, right.x, right.y, eye_radius(face), image.width, image.height, face.box_x, face.box_y,
                 face.box_w, face.box_h);
}

} // namespace

std::optional<FaceRecord> face_record(const FaceLandmarks &face, int width, int height) {
    const float box = face.left + face.top + face.width + face.height;
    if (!(face.confidence >= least_confidence) || !std::isfinite(face.confidence + box)) return {};
    if (face.width <= least_size || face.height <= least_size) return {};
    bool inside = true;
    const auto in_pixels = [&](const auto &region) {
        std::vector<Point> points;
        for (const FacePoint &point : region) {
            inside &= point.x >= 0 && point.x <= 1 && point.y >= 0 && point.y <= 1;
            points.push_back({point.x * width, point.y * height});
        }
        return points;
    };
    FaceRecord record;
    const auto add = [&](const std::vector<Point> &region, int count) {
        for (int i = 0; i < count; ++i)
            record.points.push_back(along(region, float(i) / float(count - 1)));
    };
    record.contour = in_pixels(face.contour);
    record.inner_lips = in_pixels(face.inner_lips);
    add(record.contour, 21);
    add(in_pixels(face.left_brow), 2);
    add(in_pixels(face.right_brow), 2);
    add(in_pixels(face.left_eye), 5);
    add(in_pixels(face.right_eye), 5);
    add(in_pixels(face.nose), 4);
    add(in_pixels(face.outer_lips), 10);
    if (!inside) return {};
    record.box_x = face.left * width;
    record.box_y = face.top * height;
    record.box_w = record.face_w = face.width * width;
    record.box_h = record.face_h = face.height * height;
    record.centre_x = record.box_x + record.box_w / 2;
    record.centre_y = record.box_y + record.box_h / 2;
    return record;
}

FaceList build_face_list(const ImageBuffer &image, int side) {
    if (image.empty()) return {};
    const bool dump = dump_wanted();
    FaceList faces;
    for (const FaceLandmarks &found :
         detect_face_landmarks(image.row(0), image.width, image.height, size_t(image.stride()), side)) {
        if (dump) dump_regions(found);
        const auto face = face_record(found, image.width, image.height);
        if (!face) continue;
        if (dump) dump_eyes(*face, image);
        faces.push_back(*face);
    }
    return faces;
}

Point centre_of(const FaceRecord &face, landmarks::Run run) {
    Point sum;
    if (face.points.size() < size_t(run.first + run.count)) return sum;
    for (int i = run.first; i < run.first + run.count; ++i) {
        sum.x += face.points[i].x;
        sum.y += face.points[i].y;
    }
    return {sum.x / float(run.count), sum.y / float(run.count)};
}

float eye_radius(const FaceRecord &face) {
    if (face.points.size() < 30) return 0;
    const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
    return std::hypot(left.x - right.x, left.y - right.y) / 4;
}
