/*
 * Checks how faces are carried from one live frame to the next, first through the context that
 * searches the frames and then through the tracker alone. The context keeps state between calls,
 * so the order and number of frames are part of each test, and a new context starts from nothing.
 * Pictures with faces alternate with a flat wall of the same size, so that what is found on the
 * wall can only come from earlier frames.
 */
#include "engine/beauty_context.h"
#include "engine/tests/face_photo.h"
#include "platform/image_codec/image_codec.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

// A camera that shows faces first and then only a wall: what is still "seen" was taken over from the frame before.
TEST(LiveFaces, AreTakenOverForAFewFramesOnly) {
    const ImageBuffer faces = *decode_image(face_photo(), 480);
    ImageBuffer wall = faces;
    // A single level in every byte leaves nothing that could be found as a face.
    std::ranges::fill(wall.bytes, uint8_t(120));
    const BeautyEngineConfig config{0, 0, 0, 0, 3, nullptr};
    RunSettings live, slimming, photo;
    live.live_preview = slimming.live_preview = true;
    slimming.face_slim = 1;

    struct Case {
        const char *what;
        RunSettings settings;
        std::chrono::milliseconds apart;
        // How many wall frames in a row must still report the faces of the first picture.
        size_t taken_over;
    };
    for (const Case &c : {Case{"steady frames", live, 30ms, 3}, Case{"a slow camera", live, 300ms, 0},
                          Case{"shapes need fresh landmarks", slimming, 30ms, 0}, Case{"a photo", photo, 30ms, 0}}) {
        // A new context for each case, or faces remembered from the last one would count here.
        BeautyContext context(&config);
        // The test makes up the time itself, so the gaps between frames are exact and nothing has
        // to wait.
        BeautyContext::Clock::time_point now(1h);
        ASSERT_EQ(context.find_faces(faces, c.settings, now).size(), 3u) << c.what;
        for (size_t frame = 1; frame <= 4; ++frame) {
            const size_t seen = context.find_faces(wall, c.settings, now += c.apart).size();
            // With 3 taken over, frames 1 to 3 still give three faces and frame 4 gives none.
            EXPECT_EQ(seen, frame <= c.taken_over ? 3u : 0u) << c.what << ", frame " << frame;
        }
    }
}

// People far away need a long search; a booth that nobody has stood at for a while makes it on every fifth frame only.
TEST(LiveFaces, FarAwayAreFoundSoon) {
    const ImageBuffer group = *decode_image(face_photo("2007_007763.jpg"), 480);
    ImageBuffer wall = group;
    std::ranges::fill(wall.bytes, uint8_t(120));
    const BeautyEngineConfig config{};
    RunSettings live;
    live.live_preview = true;
    BeautyContext context(&config);
    // Long enough for the search to become rare. Counted from zero, these are frames 0 to 25, so
    // the group below first appears on frame 26 and is found on frame 30, its fifth.
    for (int frame = 0; frame < 26; ++frame)
        EXPECT_TRUE(context.find_faces(wall, live).empty());
    std::vector<bool> seen;
    for (int frame = 0; frame < 6; ++frame)
        seen.push_back(!context.find_faces(group, live).empty());
    EXPECT_EQ(seen, std::vector<bool>({false, false, false, false, true, true}));
    EXPECT_TRUE(context.find_faces(wall, live).empty());
    EXPECT_FALSE(context.find_faces(group, live).empty()) << "they were hidden for one frame only";
}

TEST(LiveFaces, StopTremblingAndFollowMovement) {
    FaceRecord face;
    face.face_w = 100;
    face.points.resize(landmarks::all);
    face.contour.resize(21);
    // Moves the one shared face and returns a copy of it, so the face keeps its last place for the
    // final check.
    const auto at = [&](float x) {
        face.centre_x = face.points[7].x = x;
        return FaceList{face};
    };
    FaceTracker tracker;
    EXPECT_EQ(tracker.follow(at(200), 0.03f)[0].centre_x, 200);
    float x = 0;
    // The input jumps between 199 and 201, and after twenty frames the output must have settled
    // within half a pixel of the middle.
    for (int frame = 0; frame < 20; ++frame)
        x = tracker.follow(at(frame % 2 ? 201 : 199), 0.03f)[0].points[7].x;
    EXPECT_NEAR(x, 200, 0.5f);
    // A real move must come through: after ten frames more than 95 percent of the way from 200 to
    // 400 is covered. The contour is never set here, so its value must be written by the tracker.
    for (int frame = 0; frame < 10; ++frame)
        x = tracker.follow(at(400), 0.03f)[0].contour[7].x;
    EXPECT_GT(x, 390);
    EXPECT_EQ(tracker.follow({face, face}, 0.03f)[1].centre_x, 400); // someone joins: both begin anew
}
