/*
 * Plays the course of shots and camera notices against `OwedPhotos`, which remembers the photos
 * that are announced but not yet fetched. The order of calls is what the tests are about: a photo
 * goes to the shot started last before its announcement, and `keep` settles both photo and shot.
 */
#include "runner/eos/owed_photos.h"

#include <gtest/gtest.h>

static OwedPhotos::Notice jpeg(quint32 handle, const QString &name = {}) {
    return {.handle = handle, .byteCount = 1000, .fileName = name, .format = 0x3801, .isTransfer = true};
}

TEST(OwedPhotos, BelongToTheShotThatTookThem) {
    OwedPhotos owed;
    owed.startShot({"first", QDateTime::currentDateTime()});
    owed.announce(jpeg(1));
    owed.startShot({"second", QDateTime::currentDateTime().addSecs(1)});
    EXPECT_FALSE(owed.best()) << "that was the first one's";
    owed.announce(jpeg(2));
    EXPECT_EQ(owed.best()->shot.id, "second");
    // Keeping photo 2 fulfils the second shot, so photo 3 finds no shot waiting and gets an empty
    // id.
    owed.keep(jpeg(2));
    owed.announce(jpeg(3));
    const auto late = owed.takeLate();
    ASSERT_EQ(late.size(), 2);
    EXPECT_EQ(late[0].shot.id, "first");
    EXPECT_EQ(late[1].shot.id, "") << "taken by hand";
}

TEST(OwedPhotos, BelongToNobodyWhenTheirShotWasLongAgo) {
    OwedPhotos owed;
    // A deadline of zero has passed at once, so the shot is too old when its photo is announced.
    owed.startShot({"first", QDateTime::currentDateTime(), QDeadlineTimer(0)});
    owed.announce(jpeg(1));
    EXPECT_EQ(owed.best()->shot.id, "");
}

TEST(OwedPhotos, AreNeedlessAsRawFilesOnlyBesideTheirJpeg) {
    const auto raw = [](quint32 handle, const QString &name) {
        return OwedPhotos::Notice{
            .handle = handle, .byteCount = 9000, .fileName = name, .format = 0xB108, .isTransfer = true};
    };
    OwedPhotos owed;
    owed.startShot({});
    owed.announce(jpeg(1, "IMG_1.JPG"));
    owed.announce(raw(2, "IMG_1.CR3"));
    owed.keep(jpeg(1, "IMG_1.JPG"));
    owed.announce(raw(3, "IMG_2.CR3"));
    const auto late = owed.takeLate();
    ASSERT_EQ(late.size(), 2);
    // Both belong to no open request, but only IMG_1 has a kept JPEG of the same base name.
    EXPECT_TRUE(owed.isNeedless(late[0]));
    EXPECT_FALSE(owed.isNeedless(late[1])) << "taken by hand, and nowhere else";
}

TEST(OwedPhotos, AreFetchedOnce) {
    OwedPhotos owed;
    owed.startShot({});
    EXPECT_TRUE(owed.announce({.handle = 1, .fileName = {}})) << "tells no size";
    // The same handle again, now with a size, completes the first notice: one photo is owed, not
    // two.
    EXPECT_TRUE(owed.announce(jpeg(1, "IMG_1.JPG")));
    ASSERT_EQ(owed.takeLate().size(), 1);
    owed.keep(jpeg(1, "IMG_1.JPG"));
    EXPECT_FALSE(owed.announce(jpeg(1, "IMG_1.JPG"))) << "its confirmation got lost";
    EXPECT_FALSE(owed.announce(jpeg(9, "IMG_1.JPG"))) << "the copy on the card";
    // Handle 9 was refused for its name only, so with a new name it is welcome.
    EXPECT_TRUE(owed.announce(jpeg(9, "IMG_2.JPG")));
}

TEST(OwedPhotos, AreGivenUpWhenTheCameraRefusesThemForTheThirdTime) {
    OwedPhotos owed;
    owed.announce(jpeg(1));
    for (int refusal = 0; refusal < 3; ++refusal) {
        EXPECT_FALSE(owed.isEmpty());
        owed.refused(jpeg(1));
    }
    EXPECT_TRUE(owed.isEmpty());
}
