#pragma once

#include "engine/face_list.h"

// Steadies the landmarks of live frames: still faces stop trembling, moving ones are followed without delay (a One Euro
// filter for each value). Faces are matched by their place in the list.
class FaceTracker {
public:
    // `seconds` since the frame before.
    FaceList follow(const FaceList &detected, float seconds);
    void forget() { faces_.clear(); }

private:
    struct Filter {
        float value = 0, speed = 0;
        bool started = false;
        float next(float x, float seconds, float beta);
    };
    struct Face {
        Filter box[8];
        std::vector<Filter> x, y; // of each landmark
    };
    std::vector<Face> faces_;
};
