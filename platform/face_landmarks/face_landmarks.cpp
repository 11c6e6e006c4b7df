/*
 * Turns a BGRA picture into named face regions, measured as fractions of its width and height. The
 * picture is made grey and scaled, FaceFinder finds the squares, and dlib's predictor places 68
 * points in each, from which the regions and the face's frame are derived. The models are shared
 * by all calls and loaded by the first that needs them; if that fails, no faces are reported.
 */
#include "platform/face_landmarks/face_landmarks.h"

#include "platform/face_landmarks/face_finder.h"
#include "platform/photo_jpeg/photo_jpeg.h"
#include "platform/worker_pool/worker_pool.h"

#include <dlib/image_processing/shape_predictor.h>

#include "platform/face_landmarks/dlib_view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr char model_file[] = "/usr/share/dlib/shape_predictor_68_face_landmarks.dat";
constexpr size_t most_faces = 32;

struct Models {
    FaceFinder finder;
    dlib::shape_predictor predictor;
    Models() { dlib::deserialize(model_file) >> predictor; }
};

// Loaded once and kept, since it takes a second and 130 MB. Never destroyed: a worker may still search at exit.
Models *models() {
    // A failure is kept like a success: the null pointer stays, so the file is not tried again and
    // the message appears once.
    static Models *const models = [] {
        try {
            return new Models;
        } catch (const std::exception &error) {
            std::fprintf(stderr, "[FaceDetect] no faces will be found: %s\n", error.what());
            return static_cast<Models *>(nullptr);
        }
    }();
    return models;
}

GreyPicture grey_picture(const uint8_t *bgra, int width, int height, size_t stride) {
    GreyPicture grey(width, height);
    // Each part writes rows of its own, so the workers need no lock.
    parallel_rows(0, height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            const uint8_t *const from = bgra + size_t(y) * stride;
            uint8_t *const to = &grey.pixels[size_t(y) * size_t(width)];
            for (int x = 0; x < width; ++x) {
                // The weights for blue, green and red add up to 256, so the shift keeps the range:
                // white gives 255 * 256 >> 8 = 255. The fourth byte is ignored.
                to[x] = uint8_t((29 * from[x * 4] + 150 * from[x * 4 + 1] + 77 * from[x * 4 + 2]) >> 8);
            }
        }
    });
    return grey;
}

GreyPicture fitted(GreyPicture grey, int side) {
    const int longer = std::max(grey.width, grey.height);
    if (side <= 0 || longer == side) return grey;
    // Enlarges at most twofold: for a side of 1600, 640x480 becomes 1280x960. Shrinking has no
    // such limit: for 960, 1920x1080 becomes 960x540.
    const double scale = std::min(2., double(side) / longer);
    return resized(grey, std::max(1, int(std::lround(grey.width * scale))),
                   std::max(1, int(std::lround(grey.height * scale))));
}

// The model's 68 points: jaw 0 to 16, brows 17 and 22, nose 27, eyes 36 and 42, lips 48 and 60.
FaceLandmarks named_regions(const dlib::full_object_detection &shape, float width, float height) {
    const auto point = [&](int i) {
        const dlib::point &p = shape.part(static_cast<unsigned long>(i));
        return FacePoint{std::clamp(float(p.x()) / width, 0.f, 1.f), std::clamp(float(p.y()) / height, 0.f, 1.f)};
    };
    FaceLandmarks face;
    // Takes as many consecutive points as the region has room for, so the sizes of the regions
    // must match the model's numbering.
    const auto copy = [&](auto &region, int first) {
        for (FacePoint &to : region)
            to = point(first++);
    };
    copy(face.left_brow, 17);
    copy(face.right_brow, 22);
    copy(face.left_eye, 36);
    copy(face.right_eye, 42);
    copy(face.outer_lips, 48);
    copy(face.inner_lips, 60);
    face.nose = {point(27), point(31), point(33), point(35)};
    for (size_t i = 0; i < face.contour.size(); ++i) {
        // Spreads the jaw's 17 points over steps of 0.8: i = 1 lies 0.8 of the way from point 0 to
        // point 1, i = 5 on point 4, i = 20 on point 16. The limit of 16 keeps point 17, a brow,
        // out of the contour.
        const float at = float(i) * 16 / 20, part = at - std::floor(at);
        const FacePoint a = point(int(at)), b = point(std::min(int(at) + 1, 16));
        face.contour[i] = {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
    }
    return face;
}

// The detector's square cuts off chins, so the features tell the height.
void frame_by_features(FaceLandmarks &face) {
    const auto [left, right] = std::ranges::minmax(face.contour, {}, &FacePoint::x);
    const float bottom = std::ranges::max(face.contour, {}, &FacePoint::y).y;
    float eyes = 0;
    for (const auto &ring : {face.left_eye, face.right_eye}) {
        // Each eye has six points, so this adds up to the mean height of both.
        for (const FacePoint &point : ring)
            eyes += point.y / 12;
    }
    face.left = left.x;
    face.width = right.x - left.x;
    // Solves eyes = top + eyes_in_face * (bottom - top) for top. If eyes_in_face were 0.5, eyes at
    // 0.4 and a bottom at 0.6 would give a top of 0.2. A forehead beyond the picture's edge is cut
    // off at 0, and the height follows from that.
    face.top = std::clamp((eyes - eyes_in_face * bottom) / (1 - eyes_in_face), 0.f, 1.f);
    face.height = bottom - face.top;
}

} // namespace

GreyPicture resized(const GreyPicture &picture, int width, int height) {
    GreyPicture result(width, height);
    // If even one side grows, both are interpolated below.
    if (width <= picture.width && height <= picture.height) {
        photo_jpeg::shrink({picture.pixels.data(), picture.width, picture.height, size_t(picture.width),
                            photo_jpeg::PixelFormat::grey},
                           {width, height}, result.pixels.data(), size_t(width));
        return result;
    }
    // Matches the centres of pixels, not their corners: from 2 pixels to 4, the places are 0,
    // 0.25, 0.75 and 1, the outer ones clamped from -0.25 and 1.25.
    const auto place = [](int i, int from, int to) {
        return std::clamp((float(i) + 0.5f) * float(from) / float(to) - 0.5f, 0.f, float(from - 1));
    };
    for (int y = 0; y < height; ++y) {
        const float down = place(y, picture.height, height);
        const uint8_t *const upper = &picture.pixels[size_t(down) * size_t(picture.width)];
        // The last row has none below it and is blended with itself.
        const uint8_t *const lower = upper + (int(down) + 1 < picture.height ? picture.width : 0);
        for (int x = 0; x < width; ++x) {
            const float across = place(x, picture.width, width), part = across - std::floor(across);
            const int left = int(across), right = std::min(left + 1, picture.width - 1);
            const float above = float(upper[left]) * (1 - part) + float(upper[right]) * part;
            const float below = float(lower[left]) * (1 - part) + float(lower[right]) * part;
            result.pixels[size_t(y) * size_t(width) + size_t(x)] =
                uint8_t(above + (below - above) * (down - std::floor(down)) + 0.5f);
        }
    }
    return result;
}

bool face_landmarks_ready() { return models() != nullptr; }

std::vector<FaceLandmarks> detect_face_landmarks(const uint8_t *bgra, int width, int height, size_t stride, int side) {
    // The models come last, so that an empty picture does not make them load.
    if (!bgra || width <= 0 || height <= 0 || !models()) return {};
    const GreyPicture grey = fitted(grey_picture(bgra, width, height, stride), side);
    std::vector<FoundFace> squares = models()->finder.find(grey);
    // The finder returns the surest first, so the cut drops the least sure.
    squares.resize(std::min(squares.size(), most_faces));
    std::vector<FaceLandmarks> faces(squares.size());
    parallel_parts(int(faces.size()), [&](int i, int) {
        FaceLandmarks &face = faces[size_t(i)];
        const FoundFace &square = squares[size_t(i)];
        // The square is in pixels of the scaled grey picture, so the predictor must get that same
        // picture.
        const dlib::rectangle box(std::lround(square.left), std::lround(square.top), std::lround(square.right),
                                  std::lround(square.bottom));
        face = named_regions(models()->predictor(grey.view(), box), float(grey.width), float(grey.height));
        frame_by_features(face);
        face.confidence = 1; // whatever the detector reports at all is a face
    });
    std::ranges::sort(faces, {}, &FaceLandmarks::left); // a steady order lets live pictures follow each face
    return faces;
}
