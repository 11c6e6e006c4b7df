/*
 * Turns the operator's shaping values into local warps for faces and bodies and applies them to
 * the picture. Faces are warped first, in a pass of their own. Bodies are then classified,
 * plan_bodies collects ellipses for the people who stand apart, and leg_band finds one band of
 * rows to stretch across the whole width. Both go into a single second warp. Poses and classified
 * bodies share their index throughout, and an offset says where a pixel is read from, so a
 * positive scale makes things narrower.
 */
#include "engine/portrait_geometry.h"

#include "engine/kernel_maths.h"
#include "engine/portrait_warp.h"

namespace {

// Values up to this count as switched off.
constexpr float least = 0.001f;

// Each side reads from further outside, so a positive strength draws the contour in towards the
// middle. With a strength of 0.025 and a face 200 pixels wide that is 5 pixels at the point
// itself.
void add_side_pair(const FaceRecord &face, int left, int right, float middle, float strength, float size,
                   std::vector<WarpPrimitive> &primitives) {
    for (const int index : {left, right}) {
        const Point &point = face.contour[index];
        // The direction comes from the position and not from the index, so a mirrored contour
        // works too.
        const float towards = point.x < middle ? -1 : 1;
        primitives.push_back({.cx = point.x,
                              .cy = point.y,
                              .rx = size * face.face_w,
                              .ry = size * face.face_h,
                              .tx = towards * face.face_w * strength});
    }
}

void add_face(const FaceRecord &face, const PortraitGeometry &g, std::vector<WarpPrimitive> &primitives) {
    const float w = face.face_w, h = face.face_h;
    if (!has_all_points(face) || face.contour.size() < 21 || w < 12 || h < 12) return;
    const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
    const Point nose = centre_of(face, landmarks::nose), lips = centre_of(face, landmarks::lips);
    // For a face 200 pixels wide, eyes less than 30 pixels apart mean that it is turned away, and
    // eyes more than 48 pixels apart in height that it is tilted. The upright ellipses below would
    // not fit either.
    const bool aside = std::abs(left.x - right.x)<0.15f * w, tilted = std::abs(left.y - right.y)> 0.24f * w;
    if (aside || tilted) return;
    const float middle = (left.x + right.x) / 2;
    add_side_pair(face, 4, 16, middle, g.cheeks * 0.025f, 0.29f, primitives);
    add_side_pair(face, 7, 13, middle, g.jaw * 0.03f, 0.28f, primitives);
    const Point &chin = face.contour[10];
    // A negative offset reads from above, so a positive value moves the chin down.
    primitives.push_back({.cx = chin.x, .cy = chin.y, .rx = 0.35f * w, .ry = 0.28f * h, .ty = -0.035f * h * g.chin});
    primitives.push_back({.cx = nose.x, .cy = nose.y, .rx = 0.23f * w, .ry = 0.23f * h, .sx = g.nose * 0.22f});
    // Each eye reads from the side of the other one, so a positive value moves them apart.
    for (const Point &eye : {left, right})
        primitives.push_back({.cx = eye.x,
                              .cy = eye.y,
                              .rx = 0.27f * w,
                              .ry = 0.21f * h,
                              .tx = (eye.x < middle ? 0.022f : -0.022f) * w * g.eye_distance});
    // The scale is negative, unlike that of the nose, so a positive value widens the mouth.
    primitives.push_back({.cx = lips.x, .cy = lips.y, .rx = 0.36f * w, .ry = 0.22f * h, .sx = -0.18f * g.mouth});
}

// Knees and ankles of someone who stands, each below what is above it.
struct Legs {
    float knee_x, knee_y, ankle_x, ankle_y;
    // In pixels from the top, so the upper ankle has the smaller value.
    float upper_ankle, lower_ankle;
};

// Gives the legs in pixels, or nothing unless both knees and ankles are found and the person
// stands upright. The joints of a pose are shares of the picture, while the body is measured in
// pixels.
std::optional<Legs> standing_legs(const BodyPose &pose, const BodySubject &body, int width, int height) {
    for (const BodyJoint *joint : {&pose.left_knee, &pose.right_knee, &pose.left_ankle, &pose.right_ankle})
        if (!present(*joint, 0.55f)) return {};
    // A torso of 300 pixels in a picture 1200 high gives 0.0875, which each thigh and each lower
    // leg must exceed in height.
    const float step = 0.35f * body.height / height; // as a share of the picture
    // Ankles in the lowest 4 % of the picture are refused as well.
    if (std::max(pose.left_ankle.y, pose.right_ankle.y) >= 0.96f || pose.left_knee.y - pose.left_hip.y <= step ||
        pose.right_knee.y - pose.right_hip.y <= step || pose.left_ankle.y - pose.left_knee.y <= step ||
        pose.right_ankle.y - pose.right_knee.y <= step)
        return {};
    const Legs legs{(pose.left_knee.x + pose.right_knee.x) / 2 * width,
                    (pose.left_knee.y + pose.right_knee.y) / 2 * height,
                    (pose.left_ankle.x + pose.right_ankle.x) / 2 * width,
                    (pose.left_ankle.y + pose.right_ankle.y) / 2 * height,
                    std::min(pose.left_ankle.y, pose.right_ankle.y) * height,
                    std::max(pose.left_ankle.y, pose.right_ankle.y) * height};
    // Knees must be roughly below the hips and ankles below the knees, and the feet at similar
    // heights, which rules out wide steps and a raised leg.
    const bool straight = std::abs(legs.knee_x - body.bottom_x) <= 0.65f * body.width &&
                          std::abs(legs.ankle_x - legs.knee_x) <= 0.65f * body.width &&
                          legs.lower_ankle - legs.upper_ankle < 0.45f * body.height;
    return straight ? std::optional(legs) : std::nullopt;
}

// Between the lowest hand or hip and the highest ankle everything is stretched, so all people must stand clear there.
LegBand leg_band(const BodyPoseList &poses, float length, int width, int height) {
    float tallest = 0, lowest = 0, upper = float(height), lower = 0;
    bool legs_seen = false;
    for (const BodyPose &pose : poses) {
        const auto body = visible_torso(pose, width, height);
        // The band runs across the whole width, so one person who does not fit cancels it for all.
        if (!body) return {};
        tallest = std::max(tallest, body->height);
        // A knee hardly below its hip means that someone sits or crouches, and the band would
        // distort the thighs.
        for (const auto &[knee, hip] :
             {std::pair(&pose.left_knee, &pose.left_hip), std::pair(&pose.right_knee, &pose.right_hip)})
            if (present(*knee, 0.55f) && (knee->y - hip->y) * height < 0.2f * body->height) return {};
        lowest = std::max({lowest, pose.left_hip.y * height, pose.right_hip.y * height});
        for (const BodyJoint *joint : {&pose.left_elbow, &pose.right_elbow, &pose.left_wrist, &pose.right_wrist})
            if (present(*joint, 0.55f)) lowest = std::max(lowest, joint->y * height);
        // People without standing legs do not set the ankles, but their hands and hips still push
        // the start down.
        if (const auto legs = standing_legs(pose, *body, width, height)) {
            legs_seen = true;
            upper = std::min(upper, legs->upper_ankle);
            lower = std::max(lower, legs->lower_ankle);
        }
    }
    if (!legs_seen) return {};
    // The ramp ends above the highest ankle and the feet end below the lowest one, so that ankles
    // and shoes move as a whole without being stretched.
    const float start = lowest + 0.04f * tallest, calf = upper - 0.15f * tallest, feet = lower + 0.25f * tallest;
    const float floor = height - 1 - feet;
    if (calf - start < 0.04f * height || floor <= 5) return {};
    // With length 1, height 2000, start 1016, calf 1540 and feet 1720, the limits are 80, 55.8 and
    // 73.4, so the shift is 55.8. A fifth of the floor leaves at least four shifts below the moved
    // feet to return to zero, here exactly up to row 1999. Both ramps stay gentle enough for the
    // rows to keep their order.
    const float shift = length * std::min({0.04f * height, floor / 5, 0.14f * (calf - start)});
    if (shift < 0.5f) return {};
    const float end = std::min(feet + shift + std::max(0.5f * tallest, 4 * shift), height - 1.f);
    // These are rows of the finished picture: the one at calf + shift shows what was at calf.
    return {start, calf + shift, feet + shift, end, shift};
}

struct BodyPlan {
    std::vector<WarpPrimitive> primitives;
    int effects = 0;

    // Skips values that are switched off, so that an effect is flagged only when it has a
    // primitive.
    void add(int effect, float value, WarpPrimitive primitive) {
        if (value <= least) return;
        primitives.push_back(primitive);
        effects |= effect;
    }
};

// For bodies whose frame is only estimated. Waist and legs are left out here, and the strengths
// are lower than in plan_torso.
void plan_estimated(const BodyPose &pose, const ClassifiedBody &body, const PortraitGeometry &g, int height,
                    BodyPlan &plan) {
    const BodySubject &b = body.frame;
    const float shoulders = std::max(pose.left_shoulder.y, pose.right_shoulder.y) * height;
    // A paired body gets a shorter ellipse and a weaker scale. The warp fades in below ref_y,
    // which keeps the head out of it.
    plan.add(geometry_effects::body_slim, g.body_slim,
             {.cx = b.top_x,
              .cy = b.top_y + 0.5f * b.height,
              .rx = 0.9f * b.width,
              .ry = b.height * (body.paired ? 0.5f : 0.77f),
              .sx = g.body_slim * (body.paired ? 0.22f : 0.38f),
              .ref_y = b.from_face ? b.top_y : shoulders});
    plan.add(geometry_effects::upper_body, g.upper_body,
             {.cx = b.top_x,
              .cy = b.top_y + 0.16f * b.height,
              .rx = 0.86f * b.width,
              .ry = 0.34f * b.height,
              .sx = g.upper_body * 0.22f,
              .ref_y = b.top_y});
}

void plan_torso(const BodyPose &pose, const BodySubject &b, const PortraitGeometry &g, int width, int height,
                BodyPlan &plan) {
    plan.add(geometry_effects::body_slim, g.body_slim,
             {.cx = (b.top_x + b.bottom_x) / 2,
              .cy = (b.top_y + b.bottom_y) / 2,
              .rx = 0.9f * b.width,
              .ry = 0.77f * b.height,
              .sx = g.body_slim * 0.48f});
    // The centre lies 62 % of the way down the line from top to bottom in both directions, so it
    // follows a leaning torso: with 100 at the top and 120 at the bottom, cx is 112.4.
    plan.add(geometry_effects::waist, g.waist,
             {.cx = 0.38f * b.top_x + 0.62f * b.bottom_x,
              .cy = b.top_y + 0.62f * b.height,
              .rx = std::max(0.58f * b.width, 0.9f * b.width2),
              .ry = 0.36f * b.height,
              .sx = g.waist * 0.5f});
    plan.add(geometry_effects::upper_body, g.upper_body,
             {.cx = b.top_x,
              .cy = b.top_y + 0.12f * b.height,
              .rx = 0.86f * b.width,
              .ry = 0.32f * b.height,
              .sx = g.upper_body * 0.35f});
    const auto legs = standing_legs(pose, b, width, height);
    if (!legs || legs->knee_y - b.bottom_y <= 0.35f * b.height || legs->ankle_y - legs->knee_y <= 0.35f * b.height)
        return;
    // Only the half below the hips is used. The ellipse ends well beyond the ankles, where on the
    // centre line a weight of about 0.34 is left, so the stretch does not stop at the feet.
    plan.add(geometry_effects::legs, g.legs,
             {.cx = b.bottom_x,
              .cy = b.bottom_y,
              .rx = 0.95f * std::max(b.width2, b.width),
              .ry = 1.55f * (legs->ankle_y - b.bottom_y),
              .sy = -0.22f * g.legs,
              .lower_only = true});
}

BodyPlan plan_bodies(const BodyPoseList &poses, const std::vector<ClassifiedBody> &bodies, const PortraitGeometry &g,
                     int width, int height) {
    BodyPlan plan;
    for (size_t j = 0; j < bodies.size(); ++j) {
        bool alone = bodies[j].is_subject;
        // Two subjects that overlap are both left alone, since shaping one would pull at the
        // other. People who are not subjects do not prevent anything here.
        for (size_t k = 0; k < bodies.size(); ++k)
            alone &= k == j || !bodies[k].is_subject || !overlap(bodies[j].frame, bodies[k].frame);
        if (!alone) continue;
        const size_t first = plan.primitives.size();
        if (bodies[j].frame.estimated)
            plan_estimated(poses[j], bodies[j], g, height, plan);
        else
            plan_torso(poses[j], bodies[j].frame, g, width, height, plan);
        // Only what was just added belongs to this person. The index lets the warp find the
        // person's limits and record who was moved.
        for (size_t i = first; i < plan.primitives.size(); ++i) {
            WarpPrimitive &primitive = plan.primitives[i];
            primitive.subject = int(j);
            // Keeps the warp below the top of the body. The legs are exempt, as they fade in from
            // the hips by themselves.
            if (!primitive.lower_only) primitive.ref_y = std::max(primitive.ref_y, bodies[j].frame.top_y);
        }
    }
    return plan;
}

} // namespace

bool PortraitGeometry::shapes_bodies() const {
    return std::max({body_slim, waist, legs, upper_body, leg_length}) > least;
}

bool PortraitGeometry::shapes_faces() const {
    // Face values work in both directions, so their size counts, while those of the body start at
    // 0.
    for (const float value : {cheeks, jaw, chin, nose, eye_distance, mouth})
        if (std::abs(value) > least) return true;
    return false;
}

GeometryStatus apply_portrait_geometry(ImageBuffer &image, const FaceList &faces, const PortraitGeometry &geometry,
                                       BodyPoseList bodies) {
    const int width = image.width, height = image.height;
    // This has to come before the faces are warped, while the picture still matches the face
    // records. The flag covers the two values that plan_estimated can use.
    if (bodies.empty() && geometry.shapes_bodies())
        bodies = detect_body_subjects(image, faces, std::max(geometry.body_slim, geometry.upper_body) > least);
    if (geometry.shapes_faces()) {
        std::vector<WarpPrimitive> primitives;
        for (const FaceRecord &face : faces)
            add_face(face, geometry, primitives);
        warp_primitives(image, std::move(primitives));
    }
    // The status describes bodies only, so it stays empty even when faces were shaped.
    if (bodies.empty() || !geometry.shapes_bodies()) return {};

    const ClassifiedBodies classified = classify_bodies(bodies, faces, width, height);
    BodyPlan plan = plan_bodies(bodies, classified.bodies, geometry, width, height);
    LegBand band;
    if (geometry.leg_length > least) band = leg_band(bodies, geometry.leg_length, width, height);
    if (band.shift > 0) plan.effects |= geometry_effects::leg_length;
    const int moved = warp_primitives(image, std::move(plan.primitives), classified.bodies, band, classified.protect);
    // The leg band moves rows without marking anyone as moved, so its flag is the only one that
    // can remain.
    if (moved == 0) plan.effects &= geometry_effects::leg_length;
    return {classified.body_count, plan.effects, classified.subject_count, moved};
}
