#pragma once

#include <dlib/image_processing/frontal_face_detector.h>

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

// dlib's face detector on all cores. It searches one size at a time, so the sizes, and bands of the large ones, are
// searched side by side.
class FaceFinder {
public:
    FaceFinder();

    // The faces' squares in pixels of the picture, the surest first.
    std::vector<dlib::rectangle> find(const dlib::array2d<uint8_t> &grey);

private:
    using Detector = dlib::frontal_face_detector;
    std::vector<dlib::rect_detection> search(const dlib::array2d<uint8_t> &level, int top, int bottom);

    Detector single_level_;
    std::mutex lock_;
    std::vector<std::unique_ptr<Detector>>
        idle_; // each holds the features of its latest picture, so threads can't share
};
