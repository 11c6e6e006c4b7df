#pragma once

#include <vector>

struct Point {
    float x = 0, y = 0;
};

// One face in pixels of its photo. "Left" is left in the picture.
struct FaceRecord {
    // 0-20 contour, 21-22 ends of the left brow, 23-24 of the right one, 25-29 ring of the left eye, 30-34 of the
    // right one, 35-38 nose, 39-48 outer lips
    std::vector<Point> points;
    std::vector<Point> contour;
    std::vector<Point> inner_lips; // the mouth's opening
    float box_x = 0, box_y = 0, box_w = 0, box_h = 0;
    float face_w = 0, face_h = 0;
    float centre_x = 0, centre_y = 0;
};

using FaceList = std::vector<FaceRecord>;

namespace landmarks {
struct Run {
    int first, count;
};
constexpr int all = 49;
constexpr Run brows{21, 4}, left_brow{21, 2}, right_brow{23, 2};
constexpr Run left_eye{25, 5}, right_eye{30, 5};
constexpr Run nose{35, 4}, lips{39, 10};
} // namespace landmarks

inline bool has_all_points(const FaceRecord &face) { return face.points.size() >= landmarks::all; }

// The mean of a run of landmarks; (0, 0) when the face lacks them.
Point centre_of(const FaceRecord &face, landmarks::Run run);

// A quarter of the distance between the eyes.
float eye_radius(const FaceRecord &face);
