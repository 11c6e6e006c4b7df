// Included once for each kind of processor, with MAKE_SIZE_SEARCH as the name of its function.

#include "platform/face_landmarks/size_search.h"

#include <dlib/image_processing/object_detector.h>
#include <dlib/image_processing/scan_fhog_pyramid.h>

#include "platform/face_landmarks/dlib_view.h"

namespace {

// Each source that includes this gets a DlibSearch of its own, as the unnamed namespace keeps them
// apart.
class DlibSearch : public SizeSearch {
public:
    explicit DlibSearch(const Weights &weights) : detector_(make_detector(weights)) {}

    std::vector<FoundFace> find(const GreyView &picture) override {
        std::vector<dlib::rect_detection> detections;
        detector_(picture, detections);
        std::vector<FoundFace> faces;
        for (const dlib::rect_detection &found : detections) {
            const dlib::rectangle &box = found.rect;
            // As in dlib, right and bottom are the last pixels inside the box.
            faces.push_back({found.detection_confidence, double(box.left()), double(box.top()), double(box.right()),
                             double(box.bottom())});
        }
        return faces;
    }

private:
    using Scanner = dlib::scan_fhog_pyramid<dlib::pyramid_down<6>>;
    using Detector = dlib::object_detector<Scanner>;

    static Detector make_detector(const Weights &weights) {
        Scanner scanner;
        scanner.set_detection_window_size(80, 80);
        scanner.set_padding(0);
        // The picture is searched at its own scale only: for faces of other sizes the caller has
        // to resize it first.
        scanner.set_max_pyramid_levels(1);
        std::vector<Scanner::feature_vector_type> vectors;
        for (const std::vector<double> &values : weights)
            vectors.push_back(dlib::mat(values));
        // Of two detections the weaker one is dropped when they share more than 0.33 of their
        // union, or more than 0.79 of either box. Each vector becomes a detector, and its last
        // value is the threshold.
        return {scanner, dlib::test_box_overlap(0.33, 0.79), vectors};
    }

    Detector detector_;
};

} // namespace

std::unique_ptr<SizeSearch> MAKE_SIZE_SEARCH(const SizeSearch::Weights &weights) {
    return std::make_unique<DlibSearch>(weights);
}
