#pragma once

#include "platform/face_landmarks/grey_picture.h"

#include <memory>
#include <vector>

struct FoundFace {
    double score = 0;
    double left = 0, top = 0, right = 0, bottom = 0;
};

// dlib's detector, looking for faces of 80 pixels only. It keeps the features of its latest picture, so threads can't
// share one.
class SizeSearch {
public:
    using Weights = std::vector<std::vector<double>>;

    virtual ~SizeSearch() = default;
    virtual std::vector<FoundFace> find(const GreyView &picture) = 0;
};

// For this processor.
std::unique_ptr<SizeSearch> make_size_search(const SizeSearch::Weights &weights);

std::unique_ptr<SizeSearch> make_plain_size_search(const SizeSearch::Weights &weights);
std::unique_ptr<SizeSearch> make_v3_size_search(const SizeSearch::Weights &weights);
