#pragma once

#include "engine/face_list.h"
#include "platform/body_pose/body_pose.h"
#include "platform/image_codec/image_buffer.h"

#include <optional>

// Where one person's upper body is, in pixels.
struct BodySubject {
    float top_x = 0, top_y = 0;       // between the shoulders
    float bottom_x = 0, bottom_y = 0; // between the hips, or the estimated end of the torso
    float width = 0, width2 = 0;      // of shoulders and hips
    float height = 0;
    bool estimated = false; // no hips were seen
    bool from_face = false; // only shoulders and a face were
};

// A capsule that a body warp must not move: an arm or a face.
struct ProtectSegment {
    float x0, y0, x1, y1, radius;
};

struct ClassifiedBody {
    BodySubject frame; // width 0 where there is none
    bool is_subject = false;
    bool paired = false; // its size comes from its face
};

struct ClassifiedBodies {
    std::vector<ClassifiedBody> bodies; // one for each pose
    std::vector<ProtectSegment> protect;
    int body_count = 0, subject_count = 0;
};

ClassifiedBodies classify_bodies(const BodyPoseList &poses, const FaceList &faces, int width, int height);

// A torso seen well from shoulders to hips.
std::optional<BodySubject> visible_torso(const BodyPose &pose, int width, int height);

// Whether one person's adjustments would spill onto the other.
bool overlap(const BodySubject &a, const BodySubject &b);

inline bool present(const BodyJoint &joint, float confidence) {
    return joint.confidence >= confidence && joint.x >= 0 && joint.x <= 1 && joint.y >= 0 && joint.y <= 1;
}

// Looks for bodies in the whole picture and, when bodies of a group are to be slimmed, again in its two halves.
BodyPoseList detect_body_subjects(const ImageBuffer &image, const FaceList &faces, bool slimming);
