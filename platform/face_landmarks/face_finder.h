#pragma once

#include "platform/face_landmarks/size_search.h"

#include <mutex>

// dlib's face detector on all cores: the picture is shrunk step by step, and all its sizes, the large ones in bands,
// are searched side by side.
class FaceFinder {
public:
    FaceFinder();

    // The faces' squares in pixels of the picture, the surest first.
    std::vector<FoundFace> find(const GreyPicture &picture);

private:
    std::vector<FoundFace> search(const GreyPicture &picture, int top, int bottom);

    SizeSearch::Weights weights_;
    std::mutex lock_;
    std::vector<std::unique_ptr<SizeSearch>> idle_;
};
