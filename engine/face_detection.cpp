/*
 * Runs the landmark detector over a picture and turns each face it is sure enough of into a record
 * in pixels. The detector's regions vary in length and are measured in shares of the picture; the
 * record has a fixed layout that other code addresses by index. The kind of search decides the
 * picture side handed to the detector and whether an empty first pass is repeated with a larger
 * one.
 */
#include "engine/face_detection.h"

#include "platform/face_landmarks/face_landmarks.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <span>
#include <utility>

namespace {

constexpr int live_side = 480, second_live_side = 960;

std::vector<FaceLandmarks> search_image(const ImageBuffer &image, int side) {
    return detect_face_landmarks(image.bytes.data(), image.width, image.height, size_t(image.stride()), side);
}

// Builds a record from landmarks that are parts of the picture.
class RecordBuilder {
public:
    RecordBuilder(int width, int height) : width_(float(width)), height_(float(height)) {}

    Point at(FacePoint point) const { return {point.x * width_, point.y * height_}; }

    // `count` points spread evenly, by index, over the region.
    std::vector<Point> spread(std::span<const FacePoint> region, int count) const {
        std::vector<Point> points;
        for (int i = 0; i < count; ++i) {
            // t is a fractional index into the region, and its fraction mixes two neighbouring
            // points. With 11 points in and 5 out, t is 0, 2.5, 5, 7.5 and 10, so the second
            // result lies midway between points 2 and 3. The last t has no right neighbour, hence
            // the limit on the second index. A count of 1 would divide by zero; a count of 0 gives
            // an empty list.
            const float t = float(i) / float(count - 1) * float(region.size() - 1), part = t - std::floor(t);
            const Point a = at(region[size_t(t)]), b = at(region[std::min(size_t(t) + 1, region.size() - 1)]);
            points.push_back({a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part});
        }
        return points;
    }

    FaceRecord record(const FaceLandmarks &face) const {
        FaceRecord record;
        record.contour = spread(face.contour, 21);
        record.inner_lips = spread(face.inner_lips, int(face.inner_lips.size()));
        // The order of the appends is the layout that landmarks::Run relies on: 21 contour points,
        // 2 for each brow, 5 for each eye, 4 for the nose and 10 for the lips make 49. A brow
        // keeps just its two ends.
        record.points = record.contour;
        const auto append = [&](const std::vector<Point> &points) {
            record.points.insert(record.points.end(), points.begin(), points.end());
        };
        append({at(face.left_brow.front()), at(face.left_brow.back())});
        append({at(face.right_brow.front()), at(face.right_brow.back())});
        append(spread(face.left_eye, landmarks::left_eye.count));
        append(spread(face.right_eye, landmarks::right_eye.count));
        append(spread(face.nose, landmarks::nose.count));
        append(spread(face.outer_lips, landmarks::lips.count));
        record.box_x = face.left * width_;
        record.box_y = face.top * height_;
        record.box_w = record.face_w = face.width * width_;
        record.box_h = record.face_h = face.height * height_;
        record.centre_x = record.box_x + record.box_w / 2;
        record.centre_y = record.box_y + record.box_h / 2;
        return record;
    }

private:
    float width_, height_;
};

// Setting BEAUTY_LM_DUMP shows what was found where.
bool dump_wanted() { return std::getenv("BEAUTY_LM_DUMP") != nullptr; }

void dump_regions(const FaceLandmarks &face) {
    static std::atomic<int> dumped = 0;
    // Four faces per process get through, counted across calls and threads.
    if (dumped++ > 3) return;
    int first = 0;
    // Answers with the index at which the region starts and moves on past it. The calls must
    // follow the detector's order, and in the end `first` is the total.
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

FaceList build_face_list(const ImageBuffer &image, FaceSearch search) {
    const int photo_side = search_side_of_photo(image.width, image.height);
    std::vector<FaceLandmarks> found = search_image(image, search == FaceSearch::photo ? photo_side : live_side);
    // A live frame without faces gets one more, finer pass. A glance accepts the empty answer.
    if (found.empty() && search == FaceSearch::live) found = search_image(image, second_live_side);

    const RecordBuilder builder(image.width, image.height);
    const bool dump = dump_wanted();
    FaceList faces;
    for (const FaceLandmarks &face : found) {
        if (dump) dump_regions(face);
        // Sizes are shares of the picture: in one 1000 pixels wide, a face of 5 pixels or less is
        // dropped. The region dump comes earlier, so rejected faces show up there as well.
        if (face.confidence < 0.7f || face.width <= 0.005f || face.height <= 0.005f) continue;
        faces.push_back(builder.record(face));
        if (dump) dump_eyes(faces.back(), image);
    }
    return faces;
}
