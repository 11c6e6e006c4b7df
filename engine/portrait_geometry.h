#pragma once

#include "engine/body_subjects.h"

// Shaping that the operator sets once for a context. Body values are 0 to 1, those of the face -1 to 1.
struct PortraitGeometry {
    float body_slim = 0, waist = 0, legs = 0, upper_body = 0;
    float cheeks = 0, jaw = 0, chin = 0, nose = 0, eye_distance = 0, mouth = 0;
    float leg_length = 0;

    bool shapes_bodies() const;
    bool shapes_faces() const;
    bool active() const { return shapes_bodies() || shapes_faces(); }
};

namespace geometry_effects {
constexpr int body_slim = 1, waist = 2, legs = 4, upper_body = 8, leg_length = 16;
}

struct GeometryStatus {
    int body_count = 0;
    int geometry_flags = 0; // geometry_effects
    int subject_count = 0;
    int local_subject_count = 0; // those that were really moved

    bool operator==(const GeometryStatus &) const = default;
};

// `bodies` are those of detect_body_subjects, or of detect_body_poses for a live frame. When missing, they are looked
// for as soon as a value needs them.
GeometryStatus apply_portrait_geometry(ImageBuffer &image, const FaceList &faces, const PortraitGeometry &geometry,
                                       BodyPoseList bodies = {});
