#include "core/preview_display_settings.h"
#include "core/screen_layout_service.h"

#include "base/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(DisplaySettings, KeepWhatIsKnownAndIgnoreTheRest) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    PreviewDisplaySettings preview(store);
    ScreenLayoutService layout(store);
    async::wait(preview.setScale(PreviewDisplaySettings::Complete));
    async::wait(preview.setRotation(PreviewDisplaySettings::UpsideDown));
    async::wait(layout.setLayout(ScreenLayout::portrait));
    EXPECT_EQ(store.readText("cfg.previewRotation"), "upsideDown");

    const auto reload = [&] {
        async::wait(preview.load());
        async::wait(layout.load());
        return std::tuple(preview.scale(), preview.rotation(), layout.layout());
    };
    EXPECT_EQ(reload(),
              std::tuple(PreviewDisplaySettings::Complete, PreviewDisplaySettings::UpsideDown, ScreenLayout::portrait));
    async::wait(store.writeAll(
        {{"cfg.previewScale", "Fill"}, {"cfg.previewRotation", qint64(90)}, {"cfg.screenLayout", "Portrait"}}));
    EXPECT_EQ(reload(),
              std::tuple(PreviewDisplaySettings::Auto, PreviewDisplaySettings::Source, ScreenLayout::landscape));
}
