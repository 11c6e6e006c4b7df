/*
 * Tests the sorting of body poses into subjects and others, and the warping of bodies and faces.
 * Poses and faces are made up by small helpers, and photo_of paints a picture that matches
 * standing(), so the pose lies on the painted body. The geometry tests keep a copy of the picture,
 * warp the other one, then compare widths or bytes. White pixels in a row measure the body, while
 * the stripes around it reveal any shift of the background.
 */
#include "engine/portrait_geometry.h"
#include "engine/tests/drawn_portrait.h"

#include <gtest/gtest.h>

namespace {

// Joints are given as fractions of this size, faces in pixels: a joint at x 0.3 and a face at x
// 300 lie in the same column.
constexpr int width = 1000, height = 1500;

BodyJoint joint(float x, float y, float confidence = 0.9f) { return {x, y, confidence}; }

// Stands facing the camera, with the feet inside the picture.
BodyPose standing(float x) {
    // At x 0.5 the shoulders fall on columns 400 and 600 and on row 375, the edges of the body
    // that photo_of paints. The ankles at 0.87 lie just above its lower end at 0.9.
    return {.left_shoulder = joint(x - 0.1f, 0.25f),
            .right_shoulder = joint(x + 0.1f, 0.25f),
            .left_hip = joint(x - 0.07f, 0.5f),
            .right_hip = joint(x + 0.07f, 0.5f),
            .left_knee = joint(x - 0.06f, 0.7f),
            .right_knee = joint(x + 0.06f, 0.7f),
            .left_ankle = joint(x - 0.06f, 0.87f),
            .right_ankle = joint(x + 0.06f, 0.87f),
            .left_elbow = joint(x - 0.14f, 0.38f),
            .right_elbow = joint(x + 0.14f, 0.38f),
            .left_wrist = joint(x - 0.15f, 0.48f),
            .right_wrist = joint(x + 0.15f, 0.48f)};
}

// Cut off by the lower edge.
BodyPose bust(float x) {
    // Hips, knees and ankles keep their default values, so the frame of the body has to be
    // estimated.
    return {.left_shoulder = joint(x - 0.2f, 0.7f),
            .right_shoulder = joint(x + 0.2f, 0.7f),
            .left_elbow = joint(x - 0.22f, 0.88f),
            .right_elbow = joint(x + 0.22f, 0.88f)};
}

BodyPose only_shoulders(float x, float y) {
    return {.left_shoulder = joint(x - 0.1f, y), .right_shoulder = joint(x + 0.1f, y)};
}

FaceRecord face_at(float x, float y, float size) {
    FaceRecord face;
    // Centre and size are in pixels. A size of 110 gives a face 143 high; with its centre at y 460
    // it sits just above shoulders at 0.4, which is row 600.
    face.centre_x = x, face.centre_y = y;
    face.face_w = face.box_w = size, face.face_h = face.box_h = 1.3f * size;
    return face;
}

// One case for classify_bodies. The two lists of flags hold one entry per pose, in the order of
// the poses.
struct Kind {
    const char *name;
    BodyPoseList poses;
    FaceList faces;
    std::vector<bool> subjects, estimated;
};

class Bodies : public testing::TestWithParam<Kind> {};

TEST_P(Bodies, AreToldApart) {
    const Kind &kind = GetParam();
    const ClassifiedBodies found = classify_bodies(kind.poses, kind.faces, width, height);
    // Has to stop the test on a mismatch, as the loop indexes the expected flags by the number of
    // bodies found. An empty pose still counts as a body, so "nobody" expects one entry that is no
    // subject.
    ASSERT_EQ(found.bodies.size(), kind.subjects.size());
    for (size_t i = 0; i < found.bodies.size(); ++i) {
        EXPECT_EQ(found.bodies[i].is_subject, kind.subjects[i]) << i;
        EXPECT_EQ(found.bodies[i].frame.estimated, kind.estimated[i]) << i;
    }
    EXPECT_EQ(found.subject_count, std::count(kind.subjects.begin(), kind.subjects.end(), true));
}

BodyPose without_confidence(BodyPose pose) {
    // Drops from 0.9 to 0.3, which is too low for the hips to count, although their positions stay
    // right.
    pose.left_hip.confidence = pose.right_hip.confidence = 0.3f;
    return pose;
}

// Shoulders without hips are no subject when alone, but two such pairs, each with its face, make
// two subjects with estimated frames. The names become part of the test names, so they must differ
// and hold just letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(
    All, Bodies,
    testing::Values(Kind{"standing", {standing(0.5f)}, {}, {true}, {false}},
                    Kind{"bust", {bust(0.5f)}, {}, {true}, {true}},
                    Kind{"unsure_hips", {without_confidence(standing(0.5f))}, {}, {false}, {false}},
                    Kind{"shoulders_alone", {only_shoulders(0.5f, 0.4f)}, {face_at(500, 460, 110)}, {false}, {false}},
                    Kind{"shoulders_in_a_group",
                         {only_shoulders(0.3f, 0.4f), only_shoulders(0.7f, 0.4f)},
                         {face_at(300, 460, 110), face_at(700, 460, 110)},
                         {true, true},
                         {true, true}},
                    Kind{"nobody", {BodyPose{}}, {}, {false}, {false}}),
    [](const auto &info) { return info.param.name; });

// A white body before vertical stripes, which show every sideways move.
ImageBuffer photo_of(const std::vector<float> &people) {
    ImageBuffer image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // For a person at 0.5 the columns 401 to 599 turn white, which is 199 pixels, the
            // width that the tests expect of an untouched body. The stripes are eight pixels wide
            // with levels 60 and 90, both well below the 200 that body_width asks for.
            bool body = false;
            for (const float person : people)
                body |= std::abs(float(x) - person * width) < 100 && y > 0.25f * height && y < 0.9f * height;
            const uint8_t level = body ? 255 : x / 8 % 2 ? 60 : 90;
            std::fill_n(image.row(y) + size_t(x) * 4, 3, level);
            image.row(y)[size_t(x) * 4 + 3] = 255;
        }
    return image;
}

// Counts the white pixels of one row, given as a fraction of the height. The first byte of a pixel
// is enough, as photo_of paints in greys.
int body_width(const ImageBuffer &image, float y) {
    int white = 0;
    for (int x = 0; x < image.width; ++x)
        white += image.row(int(y * height))[size_t(x) * 4] > 200;
    return white;
}

TEST(PortraitGeometry, SlimsBodiesAndNothingElse) {
    const ImageBuffer before = photo_of({0.5f});
    ImageBuffer image = before;
    const GeometryStatus status = apply_portrait_geometry(image, {}, {.body_slim = 1, .waist = 1}, {standing(0.5f)});
    EXPECT_EQ(status, (GeometryStatus{1, geometry_effects::body_slim | geometry_effects::waist, 1, 1}));
    // Row 600 crosses the trunk and must lose at least 20 of its 199 pixels, while the row at the
    // lower legs keeps its full width.
    EXPECT_LT(body_width(image, 0.4f), 180);
    EXPECT_EQ(body_width(image, 0.85f), 199);
    for (int y = 0; y < height; ++y) // the wall beside the person
        ASSERT_TRUE(std::equal(before.row(y), before.row(y) + 250 * 4, image.row(y))) << y;
}

TEST(PortraitGeometry, LengthensLegsOnlyWithTheFeetInThePicture) {
    ImageBuffer image = photo_of({0.5f});
    const PortraitGeometry longer{.leg_length = 1};
    EXPECT_EQ(apply_portrait_geometry(image, {}, longer, {standing(0.5f)}).geometry_flags,
              geometry_effects::leg_length);
    // White here means that the legs now reach beyond row 1350, where the painted body ended.
    EXPECT_EQ(body_width(image, 0.905f), 199); // the body ended at 0.9

    BodyPose cut = standing(0.5f);
    // With the ankles this close to the lower edge the feet count as cut off, so not a byte may
    // change.
    cut.left_ankle.y = cut.right_ankle.y = 0.97f;
    const ImageBuffer before = photo_of({0.5f});
    image = before;
    EXPECT_EQ(apply_portrait_geometry(image, {}, longer, {cut}).geometry_flags, 0);
    EXPECT_EQ(image.bytes, before.bytes);
}

TEST(PortraitGeometry, LeavesPeopleWhoOverlapAlone) {
    // The bodies cover columns 351 to 549 and 451 to 649, so slimming one would drag the other
    // along.
    const ImageBuffer before = photo_of({0.45f, 0.55f});
    ImageBuffer image = before;
    const GeometryStatus status =
        apply_portrait_geometry(image, {}, {.body_slim = 1}, {standing(0.45f), standing(0.55f)});
    EXPECT_EQ(status, (GeometryStatus{2, 0, 2, 0}));
    EXPECT_EQ(image.bytes, before.bytes);
}

TEST(PortraitGeometry, FacesStayStillWhileBodiesMove) {
    const ImageBuffer before = photo_of({0.5f});
    ImageBuffer image = before;
    apply_portrait_geometry(image, {face_at(500, 500, 150)}, {.body_slim = 1}, {standing(0.5f)});
    // Row 500 runs through the middle of the face, and the body keeps its width there despite full
    // slimming.
    EXPECT_EQ(body_width(image, 500.f / height), 199);
}

TEST(PortraitGeometry, WithoutADetectorBodiesAreLeftAlone) {
    // The call below passes no poses, so the result depends on there being no detector; this line
    // makes that condition explicit.
    EXPECT_FALSE(body_pose_available());
    const ImageBuffer before = photo_of({0.5f});
    ImageBuffer image = before;
    EXPECT_EQ(apply_portrait_geometry(image, {}, {.body_slim = 1, .leg_length = 1}), GeometryStatus());
    EXPECT_EQ(image.bytes, before.bytes);
}

TEST(PortraitGeometry, EachFaceValueMovesTheFace) {
    const Portrait portrait(800, 600);
    // Goes through the members by pointer, so that one value at a time differs from its default.
    for (float PortraitGeometry::*value :
         {&PortraitGeometry::cheeks, &PortraitGeometry::jaw, &PortraitGeometry::chin, &PortraitGeometry::nose,
          &PortraitGeometry::eye_distance, &PortraitGeometry::mouth}) {
        PortraitGeometry geometry;
        geometry.*value = -1;
        ImageBuffer image = portrait.image;
        // The status stays at its default for changes to the face, so the pixels have to show that
        // something moved. The top 60 rows lie away from the face and must stay as they were.
        EXPECT_EQ(apply_portrait_geometry(image, portrait.faces, geometry), GeometryStatus());
        EXPECT_NE(image.bytes, portrait.image.bytes);
        EXPECT_TRUE(std::equal(image.row(0), image.row(60), portrait.image.row(0)));
    }
}

} // namespace
