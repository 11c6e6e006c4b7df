#pragma once

#include <vector>

// Where people's joints are in a picture. No free model for this exists in Debian, so it answers "not available"
// until one is chosen; callers then skip the shaping of bodies and say so.

struct BodyJoint { // 0 to 1 from the top left; a joint that was not found has confidence 0
    float x = 0, y = 0, confidence = 0;
};

struct BodyPose {
    BodyJoint left_shoulder = {}, right_shoulder = {}, left_hip = {}, right_hip = {}, left_knee = {}, right_knee = {},
              left_ankle = {}, right_ankle = {}, left_elbow = {}, right_elbow = {}, left_wrist = {}, right_wrist = {};
};

using BodyPoseList = std::vector<BodyPose>; // at most 32

bool body_pose_available();

// Pixels are blue, green, red and alpha, `stride` bytes a row.
BodyPoseList detect_body_poses(const unsigned char *pixels, int width, int height, int stride);
