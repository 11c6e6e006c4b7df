/*
 * Follows a guest's print through the enhancement page, from the empty page to a chosen look, a
 * reset and the way on to the print queue. The page, the model and the test share one
 * FilterPageState, so a click or a call to choose() shows in the next colouredPrint(). The last
 * part swaps the group for one whose print is a file on disk and checks what happens when that
 * file is renamed or removed.
 */
#include "guest_screens/enhance/enhance_model.h"

#include "base/files.h"
#include "base/wait.h"
#include "looks/cube_file.h"
#include "pictures/photo_codec.h"
#include "platform/app_paths/app_paths.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(EnhancePage, ColoursTheLatestPrint) {
    const QTemporaryDir folder;
    FilterService filters(AppPaths::shipped("assets/filters/didur"), folder.filePath("filters"));
    async::wait(filters.loadFilms());
    // A cube with two steps per channel needs 2 × 2 × 2 colours of three numbers, which makes 24.
    replaceFile(folder.filePath("own.cube"), toCube({.values = QList<float>(24, 0.5f)}));
    const QString own = async::wait(filters.custom().import(folder.filePath("own.cube"), "我的"));
    BeautySettings settings(BeautyChoices(), filters);
    FilterPageState state(settings);
    NoticeService notices;
    AppModeHolder mode;
    Navigator navigator(mode);
    navigator.setRoutes({"/enhance", "/print-queue"});
    EnhanceModel model(state, filters, notices, navigator);
    // No group has been set yet, so there is nothing to colour and the task throws.
    EXPECT_THROW(async::wait(state.colouredPrint()), Problem);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/enhance/EnhancePage", model));
    EXPECT_TRUE(page::savePicture(view, "enhance_empty"));

    const QByteArray photo = readFile(AppPaths::shipped("assets/ai_styles/none.jpg"));
    state.begin({"party", "Anna"});
    state.setGroup({photo}, {photo});
    EXPECT_EQ(async::wait(state.colouredPrint()).picture, photo);
    EXPECT_EQ(async::wait(state.colouredPrint()).event.eventId, "party"); // also when the booth serves the next one
    ASSERT_TRUE(page::click(view, "enhance-bw"));
    const QRgb grey = decodePhoto(async::wait(state.colouredPrint()).picture).pixel(300, 300);
    EXPECT_LT(std::abs(qRed(grey) - qBlue(grey)), 60);

    const QString film = filters.films().films()[2].id;
    model.choose(film);
    EXPECT_TRUE(waitFor([&] { return !model.isRendering() && model.picture().isValid(); }));
    EXPECT_TRUE(page::savePicture(view, "enhance"));
    model.choose(own);
    EXPECT_TRUE(waitFor([&] { return !model.isRendering(); }));
    EXPECT_TRUE(state.look().hasTable());
    // The reset matters further down too: without a filter the picture comes back unchanged, byte
    // for byte, and can be compared with the photo.
    ASSERT_TRUE(page::click(view, "enhanceReset"));
    EXPECT_EQ(state.filterId(), noFilter);
    ASSERT_TRUE(page::click(view, "enhancePrint"));
    EXPECT_EQ(navigator.currentRoute(), "/print-queue");
    const QString print = folder.filePath("D0001.jpg");
    replaceFile(print, photo);
    state.setGroup({photo}, {.picture = photo, .file = QtFuture::makeReadyFuture(print)});
    // The state was told of D0001.jpg, yet a file with an effect added to that name still counts
    // as the print.
    const QString restyled = folder.filePath("D0001-效果_0123456789abcdef.jpg");
    QFile::rename(print, restyled);
    EXPECT_EQ(async::wait(state.colouredPrint()).picture, photo);
    QFile::remove(restyled); // at the guest's wish
    EXPECT_THROW(async::wait(state.colouredPrint()), Problem);
    // A new session must not show the picture of the one before.
    state.begin({"wedding", "Anna"});
    EXPECT_FALSE(model.picture().isValid());
}
