#pragma once

#include "platform/face_landmarks/face_landmarks.h"

#include <array>
#include <vector>

struct Place {
    float x = 0, y = 0; // pixels from the top left
};

// A face as the chain needs it, in a frame that is tilted like the face.
struct FaceShape {
    struct Feature { // eye, brow or mouth, with half its size
        Place middle;
        float width = 0, height = 0;
    };

    Place middle;
    Place right{1, 0}; // of length 1, from the left eye to the right one
    float width = 0, height = 0;
    float cheeks = 0, chin = 0; // how far they lie below the middle
    std::array<Feature, 2> eyes;
    std::array<Feature, 5> features; // what is neither softened nor brightened
    std::array<Place, 6> skin;       // on the cheeks, where its colour is read
};

FaceShape shape_of(const FaceLandmarks &face, int width, int height);

// At most ten, the largest first.
std::vector<FaceLandmarks> largest_faces(std::vector<FaceLandmarks> faces);

// The record of bridge_detect_face_landmarks().
std::array<float, 10> landmark_record(const FaceLandmarks &face, int width, int height);
