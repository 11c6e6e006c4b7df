/*
 * Turns the landmarks of a face, given as fractions of the picture, into a shape in pixels
 * measured along the tilted axes of the face. The line between the eyes sets the tilt, and the
 * contour and features are then measured along it. Two further functions choose the largest faces
 * and write a face as ten plain numbers along the upright axes of the picture.
 */
#include "gpu_bridge/face_shape.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

// Starts inside out, so the first value sets both ends. Without any value, middle and half both
// give 0.
struct Range {
    float low = 1e9f, high = -1e9f;
    void add(float value) {
        low = std::min(low, value);
        high = std::max(high, value);
    }
    float middle() const { return (low + high) / 2; }
    float half() const { return std::max(high - low, 0.f) / 2; }
};

// Expects right to have length one, as back() undoes across() and down() only then. With right at
// (0.6, 0.8), the place (10, 5) lies 10 across and -5 down, and back(10, -5) gives (10, 5) again.
struct Frame { // pixels along the tilted axes of a face
    Place right;
    float width, height;

    // Scaling to pixels comes before any rotation, as fractions of width and height are different
    // lengths.
    Place at(FacePoint point) const { return {point.x * width, point.y * height}; }
    float across(Place p) const { return p.x * right.x + p.y * right.y; }
    float down(Place p) const { return p.y * right.x - p.x * right.y; }
    Place back(float across, float down) const {
        return {across * right.x - down * right.y, across * right.y + down * right.x};
    }

    // The middle is that of the box around the points along the tilted axes, not their average, so
    // crowded points don't pull it to their side.
    FaceShape::Feature feature(std::span<const FacePoint> points) const {
        Range x, y;
        for (const FacePoint &point : points) {
            x.add(across(at(point)));
            y.add(down(at(point)));
        }
        return {back(x.middle(), y.middle()), x.half(), y.half()};
    }
};

Place mixed(Place a, Place b, Place c, float share_a, float share_b) {
    // The rest goes to the third place, so the shares add up to 1 and the result stays in
    // proportion.
    const float share_c = 1 - share_a - share_b;
    return {a.x * share_a + b.x * share_b + c.x * share_c, a.y * share_a + b.y * share_b + c.y * share_c};
}

} // namespace

FaceShape shape_of(const FaceLandmarks &face, int width, int height) {
    // Starts upright, which is enough to find the middles of the eyes. The features are measured
    // again below, once the tilt is known.
    Frame frame{{1, 0}, float(width), float(height)};
    const Place left = frame.feature(face.left_eye).middle, right = frame.feature(face.right_eye).middle;
    const float apart = std::hypot(right.x - left.x, right.y - left.y);
    // Eyes less than a pixel apart give no usable direction, or a division by zero, so the face
    // then counts as upright.
    if (apart > 1) frame.right = {(right.x - left.x) / apart, (right.y - left.y) / apart};

    Range across, down;
    for (const FacePoint &point : face.contour) {
        across.add(frame.across(frame.at(point)));
        down.add(frame.down(frame.at(point)));
    }
    // The contour ends at the temples.
    const float eyes = (frame.down(left) + frame.down(right)) / 2;
    // The height follows from the distance between eyes and chin, which is the part of the face
    // below the eyes. A share of 0.4 above them and a distance of 120 would give 200. At least one
    // pixel is assumed, so the height stays positive.
    const float whole = std::max(down.high - eyes, 1.f) / (1 - eyes_in_face);
    const float middle = down.high - whole / 2;

    FaceShape shape{.middle = frame.back(across.middle(), middle),
                    .right = frame.right,
                    .width = 2 * across.half(),
                    .height = whole,
                    .chin = down.high - middle,
                    .eyes = {frame.feature(face.left_eye), frame.feature(face.right_eye)},
                    .features = {frame.feature(face.left_eye), frame.feature(face.right_eye),
                                 frame.feature(face.left_brow), frame.feature(face.right_brow),
                                 frame.feature(face.outer_lips)}};
    const Place left_cheek = frame.at(face.contour[4]), right_cheek = frame.at(face.contour[16]);
    // Measured down from the middle of the face, like the chin, and averaged over both sides.
    shape.cheeks = (frame.down(left_cheek) + frame.down(right_cheek)) / 2 - middle;
    const Place mouth_left = frame.at(face.outer_lips[0]), mouth_right = frame.at(face.outer_lips[6]);
    // Shares of eye and cheek; the corner of the mouth gets the rest, 0.3, 0.2 and 0.4. Places on
    // the left get even indices in skin and their counterparts on the right the odd ones that
    // follow.
    constexpr std::array<std::array<float, 2>, 3> shares{{{0.35f, 0.35f}, {0.3f, 0.5f}, {0.45f, 0.15f}}};
    for (size_t i = 0; i < shares.size(); ++i) {
        const auto [eye, cheek] = shares[i];
        shape.skin[2 * i] = mixed(left, left_cheek, mouth_left, eye, cheek);
        shape.skin[2 * i + 1] = mixed(right, right_cheek, mouth_right, eye, cheek);
    }
    return shape;
}

std::vector<FaceLandmarks> largest_faces(std::vector<FaceLandmarks> faces) {
    constexpr size_t most = 10;
    // Largest area first; the stable sort keeps faces of equal area in their given order, so the
    // cut at ten gives the same choice each time.
    std::ranges::stable_sort(faces, std::greater(), [](const FaceLandmarks &face) { return face.width * face.height; });
    if (faces.size() > most) faces.resize(most);
    return faces;
}

std::array<float, 10> landmark_record(const FaceLandmarks &face, int width, int height) {
    Range x, y;
    const auto across = [&](FacePoint point) { return point.x * float(width); };
    // Counts from the lower edge upwards: a point at 0.25 in a picture 1000 high gives 750.
    const auto up = [&](FacePoint point) { return (1 - point.y) * float(height); };
    for (const FacePoint &point : face.contour) {
        x.add(across(point));
        y.add(up(point));
    }
    // Holds the middle and size of the box around the contour, then the pairs for contour points
    // 4, 16 and 10 from index 4 on. Three pairs fill it exactly, and readers depend on this order.
    std::array<float, 10> record{x.middle(), y.middle(), 2 * x.half(), 2 * y.half()};
    size_t next = 4;
    for (const size_t point : {4, 16, 10}) {
        record[next++] = across(face.contour[point]);
        record[next++] = up(face.contour[point]);
    }
    return record;
}
