/*
 * Finds faces of many sizes with a search for a single size: the picture is shrunk in steps of
 * 5/6, and each level is cut into overlapping bands. The bands are searched in parallel, their
 * finds scaled back to the picture, and of several finds of one face the surest is kept. Searchers
 * are borrowed from a shared idle list that the lock guards.
 */
#include "platform/face_landmarks/face_finder.h"

#include "platform/worker_pool/worker_pool.h"

#include <dlib/image_processing/frontal_face_detector.h>

#include <algorithm>
#include <cmath>

namespace {

constexpr int face_side = 80;           // pixels that a face has where it is found
constexpr int overlap = face_side + 32; // each face lies in one band as a whole, with room for its gradients
constexpr int band_height = 5 * overlap;

struct Band {
    const GreyPicture *picture;
    int top, bottom;
};

// Two squares of 80 by 80, shifted sideways by 40, share 3200 of 9600 pixels, just above 0.33, and
// count as one face; shifted by 41 they count as two. The second test catches a small square
// inside a large one.
bool same_face(const FoundFace &a, const FoundFace &b) {
    // Negative sides count as 0; otherwise squares apart in both directions would seem to share an
    // area.
    const auto area = [](double width, double height) { return std::max(width, 0.) * std::max(height, 0.); };
    const double shared = area(std::min(a.right, b.right) - std::max(a.left, b.left),
                               std::min(a.bottom, b.bottom) - std::max(a.top, b.top));
    const double first = area(a.right - a.left, a.bottom - a.top), second = area(b.right - b.left, b.bottom - b.top);
    return shared > 0.33 * (first + second - shared) || shared > 0.79 * std::min(first, second); // as dlib does
}

} // namespace

FaceFinder::FaceFinder() {
    const dlib::frontal_face_detector detector = dlib::get_frontal_face_detector();
    for (unsigned long i = 0; i < detector.num_detectors(); ++i) {
        weights_.emplace_back(detector.get_w(i).begin(), detector.get_w(i).end());
    }
}

std::vector<FoundFace> FaceFinder::search(const GreyPicture &picture, int top, int bottom) {
    std::unique_ptr<SizeSearch> searcher;
    {
        // Held only while the list changes, not during the search, or the bands would wait for
        // each other.
        const std::scoped_lock held(lock_);
        if (!idle_.empty()) {
            searcher = std::move(idle_.back());
            idle_.pop_back();
        }
    }
    if (!searcher) searcher = make_size_search(weights_);
    std::vector<FoundFace> faces = searcher->find(picture.view(top, bottom));
    for (FoundFace &face : faces) {
        face.top += top;
        face.bottom += top;
    }
    const std::scoped_lock held(lock_);
    idle_.push_back(std::move(searcher));
    return faces;
}

std::vector<FoundFace> FaceFinder::find(const GreyPicture &picture) {
    std::vector<GreyPicture> smaller;
    // Bands point into this vector, so it must not reallocate; the loop ends once the capacity is
    // used up.
    smaller.reserve(64);
    std::vector<Band> bands;
    for (const GreyPicture *level = &picture;;) {
        // A level 1000 high gives the bands 0 to 672 and 560 to 1000; one 672 high needs only the
        // first.
        for (int top = 0; top == 0 || top + overlap < level->height; top += band_height) {
            bands.push_back({level, top, std::min(top + band_height + overlap, level->height)});
        }
        const int width = int(std::lround(level->width * 5 / 6.)), height = int(std::lround(level->height * 5 / 6.));
        if (std::min(width, height) < face_side || smaller.size() == smaller.capacity()) break;
        level = &smaller.emplace_back(resized(*level, width, height));
    }

    std::vector<std::vector<FoundFace>> found(bands.size());
    parallel_parts(int(bands.size()), [&](int i, int) {
        const Band &band = bands[size_t(i)];
        found[size_t(i)] = search(*band.picture, band.top, band.bottom);
        const double scale = double(picture.width) / band.picture->width;
        for (FoundFace &face : found[size_t(i)]) {
            for (double *edge : {&face.left, &face.top, &face.right, &face.bottom})
                *edge *= scale;
        }
    });

    std::vector<FoundFace> all, faces;
    for (const auto &some : found)
        all.insert(all.end(), some.begin(), some.end());
    // With the surest first, it is the weaker find of a face that gets dropped below.
    std::ranges::stable_sort(all, std::ranges::greater(), &FoundFace::score);
    for (const FoundFace &face : all) {
        if (std::ranges::none_of(faces, [&](const FoundFace &other) { return same_face(face, other); }))
            faces.push_back(face);
    }
    return faces;
}
