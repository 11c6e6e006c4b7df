/*
 * Runs the detector on three of dlib's example photos, which have to be installed like the model,
 * and on input without a face. It compares the number of faces and how their features lie to each
 * other, not exact places.
 */
#include "platform/face_landmarks/face_landmarks.h"

#include "platform/photo_jpeg/photo_jpeg.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

namespace {

photo_jpeg::Picture photo(const std::string &name) {
    std::ifstream file("/usr/share/doc/libdlib19.1/examples/faces/" + name, std::ios::binary);
    return photo_jpeg::decode(photo_jpeg::Bytes(std::istreambuf_iterator<char>(file), {}));
}

std::vector<FaceLandmarks> faces_in(const photo_jpeg::Picture &picture, int side) {
    return detect_face_landmarks(picture.pixels.data(), picture.width, picture.height, picture.stride(), side);
}

} // namespace

TEST(FaceLandmarks, FindsEveryoneAndTheirFeatures) {
    ASSERT_TRUE(face_landmarks_ready());
    for (const auto &[name, count] : {std::pair{"2007_007763.jpg", 7}, {"2008_002506.jpg", 3}, {"bald_guys.jpg", 24}}) {
        const auto faces = faces_in(photo(name), 1280);
        EXPECT_EQ(faces.size(), size_t(count)) << name;
        float last = 0;
        for (const FaceLandmarks &face : faces) {
            // From left to right; as `last` begins at 0, the first face mustn't begin left of the
            // picture.
            EXPECT_GE(face.left, last);
            last = face.left;
            EXPECT_LT(face.left_eye[0].x, face.right_eye[3].x);
            // y grows downwards: brow above eye, nose above lips, lips above chin.
            EXPECT_LT(face.left_brow[2].y, face.left_eye[0].y);
            EXPECT_LT(face.nose[2].y, face.outer_lips[9].y);
            EXPECT_LT(face.outer_lips[9].y, face.contour[10].y);
            EXPECT_LE(face.contour[10].y, face.top + face.height + 1e-5f);
        }
    }
}

TEST(FaceLandmarks, AnswersNothingForWhatHasNoFace) {
    // No picture gives no faces, even with a plausible size.
    EXPECT_TRUE(detect_face_landmarks(nullptr, 5, 5, 20, 0).empty());
    for (const auto &[width, height] : {std::pair{1, 1}, {3000, 1}, {79, 500}, {400, 300}}) {
        // The same byte everywhere leaves no edges that could pass for a face.
        const std::vector<uint8_t> grey(size_t(width * height) * 4, 90);
        EXPECT_TRUE(detect_face_landmarks(grey.data(), width, height, size_t(width) * 4, 640).empty());
    }
}
