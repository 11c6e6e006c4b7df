/*
 * The tests change settings through the models of the cards, some of them shown on a settings
 * page, and check that a value counts only after it was saved. The fixture loads the configuration
 * and the texts first; show() puts one card on a page, and hears() waits for the notice that
 * reports the result. Refused input must leave the old value standing.
 */
#include "console_screens/capture_settings_model.h"
#include "console_screens/settings_model.h"
#include "console_screens/storage_card_model.h"
#include "guest_screens/tests/guest_booth.h"
#include "testing/full_disk.h"
#include "testing/wait.h"

namespace {

struct SettingsCards : GuestBooth {
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    NoticeService notices;
    SoundService sounds{AppPaths::shipped("assets/sounds"), config};
    VoiceService voice{AppPaths::shipped("assets/voice"), config, sounds};
    const AppPaths paths{folder.path()};
    // Declared last, so the page and its cards die before the services above that they were built
    // from.
    std::unique_ptr<SettingsModel> page;

    SettingsCards() {
        async::wait(config.load());
        async::wait(locale.load());
    }
    // Compares the whole translated text, so the locale must be loaded. A notice still standing
    // from before would count too, which is why the steps of a test wait for different keys.
    bool hears(const QString &key) {
        const QString text = locale.text(key);
        return waitFor([&] { return notices.text() == text; });
    }
    // Alone on the settings page.
    template <class Model>
    Model &show(QQuickView &view, const QString &card, std::unique_ptr<Model> model) {
        // Taken before the pointer is moved away. Only the ownership moves, to the list and then
        // to the page, so the reference holds until page is replaced.
        Model &shown = *model;
        auto cards = std::make_unique<CardList>();
        cards->add(0, card, std::move(model));
        page = std::make_unique<SettingsModel>(navigator, std::move(cards));
        EXPECT_TRUE(page::open(view, "ConsoleScreens/SettingsPage", *page, {1280, 1000}));
        return shown;
    }
    StorageModel::Services storage() { return {config, folders, locale, notices}; }
};

} // namespace

TEST_F(SettingsCards, AChoiceCountsWhenItIsSaved) {
    QQuickView view;
    CaptureSettingsModel &model = show(view, "ConsoleScreens/CaptureCard",
                                       std::make_unique<CaptureSettingsModel>(config, sounds, voice, locale, notices));
    ASSERT_TRUE(page::click(view, "countdown-5"));
    EXPECT_TRUE(waitFor([&] { return model.countdown() == 5; }));
    ASSERT_TRUE(page::click(view, "listen"));
    ASSERT_TRUE(page::placeOf(view, "cue_welcome"));
    EXPECT_TRUE(page::savePicture(view, "settings_listen"));
    {
        const FullDisk full;
        model.chooseCountdown(10);
        model.chooseVoice("calm");
        EXPECT_TRUE(hears("flow_save_failed"));
        // The first failure is enough for hears(). Both saves must end while the disk is full, or
        // the second could succeed once there is room again.
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(30)));
    }
    EXPECT_EQ(model.countdown(), 5);
    EXPECT_EQ(model.voicePack(), "natural");
}

TEST_F(SettingsCards, AWaitHasOneToSixHundredSeconds) {
    FlowTimingModel model(config, locale, notices);
    // Below the range, above it, empty, no number, and no whole number. Each is refused at once,
    // before a save begins.
    for (const char *typed : {"0", "601", "", "abc", "4.5"}) {
        model.save(FlowTimingModel::Compose, false, typed);
        EXPECT_FALSE(model.isSaving()) << typed;
    }
    EXPECT_TRUE(hears("flow_seconds_error"));
    // The refused calls also asked to switch this off; nothing of them was taken over.
    EXPECT_TRUE(model.isComposeEnabled());
    model.save(FlowTimingModel::Review, true, " 600 ");
    model.save(FlowTimingModel::Compose, false, "1"); // the first one is still being saved
    EXPECT_TRUE(hears("flow_saved"));
    EXPECT_EQ(model.reviewSeconds(), 600);
    EXPECT_TRUE(model.isReviewEnabled());
    // The second save was dropped, not queued: it would have switched this off.
    EXPECT_TRUE(model.isComposeEnabled());
}

TEST_F(SettingsCards, PhotosGoWhereTheOperatorWants) {
    QQuickView view;
    StorageModel &model =
        *show(view, "ConsoleScreens/StorageCard", std::make_unique<StorageCardModel>(storage(), paths)).storage();
    const QString disk = folder.filePath("disk"), broken = folder.filePath("file");
    const QString before = model.folder();
    // A plain file stands where a folder is needed, so nothing can be written inside.
    replaceFile(broken, "no folder");
    model.choose(broken);
    EXPECT_TRUE(hears("storage_not_writable"));
    QDir().mkpath(folder.filePath("party/原图"));
    // The manifest lies one level above the chosen folder, so the folders above have to be looked
    // at too.
    writeEventManifest(folder.filePath("party"), {"evt-1", "婚礼"});
    model.choose(folder.filePath("party/原图")); // whose photos would be mixed with all others
    EXPECT_TRUE(hears("storage_taken"));
    EXPECT_EQ(model.folder(), before);

    QDir().mkpath(disk);
    replaceFile(disk + "/photo.jpg", QByteArray(3000, 'x'));
    model.choose(disk);
    EXPECT_TRUE(hears("storage_chosen"));
    EXPECT_EQ(model.folder(), disk);
    // 3000 bytes / 1024 = 2.93, shown with one decimal.
    EXPECT_TRUE(waitFor([&] { return model.used() == "2.9 KB"; }));
    ASSERT_TRUE(page::click(view, "edit-photo-number-prefixes"));
    ASSERT_TRUE(page::placeOf(view, "savePrefixes"));
    EXPECT_TRUE(page::savePicture(view, "settings_prefixes"));

    QDir(disk).removeRecursively(); // as when its disk is pulled, which was mounted there
    async::wait(preferences.writeTextList("kio_photo_roots", {disk + "\n" + disk}));
    StorageCardModel later(storage(), paths);
    EXPECT_TRUE(waitFor([&] { return !later.storage()->problem().isEmpty(); }));
    later.storage()->openFolder();
    // Opening must not create the missing folder, or photos could land beneath the place where the
    // disk belongs.
    EXPECT_FALSE(QFile::exists(disk));
    later.storage()->restoreDefault();
    EXPECT_TRUE(hears("storage_default"));
}

TEST_F(SettingsCards, PrefixesAreFourDifferentWords) {
    PhotoPrefixModel model(config);
    // "ab" and "AB" are the same word once in capitals, "P1" has a digit, and the last list has
    // only three words.
    for (const QStringList &typed : {QStringList{"ab", "AB", "cd", "ef"}, {"P1", "A", "B", "C"}, {"A", "B", "C"}}) {
        model.save(typed);
        EXPECT_EQ(model.property("problem"), "prefix_rule") << typed.join(' ').toStdString();
    }
    model.save({" d ", "摄影", "y_", "h"});
    EXPECT_TRUE(waitFor([&] { return model.prefixes() == QStringList{"D", "摄影", "Y_", "H"}; }));
}
