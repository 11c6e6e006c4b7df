#include "platform/face_landmarks/face_finder.h"

#include "platform/photo_jpeg/photo_jpeg.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int window = 80;           // pixels that a face has at its level
constexpr int overlap = window + 32; // so that each face lies in one band as a whole, with room for its gradients
constexpr int band = 3 * overlap;    // less would search more twice than it wins

dlib::frontal_face_detector single_level_detector() {
    const dlib::frontal_face_detector all = dlib::get_frontal_face_detector();
    dlib::frontal_face_detector::image_scanner_type scanner;
    scanner.copy_configuration(all.get_scanner());
    scanner.set_max_pyramid_levels(1);
    std::vector<dlib::frontal_face_detector::feature_vector_type> weights;
    for (unsigned long i = 0; i < all.num_detectors(); ++i)
        weights.push_back(all.get_w(i));
    return {scanner, all.get_overlap_tester(), weights};
}

dlib::array2d<uint8_t> shrunk(const dlib::array2d<uint8_t> &picture, int width, int height) {
    dlib::array2d<uint8_t> result(height, width);
    photo_jpeg::shrink({&picture[0][0], int(picture.nc()), int(picture.nr()), size_t(picture.width_step()),
                        photo_jpeg::PixelFormat::grey},
                       {width, height}, &result[0][0], size_t(result.width_step()));
    return result;
}

struct Band {
    size_t level;
    int top, bottom;
};

} // namespace

FaceFinder::FaceFinder() : single_level_(single_level_detector()) {}

std::vector<dlib::rect_detection> FaceFinder::search(const dlib::array2d<uint8_t> &level, int top, int bottom) {
    std::unique_ptr<Detector> detector;
    {
        const std::scoped_lock held(lock_);
        if (!idle_.empty()) {
            detector = std::move(idle_.back());
            idle_.pop_back();
        }
    }
    if (!detector) detector = std::make_unique<Detector>(single_level_);
    std::vector<dlib::rect_detection> found;
    (*detector)(dlib::sub_image(level, dlib::rectangle(0, top, level.nc() - 1, bottom - 1)), found);
    for (dlib::rect_detection &face : found)
        face.rect = dlib::translate_rect(face.rect, 0, top);
    const std::scoped_lock held(lock_);
    idle_.push_back(std::move(detector));
    return found;
}

std::vector<dlib::rectangle> FaceFinder::find(const dlib::array2d<uint8_t> &grey) {
    std::vector<dlib::array2d<uint8_t>> smaller;
    std::vector<const dlib::array2d<uint8_t> *> levels{&grey};
    smaller.reserve(64);
    for (;;) {
        const int width = int(std::lround(levels.back()->nc() * 5 / 6.)),
                  height = int(std::lround(levels.back()->nr() * 5 / 6.));
        if (std::min(width, height) < window || smaller.size() == smaller.capacity()) break;
        levels.push_back(&smaller.emplace_back(shrunk(*levels.back(), width, height)));
    }

    std::vector<Band> bands;
    for (size_t level = 0; level < levels.size(); ++level) {
        const int height = int(levels[level]->nr());
        for (int top = 0; top == 0 || top + overlap < height; top += band) {
            bands.push_back({level, top, std::min(top + band + overlap, height)});
        }
    }
    std::vector<std::vector<dlib::rect_detection>> found(bands.size());
    parallel_parts(int(bands.size()), [&](int i, int) {
        const Band &piece = bands[size_t(i)];
        found[size_t(i)] = search(*levels[piece.level], piece.top, piece.bottom);
        const double scale = double(grey.nc()) / levels[piece.level]->nc();
        for (dlib::rect_detection &face : found[size_t(i)]) {
            face.rect =
                dlib::rectangle(std::lround(face.rect.left() * scale), std::lround(face.rect.top() * scale),
                                std::lround(face.rect.right() * scale), std::lround(face.rect.bottom() * scale));
        }
    });

    std::vector<dlib::rect_detection> all;
    for (const auto &some : found)
        all.insert(all.end(), some.begin(), some.end());
    std::ranges::stable_sort(all, std::ranges::greater(), &dlib::rect_detection::detection_confidence);
    std::vector<dlib::rectangle> faces;
    for (const dlib::rect_detection &face : all) {
        const auto same = [&](const dlib::rectangle &other) {
            return single_level_.get_overlap_tester()(other, face.rect);
        };
        if (std::ranges::none_of(faces, same)) faces.push_back(face.rect);
    }
    return faces;
}
