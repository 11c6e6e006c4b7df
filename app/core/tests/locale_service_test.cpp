#include "core/locale_service.h"

#include "base/wait.h"
#include "platform/app_paths/app_paths.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(LocaleService, ResolvesAnyTag) {
    const struct {
        const char *tag, *shown;
    } cases[] = {{"en_GB", "en-US"},      {"zh_Hant", "zh-TW"}, {"zh-HK", "zh-TW"},
                 {"zh-Hant-MO", "zh-TW"}, {"zh", "zh-CN"},      {"zh-SG", "zh-CN"},
                 {"fr-FR", "zh-CN"},      {"ja-JP", "zh-CN"},   {"", "zh-CN"}};
    for (const auto &[tag, shown] : cases)
        EXPECT_EQ(displayLocaleFor(tag), shown) << tag;
}

TEST(LocaleService, KeepsTheChoiceOrTheOldOne) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    LocaleService locale(store, AppPaths::shipped("lib/l10n"));
    async::wait(locale.load());
    EXPECT_EQ(locale.text("nav_gallery"), "相册");
    async::wait(locale.choose("zh-TW"));
    EXPECT_EQ(locale.text("nav_gallery"), "相簿");
    EXPECT_EQ(locale.text("capture_progress", {{"shot", 2}}), "拍攝 2 / {total} 張");

    async::wait(store.writeText("app_locale", "fr-FR")); // somebody else's file
    LocaleService next(store, AppPaths::shipped("lib/l10n"));
    async::wait(next.load());
    EXPECT_EQ(next.preference(), "zh-CN");
}
