#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

// Finds faces and the features in them. Both image libraries use this one.

// Part of the picture: 0 to 1 from the top left.
struct FacePoint {
    float x = 0, y = 0;
};

// "Left" is left in the picture.
struct FaceLandmarks {
    float left = 0, top = 0, width = 0, height = 0; // from ear to ear and from forehead to chin
    float confidence = 0;
    std::array<FacePoint, 21> contour; // from the left temple along the chin to the right one
    std::array<FacePoint, 6> left_eye, right_eye;
    std::array<FacePoint, 5> left_brow, right_brow;
    std::array<FacePoint, 4> nose; // bridge, left nostril, tip of the base, right nostril
    std::array<FacePoint, 12> outer_lips;
    std::array<FacePoint, 8> inner_lips;
};

// From forehead to chin.
constexpr float eyes_in_face = 0.31f;

// The `side` with which a photo is searched, so that all who retouch it see the same faces.
inline int search_side_of_photo(int width, int height) { return std::clamp(std::max(width, height), 1600, 2560); }

// Loads the model at its first call, which takes about a second: a warm-up calls it. False when it isn't installed.
bool face_landmarks_ready();

// Blue, green, red and alpha a pixel. The picture is searched with `side` pixels on its longer side (0: as it is; small
// pictures are enlarged, at most twice), where faces from about 75 pixels on are found. Up to 32 faces from left to
// right; none on any failure.
std::vector<FaceLandmarks> detect_face_landmarks(const uint8_t *bgra, int width, int height, size_t stride, int side);
