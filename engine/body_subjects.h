#pragma once

#include "engine/face_list.h"
#include "engine/image_buffer.h"
#include "platform/body_pose/body_pose.h"

// Where one person's upper body is, in pixels.
struct BodySubject {
    float top_x = 0, top_y = 0;       // between the shoulders
    float bottom_x = 0, bottom_y = 0; // between the hips, or the estimated end of the torso
    float width = 0, width2 = 0;      // of shoulders and hips
    float height = 0;
    bool estimated = false; // no hips were seen
    bool from_face = false;
};

// A capsule that a body warp must not move: an arm or a face.
struct ProtectSegment {
    float x0, y0, x1, y1, radius;
};

struct ClassifiedBodies {
    std::vector<BodySubject> subjects; // one for each body; width 0 where there is none
    std::vector<bool> is_subject, paired;
    std::vector<ProtectSegment> protect;
    int body_count = 0, subject_count = 0;
};

// Looks for bodies in the whole picture and, in a group photo where a face has none, again in its two halves.
BodyPoseList detect_body_subjects(const ImageBuffer &image, const FaceList &faces, bool search_halves);
