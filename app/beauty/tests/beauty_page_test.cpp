#include "beauty/beauty_page_model.h"

#include "base/wait.h"
#include "testing/full_disk.h"
#include "testing/page.h"

#include <QQuickItem>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

TEST(BeautyPage, TurnsRetouchingOn) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store);
    async::wait(settings.load());
    NoticeService notices;
    BeautyService beauty;
    BeautyPageModel model(settings, beauty, notices);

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

TEST(BeautyPage, AChoiceThatWasNotSavedIsNotShown) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store);
    async::wait(settings.load());
    NoticeService notices;
    BeautyService beauty;
    BeautyPageModel model(settings, beauty, notices);

    QQuickView view;
    ASSERT_TRUE(page::open(view, "Beauty/BeautyPage", model));
    const auto *choice = view.rootObject()->findChild<QQuickItem *>("presetChoice");
    ASSERT_TRUE(page::click(view, "presetChoice"));
    const FullDisk disk;
    QTest::keyClick(&view, Qt::Key_Down);
    QTest::keyClick(&view, Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !notices.text().isEmpty(); }));
    EXPECT_EQ(choice->property("currentIndex").toInt(), -1);
}

TEST(BeautyPage, TellsThatPhotosCannotBeRetouched) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store);
    async::wait(settings.load());
    async::wait(settings.applyPreset("__sys_natural__"));
    qputenv("QINGLAN_GLOWCORE_LIBRARY", "/nowhere");
    BeautyService beauty;
    NoticeService notices;
    BeautyPageModel model(settings, beauty, notices);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !model.engineReady(); }));
    qunsetenv("QINGLAN_GLOWCORE_LIBRARY");

    QQuickView view;
    ASSERT_TRUE(page::open(view, "Beauty/BeautyPage", model));
    EXPECT_TRUE(page::savePicture(view, "beauty_no_engine"));
    const auto *note = view.rootObject()->findChild<QQuickItem *>("engineMissing");
    EXPECT_TRUE(note && note->isVisible());
}
