/*
 * Drives the beauty page as an operator would, with real services on a temporary folder, and
 * checks the model, the settings and the pictures behind it. Booth builds the services; a test
 * then calls open() for a page in a window, or make() for the model alone. Previews and saving go
 * on in the background, so tests wait for a state before they compare. Several also save pictures
 * of the page for people to look at.
 */
#include "beauty/beauty_page_model.h"

#include "base/files.h"
#include "base/wait.h"
#include "looks/cube_file.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "platform/app_paths/app_paths.h"
#include "testing/full_disk.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QPainter>
#include <QQuickItem>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>
#include <span>

namespace {

QString sample() { return AppPaths::shipped("assets/ai_styles/none.jpg"); }

// The services of one booth and one page on them. The order of the members matters: settings takes
// the store and the filters, locale the store, and navigator the mode, so these must exist before
// and go after. The folder stands first and is removed last, when the database in it is no longer
// in use.
struct Booth {
    const QTemporaryDir folder;
    PreferencesStore store{folder.filePath("preferences.sqlite")};
    FilterService filters{AppPaths::shipped("assets/filters/didur"), folder.filePath("filters")};
    BeautySettings settings{store, filters};
    NoticeService notices;
    LocaleService locale{store, AppPaths::shipped("lib/l10n")};
    BeautyService beauty;
    AppModeHolder mode;
    Navigator navigator{mode};
    std::unique_ptr<PageHandle> page;
    std::unique_ptr<BeautyPageModel> model;
    // Held by pointer so that the destructor can end the view ahead of the other members; tests
    // use the reference below.
    std::unique_ptr<QQuickView> shown = std::make_unique<QQuickView>();
    QQuickView &view = *shown;

    Booth() {
        async::wait(filters.films().load());
        async::wait(settings.load());
        async::wait(locale.load());
        navigator.setRoutes({"/beauty", "/beauty-filter", "/dashboard"});
    }
    // The view goes first because it shows the model, then the model goes. Work they began may
    // still use the services, so it gets up to a minute to end before those are destroyed.
    ~Booth() {
        shown.reset();
        model.reset();
        EXPECT_TRUE(async::finishAll(std::chrono::minutes(1)));
    }

    void make(const QString &photo = {}) {
        // A test that has already opened a route, as the one for a single photo does, keeps it,
        // and the model is tied to the page on top.
        if (navigator.pages().isEmpty()) navigator.openRoute("/beauty-filter");
        page = std::make_unique<PageHandle>(navigator, navigator.pages().last());
        const auto folder = [this]() -> QCoro::Task<QString> { co_return this->folder.path(); };
        model =
            std::make_unique<BeautyPageModel>(BeautyPageModel::Services{settings, beauty, notices, locale, navigator},
                                              *page, BeautyPageModel::Place{sample(), folder, photo});
    }
    void open(const QString &photo = {}) {
        make(photo);
        // A failed ASSERT returns from open() alone; the test that called it runs on.
        ASSERT_TRUE(page::open(view, "Beauty/BeautyPage", *model));
    }
    bool waitForPreview() {
        // Not being busy is too little: before the first result nothing has been counted, and
        // faces() is still below 0.
        return waitFor([this] { return !model->preview()->isBusy() && model->preview()->faces() >= 0; });
    }
};

// The mean distance of the two pictures per channel, on the scale of 0 to 255. Where red alone
// differs by 6 in every pixel, the result is 6 / 3 = 2. The second picture must be at least as
// large as the first. Empty pictures give 0 / 0, which is not a number, so neither EXPECT_LT nor
// EXPECT_GT lets them pass.
double difference(const QImage &one, const QImage &other) {
    double sum = 0;
    for (int y = 0; y < one.height(); ++y) {
        for (int x = 0; x < one.width(); ++x) {
            const QRgb a = one.pixel(x, y), b = other.pixel(x, y);
            sum += std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b));
        }
    }
    return sum / 3 / one.width() / one.height();
}

} // namespace

TEST(BeautyPage, ShowsEveryTab) {
    Booth booth;
    booth.open();
    ASSERT_TRUE(booth.waitForPreview());
    EXPECT_EQ(booth.model->preview()->faces(), 1);
    // These words name the saved pictures only; the tabs are found by their numbers, so the order
    // here must be that of the page.
    const char *tabs[] = {"presets", "skin", "face", "tone", "picture", "lines", "filter", "body"};
    for (int tab = 0; tab < 8; ++tab) {
        ASSERT_TRUE(page::click(booth.view, "beautyTab-" + QString::number(tab)));
        EXPECT_TRUE(page::savePicture(booth.view, QString("beauty_") + tabs[tab]));
    }
}

TEST(BeautyPage, AFoldedSectionFoldsNoOtherTab) {
    Booth booth;
    booth.open();
    // Opens the tab before it asks for the section, and requires the header to have a place on the
    // page, so that the state is read from a section in view.
    const auto isFolded = [&](const char *tab, const char *section) {
        EXPECT_TRUE(page::click(booth.view, tab));
        EXPECT_TRUE(page::placeOf(booth.view, QString(section) + "Header"));
        return !booth.view.contentItem()->findChild<QQuickItem *>(section)->property("expanded").toBool();
    };
    // The page opens on the tab of this section, so no tab needs to be clicked before.
    ASSERT_TRUE(page::click(booth.view, "section-smoothingHeader"));
    EXPECT_FALSE(isFolded("beautyTab-3", "section-skinTone"));
    ASSERT_TRUE(page::click(booth.view, "section-skinToneHeader"));
    EXPECT_FALSE(isFolded("beautyTab-4", "section-image"));
    EXPECT_TRUE(isFolded("beautyTab-1", "section-smoothing"));
    EXPECT_FALSE(isFolded("beautyTab-3", "section-skinTone"));
}

TEST(BeautyPage, ASliderChangesThePictureAtOnce) {
    Booth booth;
    booth.open();
    ASSERT_TRUE(booth.waitForPreview());
    // Kept as a copy to compare with, since the preview will replace its result.
    const QImage before = booth.model->preview()->result();
    booth.model->setPlace("imageBrightness", 0.7);
    // Moving a slider also switches the beauty on, or the change would have no effect on guests.
    EXPECT_TRUE(booth.settings.choices().autoBeauty);
    // The choices change in memory at once and are saved later: at this moment the store has no
    // entry yet, while the page already goes by the new value.
    EXPECT_FALSE(booth.store.contains("cfg.beautyCfg"));
    EXPECT_TRUE(waitFor([&] { return booth.model->preview()->result() != before; }));
    EXPECT_GT(difference(booth.model->preview()->result(), before), 5);
    // 0.7 is away from the middle, so the section counts one changed slider; the reset further
    // down brings it back to 0.5.
    EXPECT_EQ(booth.model->counts()["image"], 1);
    ASSERT_TRUE(page::click(booth.view, "beautyTab-4"));
    ASSERT_TRUE(page::click(booth.view, "section-imageReset"));
    EXPECT_EQ(booth.settings.choices().config.imageBrightness, 0.5);
}

TEST(BeautyPage, ShowsTheWholePhotoClosely) {
    Booth booth;
    // Some retouching has to be on, or the large result could not differ from the original below.
    async::wait(booth.settings.applyPreset("__sys_natural__"));
    booth.open();
    ASSERT_TRUE(booth.waitForPreview());
    ASSERT_TRUE(page::click(booth.view, "enlarge"));
    auto *const shown = booth.view.findChild<QQuickItem *>("largeResult");
    ASSERT_TRUE(shown);
    EXPECT_FALSE(shown->property("picture").value<QImage>().isNull()); // the preview, until the photo is ready
    LargePhoto &large = *booth.model->large();
    EXPECT_TRUE(waitFor([&] { return large.state() == "beauty_large_ready"; }));
    // The large view works on the photo in its full size, not on the smaller preview.
    EXPECT_EQ(large.result().size(), decodePhoto(readFile(sample())).size());
    EXPECT_GT(difference(large.result(), large.original()), 0.5);
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_large"));
    for (int step = 0; step < 3; ++step)
        ASSERT_TRUE(page::click(booth.view, "largeResultLarger"));
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_large_closer"));
    ASSERT_TRUE(page::click(booth.view, "closeLarge"));
    // Closing lets go of the large picture, which would otherwise hold its memory.
    EXPECT_TRUE(large.result().isNull());
}

// An operator has reset everything, to begin with the sliders from zero, and chosen a film for later.
TEST(BeautyPage, ASwitchChangesNothingElse) {
    Booth booth;
    booth.open();
    ASSERT_TRUE(page::click(booth.view, "restoreDefaults"));
    // Chosen after the reset, which would have taken it away again.
    ASSERT_TRUE(async::wait(booth.settings.change([](BeautyChoices &choices) { choices.filterId = "bw"; })));
    ASSERT_TRUE(page::click(booth.view, "beautyTab-0"));
    // The second button undoes the first, so the switch is tried in both directions. The wanted
    // choices are copied before the click and compared as a whole: a button that also touched the
    // film or a slider would fail here.
    for (const char *button : {"turnBeautyOn", "autoBeauty"}) {
        BeautyChoices wanted = booth.settings.choices();
        wanted.autoBeauty = !wanted.autoBeauty;
        ASSERT_TRUE(page::click(booth.view, button));
        EXPECT_TRUE(waitFor([&] { return booth.settings.choices() == wanted; })) << button;
    }
}

TEST(BeautyPage, AFilmsSlidersKnowItsLimits) {
    Booth booth;
    booth.open();
    ASSERT_TRUE(page::click(booth.view, "beautyTab-6"));
    // The sliders belong to a film, so one has to be chosen before they can be clicked.
    booth.model->filters()->choose(booth.filters.films().films()[0].id);
    for (const FilmAmount &amount : std::span(filmAmounts).first(3)) { // more can't be seen without scrolling
        ASSERT_TRUE(page::click(booth.view, QString("film-") + amount.key));
        // A click is expected to set the middle of the slider's range. For limits of 0 and 2 that
        // would be 1, give or take 0.05, whatever range the page itself assumes.
        const double middle = (amount.least + amount.most) / 2;
        EXPECT_NEAR(booth.settings.choices().filmEffects.first().*amount.amount, middle, 0.05 * middle) << amount.key;
    }
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_film"));
}

TEST(BeautyPage, KeepsAPresetOfItsOwn) {
    Booth booth;
    booth.open();
    ASSERT_TRUE(page::click(booth.view, "beautyTab-0"));
    booth.model->choosePreset(0);
    EXPECT_TRUE(waitFor([&] { return booth.notices.text() == "已应用预设：晴岚映像通用"; }));
    // A change after the preset was applied: the saved one must hold this value together with the
    // filter that came from the preset.
    booth.model->setPlace("eyeScale", 0.55);
    ASSERT_TRUE(page::click(booth.view, "saveAsPreset"));
    // The name is typed as one event that carries the whole text. The spaces around it must be
    // gone in the notice below.
    QTest::sendKeyEvent(QTest::Click, &booth.view, Qt::Key_unknown, " 婚礼 ", {});
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_preset_name"));
    ASSERT_TRUE(page::click(booth.view, "textEntryConfirm"));
    EXPECT_TRUE(waitFor([&] { return booth.notices.text() == "已另存预设「婚礼」"; }));
    EXPECT_TRUE(booth.model->isOwnPreset());
    // value() gives an empty preset if none was saved, so the checks below fail instead of reading
    // past the list.
    const BeautyPreset kept = booth.settings.choices().customPresets.value(0);
    EXPECT_EQ(kept.beauty.eyeScale, 0.55);
    EXPECT_EQ(kept.filterId, "qinglan_gold");

    // From here to the end of the test saving is meant to fail. Choosing another preset must then
    // bring the notice and leave the operator's own preset as the current one.
    const FullDisk disk;
    booth.model->choosePreset(1);
    EXPECT_TRUE(waitFor([&] { return booth.notices.text() == "美颜设置未能保存，请重试"; }));
    EXPECT_TRUE(booth.model->isOwnPreset()); // what was not saved is not shown
}

// What the operator sees on the page is what the next guest gets.
TEST(BeautyPage, APhotoLooksAsThePageShowedIt) {
    Booth booth;
    // No window is opened, so the size that the page would report is set by hand.
    booth.make();
    const QImage original = decodePhoto(readFile(sample()));
    // At the photo's own size the preview has the same pixels as the guest's photo; a smaller one
    // could not be compared with it.
    booth.model->preview()->setShownSize(original.width(), original.height());
    booth.model->setPlace("neutralGraySmoothing", 0.6);
    for (const QString &look : {booth.filters.films().films()[0].id, QString("bw"), QString("film_grain")}) {
        booth.model->filters()->choose(look);
        booth.model->filters()->setStrength(0.9);
        const PhotoLook wanted = booth.settings.look();
        // Waits for exactly this look. The result of the look before it is still there for a while
        // and would be compared by mistake.
        ASSERT_TRUE(waitFor([&] { return booth.model->preview()->isShowing(wanted); }));
        const QImage guest = decodePhoto(async::wait(booth.beauty.processImage(wanted, readFile(sample()))));
        const QImage shown = booth.model->preview()->result();
        ASSERT_EQ(shown.size(), guest.size());
        // The two may differ a little, for the guest's photo has been through JPEG once more. The
        // second check keeps a preview that changes nothing from passing.
        EXPECT_LT(difference(shown, guest), 2) << look.toStdString();
        EXPECT_GT(difference(shown, original), 2) << look.toStdString();
    }
}

// People stand at different distances, where a live picture's quick search finds the nearest only.
TEST(BeautyPage, AGroupIsRetouchedAsItsPhotoWillBe) {
    Booth booth;
    const QImage one = decodePhoto(readFile(sample()));
    QImage group(2000, 1300, QImage::Format_RGB32);
    group.fill(QColor("#CFC8BD"));
    QPainter painter(&group);
    int place = 0;
    // Each person is half as tall as the one before and stands on the lower edge: at a height of
    // 650 the drawing starts at 1300 - 650 = 650. The place moves on by each width, so nobody is
    // covered.
    for (const int height : {1300, 650, 325}) {
        const QImage person = one.scaledToHeight(height, Qt::SmoothTransformation);
        painter.drawImage(place, group.height() - height, person);
        place += person.width();
    }
    // The painter has to end before the picture it paints on is read.
    painter.end();
    const QString file = booth.folder.filePath("group.jpg");
    replaceFile(file, compressJpeg(group, 95));
    async::wait(booth.settings.applyPreset("__sys_natural__"));
    booth.open(file);
    ASSERT_TRUE(booth.waitForPreview());
    EXPECT_EQ(booth.model->preview()->faces(), 3);
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_group"));
    // The first preview is made for the size on the page; now it is asked for at full size, so
    // that it can be compared pixel by pixel.
    booth.model->preview()->setShownSize(group.width(), group.height());
    ASSERT_TRUE(waitFor([&] { return booth.model->preview()->result().size() == group.size(); }));
    const PhotoLook look = booth.settings.look();
    const QImage guest = decodePhoto(async::wait(booth.beauty.processImage(look, readFile(file))));
    EXPECT_LT(difference(booth.model->preview()->result(), guest), 1);
}

TEST(BeautyPage, EditsOnePhotoWithSettingsOfItsOwn) {
    Booth booth;
    // The page for one photo is asked for from another page and has to return its answer there.
    booth.navigator.openRoute("/dashboard");
    const BeautyChoices before = booth.settings.choices();
    // Asking leaves the answer open until the page is finished; it is awaited only after the click
    // on finishPhoto.
    auto answer = booth.navigator.askRoute("/beauty", {{"photo", sample()}});
    booth.open(sample());
    ASSERT_TRUE(booth.waitForPreview());
    booth.model->setPlace("skinWhitening", 0.8);
    booth.model->filters()->choose("bw");
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_one_photo"));
    ASSERT_TRUE(page::click(booth.view, "finishPhoto"));
    const QVariantMap settings = async::wait(std::move(answer)).toMap()["settings"].toMap();
    // The sliders and the filter moved on a copy, and what the booth does for its guests is as
    // before.
    EXPECT_EQ(booth.settings.choices(), before);
    // The answer is plain data, so it must be possible to build the whole look from it again, the
    // filter's matrix included.
    const PhotoLook look = async::wait(booth.settings.lookOf(settings));
    EXPECT_EQ(look.retouch.skinWhitening, 0.8);
    EXPECT_TRUE(differsFromIdentity(look.matrix));
}

// Nobody has used it since the booth started, since guests get no filter.
TEST(BeautyPage, AnImportedLookIsWholeAfterARestart) {
    Booth booth;
    const QString file = booth.folder.filePath("own.cube");
    // A shipped film is written out as a cube file, which gives the import a real table to read.
    replaceFile(file, toCube(booth.filters.films().table(booth.filters.films().films()[0])));
    const QString id = async::wait(booth.filters.custom().import(file, "婚礼"));
    async::wait(booth.settings.change([id](BeautyChoices &choices) { choices.filterId = id; }));

    // A new service on the same folder knows what was kept on disk and nothing that the booth's
    // own service holds in memory.
    const auto restarted = [&] {
        auto filters = std::make_unique<FilterService>(QString(), booth.folder.filePath("filters"));
        async::wait(filters->custom().load());
        return filters;
    };
    // Two of them, because a table that was loaded through one would already be there for the
    // second check.
    const auto filters = restarted(), others = restarted();
    BeautySettings settings(booth.store, *filters);
    async::wait(settings.load());
    BeautyChoices choices = settings.choices();
    // Changed in this copy alone; the stored choices keep the switch as it was.
    choices.autoFilter = true;
    const QVariantMap snapshot = toJson(choices.preset()).toVariantMap();
    EXPECT_TRUE(async::wait(settings.lookOf(snapshot)).hasTable());
    const BeautySettings onePhoto(choices, *others);
    // look() answers at once and cannot wait for the table, so it is asked again until the table
    // is there. lookOf() above is awaited and must have it the first time.
    EXPECT_TRUE(waitFor([&] { return onePhoto.look().hasTable(); }));
    // Work that was begun here may still use the local services, so it has to end before they go.
    EXPECT_TRUE(async::finishAll(std::chrono::minutes(1)));
}

TEST(BeautyPage, RetouchesPlainlyWithoutTheEngine) {
    // Set before the booth is made, so that its service can't find the library at any time.
    qputenv("QINGLAN_GLOWCORE_LIBRARY", "/nowhere");
    Booth booth;
    async::wait(booth.settings.applyPreset("__sys_natural__"));
    booth.open();
    // An EXPECT, not an ASSERT: the test must go on to remove the variable, or the tests after it
    // would have no engine either.
    EXPECT_TRUE(booth.waitForPreview());
    qunsetenv("QINGLAN_GLOWCORE_LIBRARY");
    EXPECT_EQ(booth.model->preview()->problem(), "beauty_engine_missing");
    // The problem is reported, and yet the picture is changed, by the plainer retouching.
    EXPECT_NE(booth.model->preview()->result(), booth.model->preview()->original());
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_no_engine"));
}

TEST(BeautyPage, BringsInAFilterAndForgetsIt) {
    Booth booth;
    // The rows are shorter than a full matrix, as a file written by hand may be; what is left out
    // must not stop the import.
    replaceFile(booth.folder.filePath("warm.json"), R"({"matrix": [[1.1],[0,1],[0,0,0.8],[0,0,0,1]]})");
    // Names the file that the page takes when it asks for one, so that no dialog opens during the
    // test.
    qputenv("BOOTH_CHOOSE", booth.folder.filePath("warm.json").toUtf8());
    booth.open();
    ASSERT_TRUE(page::click(booth.view, "beautyTab-6"));
    ASSERT_TRUE(page::click(booth.view, "newFilter"));
    // Confirmed without typing: the name on offer comes from the file, as the notice shows.
    ASSERT_TRUE(page::click(booth.view, "textEntryConfirm"));
    EXPECT_TRUE(waitFor([&] { return booth.notices.text() == "自定义滤镜「warm」已添加"; }));
    qunsetenv("BOOTH_CHOOSE");
    const QString id = booth.settings.choices().filterId;
    // The file's 1.1 lies 0.1 above the neutral 1, and only a part of that is applied: at a
    // filterIntensity of 1 the value would be 1.075.
    EXPECT_EQ(booth.settings.look().matrix[0], 1 + 0.1 * 0.75 * booth.settings.choices().filterIntensity);
    EXPECT_TRUE(page::savePicture(booth.view, "beauty_own_filter"));
    ASSERT_TRUE(page::click(booth.view, "remove-" + id));
    ASSERT_TRUE(page::click(booth.view, "dialogConfirm"));
    // A removed filter can't stay chosen, so the choice falls back to "original".
    EXPECT_TRUE(waitFor([&] { return booth.settings.choices().filterId == "original"; }));
}
