#include "beauty/beauty_page_model.h"

#include "base/wait.h"
#include "testing/full_disk.h"
#include "testing/page.h"

#include <QQuickItem>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct Booth {
    const QTemporaryDir folder;
    PreferencesStore store{folder.filePath("preferences.sqlite")};
    BeautySettings settings{store};
    NoticeService notices;
    BeautyService beauty;
    BeautyPageModel model{settings, beauty, notices};

    Booth() { async::wait(settings.load()); }
};

} // namespace

TEST(BeautyPage, TurnsRetouchingOn) {
    Booth booth;
    QQuickView view;
    ASSERT_TRUE(page::open(view, "Beauty/BeautyPage", booth.model));
    EXPECT_TRUE(page::savePicture(view, "beauty_off"));
    ASSERT_TRUE(page::click(view, "autoBeauty"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return booth.model.autoBeauty(); }));
    EXPECT_TRUE(hasBeauty(booth.settings.choices().config));
    booth.model.choosePreset(1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return booth.notices.text() == "已应用预设：自然通透"; }));
    EXPECT_TRUE(page::savePicture(view, "beauty_on"));
}

TEST(BeautyPage, AChoiceThatWasNotSavedIsNotShown) {
    Booth booth;
    QQuickView view;
    ASSERT_TRUE(page::open(view, "Beauty/BeautyPage", booth.model));
    const auto *choice = view.rootObject()->findChild<QQuickItem *>("presetChoice");
    ASSERT_TRUE(page::click(view, "presetChoice"));
    const FullDisk disk;
    QTest::keyClick(&view, Qt::Key_Down);
    QTest::keyClick(&view, Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !booth.notices.text().isEmpty(); }));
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
