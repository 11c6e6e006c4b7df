/*
 * Turns detected poses into upper-body frames in pixels, decides which of them count as subjects,
 * and collects the capsules around forearms and faces that must stay put. Detection runs first on
 * the whole picture; for a group, two overlapping windows are then searched for people whose face
 * has no body yet, and the finds join the same list. Classification tries several readings of a
 * pose in turn, from well seen hips down to a guess from shoulders and a face. Overlapping
 * subjects are trimmed last, because that step compares finished frames and needs bodies and poses
 * to share their index.
 */
#include "engine/body_subjects.h"

#include "engine/kernel_maths.h"

namespace {

struct Shoulders {
    float x, y, width; // pixels, between both
};

// The slope is height difference over horizontal distance, so 0.42 allows a tilt of about 23
// degrees and 0.32 about 18. Multiplying instead of dividing avoids trouble when the width is 0.
bool level(const BodyPose &pose, const Shoulders &shoulders, int height, float slope) {
    return std::abs(pose.left_shoulder.y - pose.right_shoulder.y) * height <= slope * shoulders.width;
}

// Joints are fractions of the picture, so x and y need different factors. The width is the
// horizontal distance alone, made positive so that a person seen from behind, with left and right
// swapped, measures the same.
Shoulders measure(const BodyPose &pose, int width, int height) {
    const BodyJoint &left = pose.left_shoulder, &right = pose.right_shoulder;
    return {(left.x + right.x) / 2 * width, (left.y + right.y) / 2 * height, std::abs(left.x - right.x) * width};
}

std::optional<Shoulders> plausible_shoulders(const BodyPose &pose, int width, int height) {
    const BodyJoint &left = pose.left_shoulder, &right = pose.right_shoulder;
    // Two weak shoulders do not pass together: 0.25 and 0.51 are enough, 0.3 and 0.4 are not.
    if (!present(left, 0.25f) || !present(right, 0.25f) || left.confidence + right.confidence < 0.76f) return {};
    const Shoulders shoulders = measure(pose, width, height);
    // The limit of 12 pixels takes over from the 2.5 percent in pictures narrower than 480 pixels.
    if (shoulders.width < std::max(0.025f * width, 12.f) || shoulders.width > 0.68f * width) return {};
    // Confident joints may tilt more, since a steep line between doubtful ones is more likely a
    // wrong detection.
    const bool sure = std::min(left.confidence, right.confidence) >= 0.65f;
    if (!level(pose, shoulders, height, sure ? 0.42f : 0.32f)) return {};
    return shoulders;
}

// The one face that sits above these shoulders; -1 when there is none or it could be several.
int face_above(const Shoulders &shoulders, const FaceList &faces) {
    int found = -1;
    for (size_t i = 0; i < faces.size(); ++i) {
        const FaceRecord &face = faces[i];
        // y grows downwards, so this is positive for a face higher than the shoulders. For
        // shoulders 100 pixels wide, a face must be between 32 and 95 wide, at most 35 off to the
        // side, and between 32 and 115 above.
        const float above = shoulders.y - face.centre_y, s = shoulders.width;
        if (face.face_w <= 0.32f * s || face.face_w >= 0.95f * s || std::abs(face.centre_x - shoulders.x) > 0.35f * s ||
            above <= 0.32f * s || above >= 1.15f * s)
            continue;
        // A second match makes the pairing ambiguous, and no attempt is made to choose the nearer
        // face.
        if (found >= 0) return -1;
        found = int(i);
    }
    return found;
}

// Returns an index into `faces`, or -1. Two poses can get the same index, which callers use to
// notice that both may be one person.
int pair_body_with_face(const BodyPose &pose, int width, int height, const FaceList &faces) {
    const auto shoulders = plausible_shoulders(pose, width, height);
    return shoulders ? face_above(*shoulders, faces) : -1;
}

// How far an elbow hangs below its shoulder, in pixels; 0 when the arm is raised, stretched out or unseen.
float hanging_arm(const BodyJoint &shoulder, const BodyJoint &elbow, float shoulder_width, int width, int height) {
    const float drop = (elbow.y - shoulder.y) * height;
    // With shoulders 100 pixels wide, the elbow must be between 34 and 125 lower and less than 55
    // to the side. The shoulder joint is not checked here; the caller has done so by pairing the
    // body with a face.
    const bool hangs = present(elbow, 0.55f) && drop > 0.34f * shoulder_width && drop < 1.25f * shoulder_width &&
                       std::abs(elbow.x - shoulder.x) * width < 0.55f * shoulder_width;
    return hangs ? std::min(drop, shoulder_width) : 0;
}

// Needs a paired face in every case, even when the height then comes from an arm. The pairing also
// vouches for the shoulders, so they can be measured again below without a check.
std::optional<BodySubject> estimate_from_face(const BodyPose &pose, int width, int height, const FaceList &faces) {
    if (pair_body_with_face(pose, width, height, faces) < 0) return {};
    const Shoulders shoulders = measure(pose, width, height);
    const BodyJoint &left = pose.left_shoulder, &right = pose.right_shoulder;
    const float s = shoulders.width, least = std::min(left.confidence, right.confidence);
    const float arm = std::max(hanging_arm(left, pose.left_elbow, s, width, height),
                               hanging_arm(right, pose.right_elbow, s, width, height));
    // The torso is assumed to run straight down with hips as wide as the shoulders. bottom_y stays
    // 0 until the height is settled.
    BodySubject subject{shoulders.x, shoulders.y, shoulders.x, 0, s, s, arm, true, false};
    // Without a hanging arm and sure shoulders, the height is guessed from the shoulder width, and
    // that is accepted for groups only, where at least two faces were found.
    if (arm <= 0 || least < 0.5f || left.confidence + right.confidence < 1.2f) {
        if (faces.size() < 2 || (least < 0.35f && std::max(left.confidence, right.confidence) < 0.52f)) return {};
        // The guess must end inside the picture. With s = 200 and a height of 1000, shoulders at y
        // = 900 give min(99, 112) = 99; at y = 950 the 49 left are under the minimum of 64 and the
        // body is dropped.
        subject.height = std::min(height - 1 - shoulders.y, 0.56f * s);
        if (subject.height < 0.32f * s) return {};
        subject.from_face = true;
    }
    subject.bottom_y = subject.top_y + subject.height;
    return subject;
}

// Checks proportions but asks little confidence of the joints. visible_torso adds that demand
// before calling it, while classify also uses it directly for bodies that are counted but are no
// subjects.
std::optional<BodySubject> level_torso(const BodyPose &pose, int width, int height) {
    const BodyJoint &left = pose.left_hip, &right = pose.right_hip;
    for (const BodyJoint *joint : {&pose.left_shoulder, &pose.right_shoulder, &left, &right})
        if (!present(*joint, 0.25f)) return {};
    const Shoulders shoulders = measure(pose, width, height);
    const float hip_x = (left.x + right.x) / 2 * width, hip_y = (left.y + right.y) / 2 * height;
    // The torso length keeps its sign, so hips above the shoulders fail the minimum below.
    const float hips = std::abs(left.x - right.x) * width, torso = hip_y - shoulders.y, s = shoulders.width;
    const bool plausible = s >= 0.035f * width && hips >= 0.025f * width && 1.8f * s > hips &&
                           torso >= 0.06f * height && s < 2.5f * torso &&
                           std::abs(shoulders.x - hip_x) < 0.45f * torso &&
                           std::abs(pose.left_shoulder.y - pose.right_shoulder.y) * height < 0.45f * s;
    if (!plausible) return {};
    return BodySubject{shoulders.x, shoulders.y, hip_x, hip_y, s, hips, torso, false, false};
}

// A person cut off by the lower edge of the photo: shoulders and elbows, but nothing below.
std::optional<BodySubject> bust(const BodyPose &pose, int width, int height) {
    // The minimums add up to just 1.86, so the sum of 2.2 asks for more than four joints that
    // barely pass.
    const BodyJoint &left = pose.left_shoulder, &right = pose.right_shoulder;
    const BodyJoint &left_elbow = pose.left_elbow, &right_elbow = pose.right_elbow;
    if (!present(left, 0.38f) || !present(right, 0.38f) || !present(left_elbow, 0.55f) || !present(right_elbow, 0.55f))
        return {};
    if (left.confidence + right.confidence + left_elbow.confidence + right_elbow.confidence < 2.2f ||
        std::max(left_elbow.confidence, right_elbow.confidence) < 0.65f)
        return {};
    const Shoulders shoulders = measure(pose, width, height);
    const float v = shoulders.width;
    if (v < 0.07f * width || v > 0.75f * width || !level(pose, shoulders, height, 0.3f)) return {};
    float drops = 0;
    // Both elbows must hang, unlike in estimate_from_face, where one is enough.
    for (const auto &[shoulder, elbow] : {std::pair(&left, &left_elbow), std::pair(&right, &right_elbow)}) {
        const float drop = (elbow->y - shoulder->y) * height;
        if (drop < 0.32f * v || drop > 1.05f * v || std::abs(elbow->x - shoulder->x) * width > 0.55f * v) return {};
        drops += drop;
    }
    // A hip, knee or ankle seen clearly inside the picture means that the person is not cut off at
    // the chest. Those in the lowest 8 percent are tolerated, as they lie at the edge itself.
    for (const BodyJoint *joint :
         {&pose.left_hip, &pose.right_hip, &pose.left_knee, &pose.right_knee, &pose.left_ankle, &pose.right_ankle})
        if (present(*joint, 0.25f) && joint->y < 0.92f) return {};
    // The torso is taken as 1.65 times the mean drop of the elbows. With v = 200 and drops of 150
    // and 170 this gives 264, just above the minimum of 250.
    const float length = std::max(1.65f * drops / 2, 1.25f * v), end = shoulders.y + length;
    // The estimated end must reach the lower edge or nearly so, without running far past it. For a
    // height of 1000 and v = 200 it may lie from 960 to 1160, so bottom_y can be outside the
    // picture.
    if (height - 1 - shoulders.y < 0.4f * v || end < 0.96f * height || end > height + 0.8f * v) return {};
    return BodySubject{shoulders.x, shoulders.y, shoulders.x, end, v, 0.72f * v, length, true, false};
}

// The first reading that fits wins, so the order goes from what was seen best to what is mostly
// assumed. The two flags are is_subject and paired. A torso that passes at the last step has a
// frame without being a subject.
ClassifiedBody classify(const BodyPose &pose, const FaceList &faces, int width, int height) {
    if (const auto torso = visible_torso(pose, width, height)) return {*torso, true, false};
    if (const auto upper = bust(pose, width, height)) return {*upper, true, false};
    if (const auto estimate = estimate_from_face(pose, width, height, faces)) return {*estimate, true, true};
    if (const auto torso = level_torso(pose, width, height)) return {*torso, false, false};
    return {};
}

// Covers the forearms, from elbow to wrist, with a radius of 8.5 percent of the body width. Arms
// with an unsure elbow or wrist are left out.
void protect_arms(const BodyPose &pose, float body_width, int width, int height, std::vector<ProtectSegment> &protect) {
    for (const auto &[elbow, wrist] :
         {std::pair(&pose.left_elbow, &pose.left_wrist), std::pair(&pose.right_elbow, &pose.right_wrist)})
        if (present(*elbow, 0.55f) && present(*wrist, 0.55f))
            protect.push_back(
                {elbow->x * width, elbow->y * height, wrist->x * width, wrist->y * height, 0.085f * body_width});
}

// Ends the body of a person who stands behind another one where the other begins.
void trim_overlaps(const BodyPoseList &poses, const FaceList &faces, int width, int height,
                   std::vector<ClassifiedBody> &bodies) {
    // Has the same index as `bodies`, which holds one entry for each pose in the same order.
    std::vector<int> face_of;
    for (const BodyPose &pose : poses)
        face_of.push_back(pair_body_with_face(pose, width, height, faces));
    for (size_t j = 0; j < bodies.size(); ++j)
        for (size_t k = 0; k < bodies.size(); ++k) {
            // This is a reference, so later pairs are compared with the body as already shortened.
            BodySubject &behind = bodies[j].frame;
            const BodySubject &front = bodies[k].frame;
            if (j == k || !bodies[j].is_subject || !bodies[k].is_subject || !overlap(behind, front)) continue;
            // The person in front is the one whose shoulders are lower in the picture. For the
            // same pair in the other order the value is negative, so at most one of the two is
            // trimmed.
            const float seen = front.top_y - behind.top_y - 0.12f * front.width;
            // Two different faces prove that these are two people and not one person detected
            // twice.
            if (face_of[j] < 0 || face_of[k] < 0 || face_of[j] == face_of[k] || seen < 0.34f * behind.width) continue;
            // With the rear shoulders at y = 300 and 200 wide, and the front ones at 450 and 250
            // wide, 150 - 30 = 120 is seen. That is below 0.65 * 200 = 130, so the body ends at y
            // = 420.
            behind.height = std::min(0.65f * behind.width, seen);
            behind.bottom_x = behind.top_x;
            behind.bottom_y = behind.top_y + behind.height;
            behind.width2 = behind.width;
            behind.estimated = behind.from_face = bodies[j].paired = true;
        }
}

// One half of a group photo (they overlap), searched for people that the whole picture did not show.
class HalfSearch {
public:
    // Keeps references, so the image and both lists must outlive the search. New finds are
    // appended to the caller's `bodies`; faces that already have a body there are marked as
    // paired.
    HalfSearch(const ImageBuffer &image, const FaceList &faces, BodyPoseList &bodies)
        : image_(image), faces_(faces), bodies_(bodies), paired_(faces.size()) {
        for (const BodyPose &body : bodies)
            if (const int face = pair_body_with_face(body, image.width, image.height, faces); face >= 0)
                paired_[face] = true;
    }

    // `offset` is the first column of a window three quarters as wide as the picture. A window is
    // searched only when a face without a body has its centre in that half.
    void search(int offset) {
        const int width = 3 * image_.width / 4, middle = image_.width / 2;
        bool wanted = false;
        for (size_t i = 0; i < faces_.size(); ++i)
            wanted |= !paired_[i] && (faces_[i].centre_x < middle) == (offset == 0);
        if (!wanted) return;
        // The window is a view into the picture: the pointer moves by 4 bytes a pixel and the
        // stride stays that of full rows.
        for (BodyPose &body :
             detect_body_poses(image_.row(0) + size_t(offset) * 4, width, image_.height, image_.stride())) {
            // Brings x from a fraction of the window to one of the picture, which add() relies on.
            // For a width of 1000 and an offset of 250, 0.4 becomes (300 + 250) / 1000 = 0.55. The
            // window has the full height, so y stays.
            for (BodyJoint *joint : {&body.left_shoulder, &body.right_shoulder, &body.left_hip, &body.right_hip,
                                     &body.left_knee, &body.right_knee, &body.left_ankle, &body.right_ankle,
                                     &body.left_elbow, &body.right_elbow, &body.left_wrist, &body.right_wrist})
                if (joint->confidence > 0) joint->x = (joint->x * width + offset) / image_.width;
            add(body);
        }
    }

private:
    void add(const BodyPose &body) {
        const int face = pair_body_with_face(body, image_.width, image_.height, faces_);
        if (face < 0 || paired_[face]) return;
        const auto subject = estimate_from_face(body, image_.width, image_.height, faces_);
        if (!subject) return;
        // The window may show a known person again whose face could not be paired. A find whose
        // shoulders nearly coincide with those of a known body is therefore dropped.
        for (const BodyPose &known : bodies_) {
            if (!present(known.left_shoulder, 0.25f) || !present(known.right_shoulder, 0.25f)) continue;
            const Shoulders shoulders = measure(known, image_.width, image_.height);
            if (std::abs(shoulders.x - subject->top_x) < 0.36f * subject->width &&
                std::abs(shoulders.y - subject->top_y) < 0.32f * subject->width)
                return;
        }
        bodies_.push_back(body);
        // The windows share their middle, so this keeps the second one from adding the same person
        // again.
        paired_[face] = true;
    }

    const ImageBuffer &image_;
    const FaceList &faces_;
    BodyPoseList &bodies_;
    std::vector<bool> paired_;
};

} // namespace

std::optional<BodySubject> visible_torso(const BodyPose &pose, int width, int height) {
    const float left = pose.left_shoulder.confidence, right = pose.right_shoulder.confidence;
    const float left_hip = pose.left_hip.confidence, right_hip = pose.right_hip.confidence;
    const float least = std::min({left, right, left_hip, right_hip});
    // One weaker joint is made up for by better ones: 0.66 and 0.5 for the shoulders with 0.7 and
    // 0.48 for the hips add up to 2.34 and pass, though the least is under 0.55.
    const bool sure = least >= 0.55f || (left + right + left_hip + right_hip >= 2.32f &&
                                         std::max(left, right) >= 0.65f && std::max(left_hip, right_hip) >= 0.65f);
    if (least < 0.35f || !sure) return {};
    return level_torso(pose, width, height);
}

bool overlap(const BodySubject &a, const BodySubject &b) {
    if (std::min(a.bottom_y, b.bottom_y) <= std::max(a.top_y, b.top_y)) return false;
    // Different signs mean that the two centre lines cross. Otherwise the nearer end decides:
    // widths of 200 and 250 overlap when it is less than 148.5 pixels apart.
    const float top = a.top_x - b.top_x, bottom = a.bottom_x - b.bottom_x;
    return top * bottom < 0 || std::min(std::abs(top), std::abs(bottom)) < 0.33f * (a.width + b.width);
}

ClassifiedBodies classify_bodies(const BodyPoseList &poses, const FaceList &faces, int width, int height) {
    ClassifiedBodies all;
    for (const BodyPose &pose : poses) {
        const ClassifiedBody body = classify(pose, faces, width, height);
        // Empty results are stored too, to keep the index equal to that of the pose.
        all.bodies.push_back(body);
        if (body.frame.width <= 0) continue;
        ++all.body_count;
        all.subject_count += body.is_subject;
        protect_arms(pose, body.frame.width, width, height, all.protect);
    }
    // A face becomes a capsule of no length, which is a circle. A face of 100 by 120 gets a radius
    // of 70.8; sizes that give zero, infinity or NaN are skipped.
    for (const FaceRecord &face : faces)
        if (const float radius = 0.59f * std::max(face.face_w, face.face_h); radius > 0 && std::isfinite(radius))
            all.protect.push_back({face.centre_x, face.centre_y, face.centre_x, face.centre_y, radius});
    trim_overlaps(poses, faces, width, height, all.bodies);
    return all;
}

BodyPoseList detect_body_subjects(const ImageBuffer &image, const FaceList &faces, bool slimming) {
    if (image.empty()) return {};
    BodyPoseList bodies = detect_body_poses(image.row(0), image.width, image.height, image.stride());
    if (faces.size() < 2 || image.width < 720 || !slimming || !body_pose_available()) return bodies;
    HalfSearch halves(image, faces, bodies);
    halves.search(0);
    // Written this way so that the window ends exactly at the right edge despite integer division:
    // a width of 1001 gives 750 columns from 251 on.
    halves.search(image.width - 3 * image.width / 4);
    return bodies;
}
