/*
 * Reports no pose detection and returns an empty list without reading pixels.
 */
#include "platform/body_pose/body_pose.h"

bool body_pose_available() { return false; }

BodyPoseList detect_body_poses(const unsigned char *, int, int, int) { return {}; }
