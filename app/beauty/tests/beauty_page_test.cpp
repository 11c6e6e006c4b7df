#include "beauty/beauty_page_model.h"

#include "base/wait.h"
#include "testing/page.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

TEST(BeautyPage, TurnsRetouchingOn) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store);
    async::wait(settings.load());
    NoticeService notices;
    BeautyPageModel model(settings, notices);

    QQuickView view;
    ASSERT_TRUE(page::open(view, "Beauty/BeautyPage", model));
    EXPECT_TRUE(page::savePicture(view, "beauty_off"));
    ASSERT_TRUE(page::click(view, "autoBeauty"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return model.autoBeauty(); }));
    EXPECT_TRUE(hasBeauty(settings.choices().config));
    model.choosePreset(1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return notices.text() == "已应用预设：自然通透"; }));
    EXPECT_TRUE(page::savePicture(view, "beauty_on"));
}
