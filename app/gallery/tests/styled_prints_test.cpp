/*
 * Tests how AI styles are put on the frames of a finished print, from the gallery, its large view,
 * the photo group page and the import preview. The fixture signs a booth in to a local server and
 * saves one plain print, which the tests then open, restyle and keep. Much of this work goes on
 * after a dialog has closed, so the tests poll with waitFor before they look at the result.
 * Besides the gallery they count requests to the server, which shows that no picture is painted
 * twice.
 */
#include "base/files.h"
#include "cloud/core/machine_service.h"
#include "gallery/photo_group_model.h"
#include "gallery/photos_behind.h"
#include "gallery/tests/gallery_booth.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "templates/template_json.h"
#include "testing/full_disk.h"
#include "testing/maker_server.h"
#include "testing/page.h"
#include "testing/wait.h"
#include "ui/thumbnail_provider.h"

#include <QQmlEngine>
#include <QTest>
#include <gtest/gtest.h>

namespace {

// The pictures come from the examples of the installed dlib package, so the tests depend on it
// being there.
QByteArray face(const QString &number) {
    return readFile("/usr/share/doc/libdlib19.1/examples/faces/2008_" + number + ".jpg");
}

// One flat colour, so that a single pixel of a finished print tells which photo went into a slot.
QByteArray plainPhoto(const QColor &colour) {
    QImage picture(900, 600, QImage::Format_RGB32);
    picture.fill(colour);
    return compressJpeg(picture, 95);
}

// A gallery whose store may use the maker's AI, and the print of a guest who has gone: two photos, the second of which
// was retouched.
struct StyledPrintsTest : testing::Test {
    // The server and the folder come first because the booth is built from both, and members are
    // destroyed in reverse order.
    MakerServer server;
    QTemporaryDir folder;
    std::unique_ptr<GalleryBooth> booth;
    SecureStore secrets;
    std::unique_ptr<AccountService> account;
    std::unique_ptr<MachineService> machine;
    Event wedding;
    Template design;
    GalleryItemRef print;

    StyledPrintsTest() {
        // Set before the booth and its services are built, and unset only once they have gone.
        qputenv("BOOTH_SERVER", server.address().toUtf8());
        server.call({"ai-sketch", "10"});
        booth = std::make_unique<GalleryBooth>(folder.path(), server.authority());
        PreferencesStore &preferences = booth->booth.preferences;
        account = std::make_unique<AccountService>(booth->api, secrets, preferences, folder.filePath("signed_in"));
        // The machine reports the same facts throughout: no events, no schedule and no equipment.
        const auto facts = [](const QString &) {
            return QJsonObject{{"eventCount", 0}, {"scheduleData", QJsonArray()}, {"equipment", QJsonArray()}};
        };
        machine =
            std::make_unique<MachineService>(booth->api, *account, secrets, booth->booth.config, preferences, facts);
        // The account has to be signed in before the heartbeat. Each wait blocks until its task is
        // done, so the order is certain.
        async::wait(account->signIn(server.phone(), Secret(server.password())));
        async::wait(machine->heartbeat());

        wedding = booth->booth.add("婚礼");
        async::wait(booth->booth.events.activate(wedding.id));
        // There is no break, so the last template that fits wins. It needs exactly two photo slots
        // for the two photos below, and no visible QR code.
        for (const Template &known : booth->templates.templates())
            if (photoSlotCount(known.elements) == 2 && !hasVisibleQr(known)) design = known;
        const PhotoGroup group = booth->booth.start(wedding);
        booth->booth.save(group, face("001322"), 1);
        // Photo 2 exists twice, plain in red and retouched in blue. The print is composed from the
        // blue one, so red in its second frame would mean that the wrong file was taken.
        booth->booth.save(group, plainPhoto(Qt::red), 2);
        booth->booth.save(group, plainPhoto(Qt::blue), 2, PhotoKind::Beauty);
        const QByteArray jpeg = async::wait(
            booth->composer.composeWithCodes(design, {face("001322"), plainPhoto(Qt::blue)}, {.eventId = wedding.id}));
        // The design is stored with the print as JSON, in the state it has now. The template
        // itself may change later.
        const NewComposite plain{.content = jpeg,
                                 .eventId = wedding.id,
                                 .templateId = design.id,
                                 .design = templateToJson(design),
                                 .folder = group.folder,
                                 .batch = group.batch};
        const QString path = async::wait(booth->booth.composites.save(plain));
        // The gallery has to read the new file before find can be asked for it.
        async::wait(booth->gallery.refresh());
        print = booth->gallery.find(path);
    }
    // The connections are closed first, then running tasks get up to a minute to end while all
    // they may use still exists. The machine service goes before the account it was built on, and
    // both before the booth.
    ~StyledPrintsTest() override {
        booth->http.close();
        EXPECT_TRUE(async::finishAll(std::chrono::minutes(1)));
        machine.reset();
        account.reset();
        booth.reset();
        qunsetenv("BOOTH_SERVER");
    }

    // The one in AI styles, among the event's prints.
    GalleryItemRef styledPrint() const {
        // The style code in the file name marks the print. The result is null as long as none is
        // there, so wait for one before using it directly.
        for (const GalleryItemRef &other : booth->gallery.prints())
            if (other->name.contains(effectCode("ai"))) return other;
        return nullptr;
    }
    // Null gives no frames, so a test can poll this before the styled print exists.
    AiFrames framesOf(const GalleryItemRef &of) const {
        return of ? readAiFrames(of->path(), booth->booth.folders.roots()) : AiFrames();
    }
    // One entry for each styled frame, with duplicates, sorted so that a comparison doesn't depend
    // on the order of the frames.
    QStringList stylesOf(const GalleryItemRef &of) const {
        QStringList styles;
        for (const AiFrame &frame : framesOf(of))
            styles << frame.style;
        styles.sort();
        return styles;
    }
    // Counts the requests for a painted picture since the fixture was set up.
    qsizetype asked() { return server.requests("/api/ai/stylize").size(); }
};

} // namespace

TEST_F(StyledPrintsTest, AnOldPrintGetsItsStylesFrameByFrame) {
    Navigator &navigator = booth->shown.navigator;
    navigator.setRoutes({"/photo-group"});
    navigator.openRoute("/photo-group", {{"print", print->path()}});
    // The handle belongs to the page that was just opened, the last one on the stack.
    PageHandle handle(navigator, navigator.pages().last());
    PhotoGroupModel group(booth->gallery, booth->booth.events, booth->booth.folders, booth->prints, booth->styles(),
                          handle);
    QQuickView view;
    view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(folder.filePath("thumbnails")));
    ASSERT_TRUE(page::open(view, "Gallery/PhotoGroupPage", group));
    ASSERT_TRUE(page::placeOf(view, "groupStyle"));
    EXPECT_TRUE(page::savePicture(view, "group_with_styles"));
    ASSERT_TRUE(page::click(view, "groupStyle"));
    // Taken while the dialog has just opened; the clicks below go to this point once the picture
    // is loaded.
    const QPoint frame = page::placeOf(view, "effectFrame-0").value_or(QPoint());
    ASSERT_TRUE(waitFor([&] { return !group.styles()->effect()->property("picture").value<QImage>().isNull(); }));
    EXPECT_TRUE(page::savePicture(view, "effect"));
    QTest::mouseClick(&view, Qt::LeftButton, {}, frame);
    // Further presses on the same frame must leave the list of styles on show.
    QTest::mouseDClick(&view, Qt::LeftButton, {}, frame);
    ASSERT_TRUE(page::placeOf(view, "style-retro_comic"));
    EXPECT_TRUE(page::savePicture(view, "effect_styles"));
    // Slows the painting down, so that the page for waiting can be seen and pressed.
    server.call({"ai-delay", "1"});
    ASSERT_TRUE(page::click(view, "style-retro_comic"));
    ASSERT_TRUE(page::placeOf(view, "leavePaintingButton"));
    EXPECT_TRUE(page::savePicture(view, "effect_painting"));
    ASSERT_TRUE(page::click(view, "applyEffect")); // when it is made
    // The dialog closes at once, while the print with the style turns up later.
    EXPECT_FALSE(group.styles()->effect());
    ASSERT_TRUE(waitFor([&] { return stylesOf(styledPrint()) == QStringList{"retro_comic"}; }));
    // The plain print and the one in styles, which is a file of its own.
    EXPECT_EQ(booth->gallery.prints().size(), 2u);
    EXPECT_TRUE(QFile::exists(print->path()));

    // The second frame shows the retouched photo still, and the next change keeps the first one's style.
    const GalleryItemRef styled = styledPrint();
    const StyledPrint opened = async::wait(booth->styled.open(*print, styled->path()));
    const QList<TemplateElement> frames = photoFrames(design, 2);
    // Slots count from 0, so index 1 is the second frame.
    const auto second = std::find_if(frames.begin(), frames.end(), [](const auto &f) { return slotIndexOf(f) == 1; });
    const QImage picture = decodePhoto(opened.jpeg);
    // The position is a share of the picture's size: 0.5 on a width of 1200 gives pixel 600.
    const QColor middle = picture.pixelColor(int(second->x * picture.width()), int(second->y * picture.height()));
    // The limits leave room for what JPEG compression does to pure blue.
    EXPECT_GT(middle.blue(), 200);
    EXPECT_LT(middle.red(), 60);
    const StyledPrint both = async::wait(booth->styled.restyle(opened, second->id, "charcoal_sketch"));
    async::wait(booth->styled.keep(*print, both));
    EXPECT_EQ(stylesOf(styledPrint()), (QStringList{"charcoal_sketch", "retro_comic"}));
    async::wait(booth->gallery.refresh());
    // Still two, since the second keep took the place of the earlier styled print instead of
    // adding a third.
    EXPECT_EQ(booth->gallery.prints().size(), 2u);
    // One request for each new style. The first frame was not painted again when the second
    // changed.
    EXPECT_EQ(asked(), 2);

    // On a full disk the earlier one stays as it was.
    const QByteArray before = readFile(styledPrint()->path());
    // An empty style takes the style off the frame.
    const StyledPrint plain = async::wait(booth->styled.restyle(both, second->id, ""));
    {
        // The disk is full only within this block, so the checks after it read as usual.
        const FullDisk disk(64);
        EXPECT_THROW(async::wait(booth->styled.keep(*print, plain)), Problem);
    }
    EXPECT_EQ(readFile(styledPrint()->path()), before);
    EXPECT_EQ(stylesOf(styledPrint()), (QStringList{"charcoal_sketch", "retro_comic"}));
}

// Else it would print the picture without the style that was just applied there.
TEST_F(StyledPrintsTest, TheLargeViewTurnsToThePrintInStyles) {
    GalleryPageModel gallery(booth->services());
    QQuickView view;
    view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(folder.filePath("thumbnails")));
    ASSERT_TRUE(page::open(view, "Gallery/GalleryPage", gallery));
    ASSERT_TRUE(page::click(view, "print-" + print->title));
    ASSERT_TRUE(page::click(view, "viewerStyle"));
    ASSERT_TRUE(waitFor([&] { return gallery.styles()->effect(); }));
    gallery.styles()->effect()->choose(0, "retro_comic");
    ASSERT_TRUE(page::click(view, "applyEffect"));
    // The plain print is at 0, and the viewer has moved on to the styled one by itself.
    ASSERT_TRUE(waitFor([&] { return gallery.viewer()->property("current") == 1; }));
    const QString title = styledPrint()->title;
    EXPECT_TRUE(page::placeOf(view, "wholePhoto-" + title));
    EXPECT_TRUE(page::savePicture(view, "viewer_with_style"));
    ASSERT_TRUE(page::click(view, "gallery-fullscreen-print"));
    ASSERT_TRUE(page::click(view, "printer-picker-confirm"));
    EXPECT_TRUE(waitFor([&] { return styledPrint()->printCount == 1; }));
    // The copy is counted at the styled print alone.
    EXPECT_EQ(booth->gallery.find(print->path())->printCount, 0);

    // So does the page with the photos behind the first one: copies of its tile count at the event's own file.
    booth->shown.navigator.setRoutes({"/photo-group"});
    booth->shown.navigator.openRoute("/photo-group", {{"print", print->path()}});
    PageHandle handle(booth->shown.navigator, booth->shown.navigator.pages().last());
    PhotoGroupModel group(booth->gallery, booth->booth.events, booth->booth.folders, booth->prints, booth->styles(),
                          handle);
    ASSERT_TRUE(waitFor([&] { return !group.property("loading").toBool(); }));
    // value(1) gives an empty section if there is no second one, so the next line fails instead of
    // reading past the end.
    const GroupSection styled = group.property("sections").value<QList<GroupSection>>().value(1);
    ASSERT_EQ(styled.key, "ai_composite");
    ASSERT_EQ(styled.photos.size(), 1);
    EXPECT_EQ(styled.photos[0].picture, ThumbnailProvider::wholeUrlOf(styledPrint()->path(), 0));
}

// Today's template has the next couple's names.
TEST_F(StyledPrintsTest, APrintIsStyledOnTheTemplateOfItsDay) {
    // The copy keeps the id, so this is a later state of the same template with one element more.
    Template next = design;
    next.updatedAt = QDateTime::currentDateTime().addSecs(1);
    next.elements << TemplateElement{.id = "names", .type = ElementType::Text, .text = "Cora & Dan"};
    async::wait(booth->templates.change([&](TemplateLibrary &library) { library.keep(next); }));
    const StyledPrint opened = async::wait(booth->styled.open(*print, print->path()));
    // Opened on today's template, the print would have one element more than this.
    EXPECT_EQ(opened.design->elements.size(), design.elements.size());
}

// The store has paid for each of them: whoever opens the plain print goes on from the one in styles.
TEST_F(StyledPrintsTest, StylesThatWereMadeBeforeTheDiskGotAnotherPathStay) {
    const QList<TemplateElement> frames = photoFrames(design, 2);
    const auto paint = [&](const TemplateElement &frame, const QString &style) {
        // Opens the plain print each time, even when one in styles exists already. The earlier
        // styles must be found from there.
        const StyledPrint opened = async::wait(booth->styled.open(*print, print->path()));
        const StyledPrint painted = async::wait(booth->styled.restyle(opened, frame.id, style));
        async::wait(booth->styled.keep(*print, painted));
    };
    paint(frames[0], "retro_comic");
    // The photos move while the gallery is in use, so a path noted before no longer leads to them.
    ASSERT_TRUE(QDir(folder.path()).rename("photos", "moved"));
    booth->booth.setRoot(folder.filePath("moved"));
    paint(frames[1], "charcoal_sketch");
    EXPECT_EQ(stylesOf(styledPrint()), (QStringList{"charcoal_sketch", "retro_comic"}));
    paint(frames[0], {}); // none again
    EXPECT_EQ(stylesOf(styledPrint()), QStringList{"charcoal_sketch"});
    // Two styles were painted. Neither the move nor taking one off again cost another request.
    EXPECT_EQ(asked(), 2);
}

// Whoever doesn't wait goes back to the camera once, and the print is kept once, whatever is left of the page.
TEST_F(StyledPrintsTest, APrintIsFinishedBehindTheCamera) {
    const StyledPrint opened = async::wait(booth->styled.open(*print, print->path()));
    int kept = 0;
    // Stands in for saving and only counts. The counter is declared before the dialogs because the
    // lambda refers to it.
    const auto keep = [&kept](const StyledPrint &) -> QCoro::Task<> {
        ++kept;
        co_return;
    };
    auto dialog = std::make_unique<AiEffectModel>(booth->styles(), opened, keep);
    dialog->leave(); // nothing to wait for
    EXPECT_EQ(booth->cameraReturns, 0);
    dialog->choose(0, "retro_comic");
    dialog->leave();
    // The second press changes nothing: the camera returns stay at 1.
    dialog->leave();
    EXPECT_EQ(booth->cameraReturns, 1);
    ASSERT_TRUE(waitFor([&] { return kept > 0; }));
    EXPECT_FALSE(dialog->property("edited").toBool());

    dialog = std::make_unique<AiEffectModel>(booth->styles(), opened, keep);
    dialog->choose(0, "charcoal_sketch");
    // Destroyed while the picture is still being painted; the result must be kept all the same.
    dialog.reset(); // with its page
    ASSERT_TRUE(waitFor([&] { return kept == 2; }));

    dialog = std::make_unique<AiEffectModel>(booth->styles(), opened, keep);
    dialog->choose(0, "retro_comic");
    ASSERT_TRUE(waitFor([&] { return !dialog->property("painting").toBool(); }));
    dialog->leave(); // the finger was on its way when the picture came
    // Checked without waiting: with the picture already there, leaving keeps it at once.
    EXPECT_EQ(kept, 3);
    // One for the first dialog and one for this. The dialog that was destroyed in between did not
    // return to the camera.
    EXPECT_EQ(booth->cameraReturns, 2);

    server.fault("/api/ai/stylize", "402");
    dialog = std::make_unique<AiEffectModel>(booth->styles(), opened, keep);
    dialog->choose(0, "anime");
    ASSERT_TRUE(waitFor([&] { return !dialog->property("painting").toBool(); }));
    // With an empty reason this is the fixed start of the message, whatever the server gave as its
    // cause.
    const QString failed = booth->locale.text("ai_effect_failed", {{"reason", ""}});
    EXPECT_TRUE(booth->notices.text().startsWith(failed)) << booth->notices.text().toStdString();
    EXPECT_FALSE(dialog->property("edited").toBool());
    EXPECT_EQ(dialog->print().jpeg, opened.jpeg);
    EXPECT_EQ(kept, 3);
}

TEST_F(StyledPrintsTest, AnImportIsStyledAndKeepsItsFrames) {
    QStringList photos;
    for (const char *number : {"001322", "002079"}) {
        photos << folder.filePath(QString(number) + ".jpg");
        replaceFile(photos.last(), face(number));
    }
    // A single sheet made of both photos.
    ImportPreviewModel preview(booth->services().import.preview, {photos}, design, wedding.id, "collage");
    ASSERT_TRUE(waitFor([&] { return !preview.isBusy(); }));
    preview.style();
    ASSERT_TRUE(waitFor([&] { return preview.effect(); }));
    preview.effect()->choose(0, "retro_comic");
    // Wait for the picture before applying, so that this part covers the path without leaving.
    ASSERT_TRUE(waitFor([&] { return preview.effect()->property("edited").toBool(); }));
    preview.effect()->apply();
    ASSERT_TRUE(waitFor([&] { return !preview.isBusy(); }));
    preview.style();
    ASSERT_TRUE(waitFor([&] { return preview.effect(); }));
    // Opened again, the dialog knows the first frame's style and shows the second as still plain.
    EXPECT_EQ(preview.effect()->styles(), (QStringList{"retro_comic", "none"}));
    // This time the dialog is left while it paints, so the import has to finish by itself and say
    // so in a notice.
    preview.effect()->choose(1, "retro_comic");
    preview.effect()->leave();
    ASSERT_TRUE(waitFor([&] { return booth->notices.text() == booth->locale.text("ai_effect_imported"); }));

    async::wait(booth->gallery.readAnew());
    // The fixture's print and the imported one.
    ASSERT_EQ(booth->gallery.prints().size(), 2u); // no frame counts as a print
    EXPECT_EQ(async::wait(booth->booth.composites.compositesOf(wedding.id)).size(), 2);
    for (const GalleryItemRef &item : booth->gallery.prints())
        if (item->isImported) {
            EXPECT_EQ(stylesOf(item), (QStringList{"retro_comic", "retro_comic"}));
        }
    // One request for each frame; the first was not painted again after the preview was reopened.
    EXPECT_EQ(asked(), 2);
}

// The operator goes back to the camera while the AI paints the first of two prints; both are imported, also if it
// fails.
TEST_F(StyledPrintsTest, AnImportThatIsLeftIsImportedWhole) {
    QStringList photos;
    for (const char *number : {"001322", "002079"}) {
        photos << folder.filePath(QString(number) + ".jpg");
        replaceFile(photos.last(), face(number));
    }
    // Two sheets from the same photos in opposite order. Only the first of them gets a style.
    const QList<QStringList> sheets{photos, {photos[1], photos[0]}};
    for (const bool isFailing : {false, true}) {
        if (isFailing) server.fault("/api/ai/stylize", "402");
        auto preview =
            std::make_unique<ImportPreviewModel>(booth->services().import.preview, sheets, design, wedding.id, "batch");
        ASSERT_TRUE(waitFor([&] { return !preview->isBusy(); }));
        preview->style();
        ASSERT_TRUE(waitFor([&] { return preview->effect(); }));
        preview->effect()->choose(0, isFailing ? "anime" : "retro_comic");
        preview->effect()->leave();
        // The preview goes away before the import is finished, so the work must not depend on it.
        preview.reset();
        // The text up to the placeholder, since the reason that follows it isn't known here.
        const QString told = isFailing ? booth->locale.text("ai_effect_failed_behind").section("{reason}", 0, 0)
                                       : booth->locale.text("ai_effect_imported");
        ASSERT_TRUE(waitFor([&] { return booth->notices.text().startsWith(told); }));
        async::wait(booth->gallery.readAnew());
        // The fixture's print and two for each round: 1 + 2 = 3, then 3 + 2 = 5, although the
        // painting failed the second time.
        EXPECT_EQ(booth->gallery.prints().size(), isFailing ? 5u : 3u);
    }
}
