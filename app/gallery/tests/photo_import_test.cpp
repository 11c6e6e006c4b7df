/*
 * Tests how photos from a card become prints, and how those are edited or printed again. Some
 * tests take the whole path: an ImportModel checks the photos and asks for a template where it
 * needs one, its preview composes the sheets, and the import stores and prints them. Others enter
 * later, with an ImportOrder, the archive or GalleryPrinting. The services work asynchronously on
 * one temporary folder, so a test has to wait for a signal, a preview or an idle import before it
 * looks at the result.
 */
#include "base/files.h"
#include "beauty/beauty_page_model.h"
#include "gallery/photos_behind.h"
#include "gallery/rebeauty.h"
#include "gallery/tests/gallery_booth.h"
#include "photos/photo_number_mark.h"
#include "platform/app_paths/app_paths.h"
#include "printing/printer_choice.h"
#include "templates/built_in_templates.h"
#include "testing/page.h"
#include "testing/wait.h"
#include "ui/thumbnail_provider.h"

#include <QPainter>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

struct PhotoImportTest : testing::Test {
    QTemporaryDir folder;
    GalleryBooth booth{folder.path()};
    Event wedding = booth.booth.add("婚礼");
    // The lambda is asked for the event's id, so wedding has to be declared before the model and
    // outlive it.
    ImportModel model{booth.services().import, [this] { return wedding.id; }};

    PhotoImportTest() {
        QDir(folder.path()).mkdir("card");
        async::wait(booth.templates.ensureLoaded());
        async::wait(booth.booth.events.activate(wedding.id));
    }

    // Names and pictures depend on the index alone: a second call writes the same files again, and
    // photos(2)[1] is IMG_2.jpg whether or not photos(1) came before. Hues are 67 degrees apart,
    // and the number in the middle tells the pictures apart by eye. The saturation of 130 is what
    // a later test compares its black and white pictures with.
    QStringList photos(int count) const {
        QStringList paths;
        for (int i = 0; i < count; ++i) {
            QImage picture(900, 600, QImage::Format_RGB32);
            picture.fill(QColor::fromHsv(i * 67 % 360, 130, 220));
            QPainter(&picture).drawText(QRect(0, 0, 900, 600), Qt::AlignCenter, QString::number(i + 1));
            paths << folder.filePath(QString("card/IMG_%1.jpg").arg(i + 1));
            picture.save(paths.last());
        }
        return paths;
    }
    // A template with two slots.
    Template strip() const {
        // Takes the first match. Without one the result is an empty Template, which a caller can
        // tell by its empty id.
        for (const Template &design : booth.templates.templates())
            if (photoSlotCount(design.elements) == 2 && !hasVisibleQr(design)) return design;
        return {};
    }
    // Also true before an import has begun, so it proves nothing alone unless the import was
    // started before. The tests use it as well for imports that they start through another model
    // or through booth.import.
    bool isIdle() const { return model.total() == 0; }

    // On the page that opens for it, the operator makes the photo black and white.
    void chooseLook() {
        Navigator &navigator = booth.shown.navigator;
        ASSERT_TRUE(waitFor([&] { return navigator.currentRoute() == "/beauty"; }));
        PageHandle handle(navigator, navigator.pages().last());
        // Captures nothing, so the coroutine doesn't depend on how long the lambda lives.
        const auto noFolder = []() -> QCoro::Task<QString> { co_return QString(); };
        const QString photo = navigator.pages().last().arguments["photo"].toString();
        BeautyPageModel page({booth.looks, booth.beauty, booth.notices, booth.locale, navigator}, handle,
                             {photo, noFolder, photo});
        QQuickView view;
        ASSERT_TRUE(page::open(view, "Beauty/BeautyPage", page));
        page.filters()->choose("bw");
        // The look has to be in the preview before the picture is saved and the page is finished.
        ASSERT_TRUE(waitFor([&] { return !page.preview()->isBusy(); }));
        EXPECT_TRUE(page::savePicture(view, "second_edit"));
        ASSERT_TRUE(page::click(view, "finishPhoto"));
    }
};

} // namespace

TEST_F(PhotoImportTest, PhotosBecomePrintsWithTheirOriginals) {
    const Template design = strip();
    ASSERT_FALSE(design.id.isEmpty());
    bool isAsked = false;
    QObject::connect(&model, &ImportModel::templateWanted, [&] { isAsked = true; });
    // Five photos on two slots make three sheets: 1 and 2, 3 and 4, and 5 alone.
    model.choosePhotos(ImportModel::Batch, photos(5));
    ASSERT_TRUE(waitFor([&] { return isAsked; }));
    model.chooseTemplate(design.id);
    ASSERT_TRUE(waitFor([&] { return model.preview() && !model.preview()->isBusy(); }));
    ASSERT_EQ(model.preview()->problem(), "");
    ASSERT_EQ(model.preview()->count(), 3);

    QQuickView view;
    // The engine takes ownership of the provider, so it isn't deleted here.
    view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(folder.filePath("thumbnails")));
    view.engine()->addImportPath("qrc:/qt/qml");
    page::showTexts(*view.engine(), qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN"));
    // The dialogs need an item around them that can be put into the window. Its model is a
    // required property and must be there on creation, hence the initial properties.
    QQmlComponent component(view.engine());
    component.setData("import QtQuick\nimport Kiosk.Gallery\n"
                      "Item { id: page; required property ImportModel model\n"
                      "PhotoImportDialogs { model: page.model } }",
                      {});
    const std::unique_ptr<QObject> dialogs(
        component.createWithInitialProperties({{"model", QVariant::fromValue(&model)}}));
    ASSERT_TRUE(dialogs) << component.errorString().toStdString();
    // This makes the window show the item, while the pointer above still owns it. Declared after
    // view, it is destroyed before the window and its engine.
    qobject_cast<QQuickItem *>(dialogs.get())->setParentItem(view.contentItem());
    view.resize(1280, 800);
    view.show();
    ASSERT_TRUE(page::placeOf(view, "importAndPrint"));
    const QPoint slot = page::placeOf(view, "slot-0-0").value_or(QPoint());
    QTest::mousePress(&view, Qt::LeftButton, {}, slot);
    // Drags the photo in the first slot down in six steps of 6 pixels, which ends at the 36 where
    // the button is released.
    for (int step = 1; step <= 6; ++step)
        QTest::mouseMove(&view, slot + QPoint(0, step * 6));
    QTest::mouseRelease(&view, Qt::LeftButton, {}, slot + QPoint(0, 36));
    // Checked at once, while the moved sheet may still be composed; the next line waits for that.
    EXPECT_TRUE(model.preview()->isMoved());
    EXPECT_TRUE(waitFor([&] { return !model.preview()->isBusy(); }));
    EXPECT_TRUE(page::savePicture(view, "import_preview"));
    // A second copy of each sheet: three sheets times two are the 6 jobs awaited below.
    ASSERT_TRUE(page::click(view, "importMore"));
    ASSERT_TRUE(page::click(view, "importAndPrint"));
    ASSERT_TRUE(page::click(view, "printer-picker-confirm")); // once for all three
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    EXPECT_TRUE(waitFor([&] { return booth.printer->jobs == 6; }));

    async::wait(booth.gallery.refresh());
    // Copies are jobs and not prints of their own, so the gallery has three prints and not six.
    ASSERT_EQ(booth.gallery.prints().size(), 3u);
    QStringList originals;
    for (const GalleryItemRef &print : booth.gallery.prints()) {
        EXPECT_TRUE(print->isImported);
        EXPECT_EQ(print->templateId, design.id);
        for (const FoundPhoto &photo : photosBehind(*print, booth.booth.folders.roots()))
            if (photo.kind == PhotoKind::Original) originals << readPhotoInfo(photo.path)->originalName;
    }
    // Sorted, since the order in which the gallery lists its prints doesn't matter here. The names
    // are those from the card, which the stored originals remember.
    originals.sort();
    EXPECT_EQ(originals, (QStringList{"IMG_1.jpg", "IMG_2.jpg", "IMG_3.jpg", "IMG_4.jpg", "IMG_5.jpg"}));
}

TEST_F(PhotoImportTest, ADamagedPhotoIsNamedBeforeAnythingIsMade) {
    QStringList paths = photos(4);
    QFile::resize(paths[2], QFileInfo(paths[2]).size() / 2); // the card was pulled while it was copied
    model.choosePhotos(ImportModel::Batch, paths);
    ASSERT_TRUE(waitFor([&] { return booth.notices.tone() == NoticeService::Problem; }));
    EXPECT_TRUE(booth.notices.text().contains("IMG_3.jpg")) << booth.notices.text().toStdString();
    // The damage is found while the photos are checked, before a template is chosen, so no preview
    // exists yet.
    EXPECT_FALSE(model.preview());
}

TEST_F(PhotoImportTest, APhotoThatCanNotBeDecodedIsNamedAndNotPrintedAsAnEmptySlot) {
    const QStringList paths = photos(2);
    QByteArray damaged = readFile(paths[1]); // its header and end are whole
    // Finds the marker that starts a JPEG's picture data and skips it with its header: 2 + 12
    // bytes for three colours. All behind that goes except the two bytes of the end marker. With
    // the marker at 600 in a file of 10000 bytes, scan is 614, 9384 bytes are removed and 616
    // stay.
    const qsizetype scan = damaged.indexOf("\xFF\xDA") + 14;
    damaged.remove(scan, damaged.size() - 2 - scan);
    replaceFile(paths[1], damaged);
    bool isAsked = false;
    QObject::connect(&model, &ImportModel::templateWanted, [&] { isAsked = true; });
    model.choosePhotos(ImportModel::Batch, paths);
    // The first check lets such a file pass, as nothing is missing at its two ends. The damage
    // shows when the sheet is composed, and so it is the preview that must name the photo.
    ASSERT_TRUE(waitFor([&] { return isAsked; }));
    model.chooseTemplate(strip().id);
    ASSERT_TRUE(waitFor([&] { return model.preview() && !model.preview()->problem().isEmpty(); }));
    EXPECT_TRUE(model.preview()->problem().contains("IMG_2.jpg")) << model.preview()->problem().toStdString();
    EXPECT_FALSE(model.preview()->problem().contains("IMG_1.jpg"));
}

TEST_F(PhotoImportTest, APhotoWithMuchWrittenAboutItIsNoDamagedOne) {
    const QStringList paths = photos(1);
    QByteArray photo = readFile(paths[0]);
    // A JPEG segment for notes, as long as one can be: its length field of 65535 counts its own
    // two bytes, which leaves 65533 for the text. Five of them, 327685 bytes in all, go in right
    // behind the two bytes that start the file, so the picture's size stands far from the
    // beginning.
    const QByteArray note = QByteArray("\xFF\xED\xFF\xFF") + QByteArray(65533, 'x');
    photo.insert(2, note.repeated(5));
    replaceFile(paths[0], photo);
    model.choosePhotos(ImportModel::Single, paths);
    ASSERT_TRUE(waitFor([&] { return model.preview() || booth.notices.tone() == NoticeService::Problem; }));
    EXPECT_TRUE(model.preview()) << booth.notices.text().toStdString();
}

TEST_F(PhotoImportTest, ARetouchThatFailsIsToldAndNotReplacedByAPlainOne) {
    // Some smoothing has to be chosen, so that the retouch has work for which it needs the engine.
    const auto strong = [](BeautyChoices &choices) { choices.config.neutralGraySmoothing = 0.5; };
    ASSERT_TRUE(async::wait(booth.looks.change(strong)));
    // A copy of the working engine in which just the creation of a context fails, by returning 0.
    // The booth's own engine stays as it is.
    EngineBinding broken = *async::wait(booth.beauty.engine());
    broken.beauty_context_create = [](const BeautyEngineConfig *) { return uint64_t(0); };
    BeautyService beauty(std::make_shared<EngineBinding>(broken), 1min);
    const ImportPreviewModel::Services services{
        {booth.composer, beauty, booth.looks}, booth.import, booth.prints, folder.path(), booth.styles()};
    ImportPreviewModel preview(services, {photos(1)}, {}, wedding.id, "single");
    preview.setBeauty(true);
    EXPECT_TRUE(waitFor([&] { return !preview.problem().isEmpty(); }));
    // With a problem shown, import() must not begin anything, so the total is checked at once and
    // without a wait.
    preview.import(0);
    EXPECT_TRUE(isIdle());
    // The same preview recovers when the retouch is switched off, and the problem goes with it.
    preview.setBeauty(false);
    EXPECT_TRUE(waitFor([&] { return !preview.isBusy(); }));
    EXPECT_EQ(preview.problem(), "");
}

TEST_F(PhotoImportTest, WhyAnImportedPhotoDoesNotPrintIsTold) {
    // 1000 copies are refused, and the notice has to name the limit of 999 and not just say that
    // printing failed.
    ImportOrder order{.sheets = {{photos(1), photos(1)[0], {}}}, .eventId = wedding.id, .copies = 1000};
    order.printers = {PrinterProfile()};
    booth.import.start(order, booth.notices.answer());
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    EXPECT_TRUE(booth.notices.text().startsWith("打印失败")) << booth.notices.text().toStdString();
    EXPECT_TRUE(booth.notices.text().contains("999")) << booth.notices.text().toStdString();

    // Of several, one is as long as a panorama, and its template is gone.
    const QString panorama = folder.filePath("panorama.jpg");
    // 1400 by 600 is 7 to 3. Together with a template id that no longer leads to a template, this
    // is refused on the small paper, while the two ordinary photos print: 2 of 3.
    QImage(1400, 600, QImage::Format_RGB32).save(panorama);
    order.sheets.clear();
    for (const QString &photo : photos(2) + QStringList{panorama})
        order.sheets << ImportSheet{{photo}, photo, {}};
    order.copies = 1;
    order.templateId = "deleted";
    order.printers.first().printerId = "instant:DS620";
    booth.import.start(order, booth.notices.answer());
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    EXPECT_TRUE(booth.notices.text().contains("2 / 3")) << booth.notices.text().toStdString();
    EXPECT_TRUE(booth.notices.text().contains("全景")) << booth.notices.text().toStdString();

    // A file that isn't there can't be imported at all. The notice now counts what was imported, 3
    // of 4 with the panorama among them, and must still say why that one didn't print.
    order.sheets << ImportSheet{{folder.filePath("gone.jpg")}, folder.filePath("gone.jpg"), {}};
    booth.import.start(order, booth.notices.answer());
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    EXPECT_TRUE(booth.notices.text().contains("3 / 4")) << booth.notices.text().toStdString();
    EXPECT_TRUE(booth.notices.text().contains("全景")) << booth.notices.text().toStdString();
}

// Another booth may have given its number, too.
TEST_F(PhotoImportTest, TheCodeOnAPrintOpensItsOwnPhotos) {
    ImportOrder order{.eventId = wedding.id, .templateId = strip().id};
    // Makes the sheet as a preview would, in a temporary folder of its own, before the import sees
    // it.
    ImportComposer composer(booth.services().import.preview.composer, strip(), wedding.id,
                            std::make_shared<QTemporaryDir>());
    ImportSheet sheet{photos(2)};
    sheet.print = async::wait(composer.make(sheet, 0, {}));
    // The print already carries its code, so opening the same sheet again has to give the batch
    // that the code names. The import must then store the print under that batch; with a new one
    // the code would lead elsewhere.
    const BatchId named = async::wait(composer.open(sheet, 0, {})).options.batch;
    order.sheets << sheet;
    booth.import.start(order, booth.notices.answer());
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    async::wait(booth.gallery.refresh());
    ASSERT_EQ(booth.gallery.prints().size(), 1u);
    EXPECT_EQ(booth.gallery.prints().front()->batch, named);
}

// No guest has come since: the event that the booth made for the last party is still the active one.
TEST_F(PhotoImportTest, NothingGoesIntoAPartyThatIsOver) {
    async::wait(booth.booth.events.setStatus(wedding.id, EventStatus::Completed));
    // An empty id leaves the choice of the event to the import.
    ImportModel workbench(booth.services().import, [] { return QString(); });
    workbench.choosePhotos(ImportModel::Single, photos(1));
    ASSERT_TRUE(waitFor([&] { return workbench.preview(); }));
    workbench.preview()->import(0);
    // Waits for the notice as well, because an import that hasn't begun is idle, too.
    ASSERT_TRUE(waitFor([&] { return !booth.notices.text().isEmpty() && isIdle(); }));
    async::wait(booth.gallery.refresh());
    ASSERT_EQ(booth.gallery.prints().size(), 1u);
    // The finished wedding was the active event until now. The import must have made another one
    // active and put the print there.
    EXPECT_EQ(booth.gallery.prints().front()->eventId, booth.booth.events.activeEvent()->id);
    EXPECT_NE(booth.booth.events.activeEvent()->id, wedding.id);
}

// It has stood open since the lunch, and the wedding has begun.
TEST_F(PhotoImportTest, WhatIsImportedGoesIntoTheEventThatThePageShows) {
    const QDateTime now = QDateTime::currentDateTime();
    // The lunch lasted from eight to five hours ago, but it is still active and was not set to
    // completed. That is the difference from the test before: here the event has to stay.
    Event wish{.name = "午宴", .date = now.addSecs(-8 * 3600), .templateIds = {strip().id}};
    wish.end = now.addSecs(-5 * 3600);
    const Event lunch = async::wait(booth.booth.events.create(wish));
    async::wait(booth.booth.events.activate(lunch.id));
    ImportModel workbench(booth.services().import, [] { return QString(); });
    // Answers whenever the model asks for a template, and checks that the page names the event
    // into which the photos will go.
    QObject::connect(&workbench, &ImportModel::templateWanted, [&] {
        EXPECT_EQ(workbench.property("eventName").toString(), lunch.name);
        workbench.chooseTemplate(strip().id);
    });
    for (const auto kind : {ImportModel::Single, ImportModel::Batch}) {
        workbench.choosePhotos(kind, photos(1));
        ASSERT_TRUE(waitFor([&] { return workbench.preview() && !workbench.preview()->isBusy(); }));
        workbench.preview()->import(0);
        ASSERT_TRUE(waitFor([&] { return isIdle(); }));
        // Without this, the wait of the second round would be content with the preview of the
        // first.
        workbench.closePreview();
    }
    EXPECT_EQ(async::wait(booth.booth.composites.compositesOf(lunch.id)).size(), 2);
}

// The print never comes before its originals, and what is whole counts.
TEST_F(PhotoImportTest, ACardThatIsPulledLeavesWholePrintsOnly) {
    const QStringList paths = photos(4);
    ImportOrder order;
    order.eventId = wedding.id;
    for (const QString &path : paths)
        order.sheets << ImportSheet{{path}, path, {}};
    // The file goes after the order is put together, so its loss is first met while the sheets are
    // stored. The three others must not suffer from it.
    QFile::remove(paths[2]);
    booth.import.start(order, booth.notices.answer());
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    EXPECT_TRUE(booth.notices.text().contains("3 / 4")) << booth.notices.text().toStdString();
    async::wait(booth.gallery.refresh());
    ASSERT_EQ(booth.gallery.prints().size(), 3u);

    // A link that was lost comes back.
    const GalleryItemRef print = booth.gallery.prints().front();
    const auto link = GallerySidecars::readGroupReference(print->path());
    // The print's link to its photos lies in a file beside it. The repair has to write the same
    // link again and count one mended print.
    QFile::remove(print->path() + ".groupdir");
    EXPECT_EQ(async::wait(booth.archive.repair()), 1);
    EXPECT_EQ(GallerySidecars::readGroupReference(print->path()), link);
    // A new root holds for later photos. The repair must look for this event's photos in the old
    // place, and neither report a loss nor create the new folder.
    booth.booth.setRoot(folder.filePath("newer"));
    EXPECT_EQ(async::wait(booth.archive.repair()), 0);
    EXPECT_FALSE(QDir(folder.filePath("newer")).exists()) << "the event's photos lie where they were";
}

TEST_F(PhotoImportTest, TheNextCardsPhotosDontPassForThoseOfAPrint) {
    const QStringList card = photos(3);
    bool isAsked = false;
    QObject::connect(&model, &ImportModel::templateWanted, [&] { isAsked = true; });
    model.choosePhotos(ImportModel::Batch, card.first(2));
    ASSERT_TRUE(waitFor([&] { return isAsked; }));
    model.chooseTemplate(strip().id);
    ASSERT_TRUE(waitFor([&] { return model.preview() && !model.preview()->isBusy(); }));
    // The preview was made from the old IMG_2.jpg. Now another picture has that name, so a check
    // that the file exists wouldn't notice; stored like this, the print would get an original that
    // isn't on it.
    QFile::remove(card[1]);
    QFile::rename(card[2], card[1]); // the other camera's card has the same names
    model.preview()->import(0);
    ASSERT_TRUE(waitFor([&] { return booth.notices.text().contains("IMG_2.jpg"); }));
    // The sheet is given up as a whole, so not even the print without its originals may be there.
    EXPECT_TRUE(async::wait(booth.booth.composites.compositesOf(wedding.id)).isEmpty());
}

TEST_F(PhotoImportTest, WhatWasRemovedFromTheAlbumStaysAway) {
    const QString photo = photos(1)[0];
    // The photo is its own print here: no template, and the same file as the single original.
    const QString print = async::wait(booth.archive.store({wedding.id, photo, {photo}}));
    const auto copies = [&] { return async::wait(booth.booth.folders.photosOf(wedding.id, {PhotoKind::Composed})); };
    ASSERT_EQ(copies().size(), 1);
    QFile::remove(copies().first().path);
    // A copy that is missing from the album counts as removed on purpose, unlike the lost link in
    // an earlier test. Repairing it would bring back what someone took out.
    EXPECT_EQ(async::wait(booth.archive.repair()), 0);
    EXPECT_TRUE(copies().isEmpty());
}

// Guests bring their prints along, and photographers hand over what they have downloaded from the album.
TEST_F(PhotoImportTest, TheBoothsOwnPicturesComeBackAsPrintsOfTheirOwn) {
    const Template design = strip();
    const Event lastWeek = booth.booth.add("上周的婚礼");
    QStringList own; // pictures that the booth has made
    QMap<QString, QByteArray> before;
    // Both events get a photo and a print from the booth. All four may be picked for the imports
    // below, while before holds just the prints, with their bytes.
    for (const Event &event : {wedding, lastWeek}) {
        const PhotoGroup group = booth.booth.start(event);
        own << booth.booth.save(group, readFile(photos(1)[0])).path;
        const NewComposite print{.content = readFile(photos(2)[1]),
                                 .eventId = event.id,
                                 .templateId = design.id,
                                 .folder = group.folder,
                                 .batch = group.batch};
        own << async::wait(booth.booth.composites.save(print));
        before[own.last()] = readFile(own.last());
        ASSERT_TRUE(readPhotoNumber(before[own.last()]));
    }
    // The fixed seed picks the same pictures in each run, so a failure can be repeated by its
    // step.
    QRandomGenerator random(47);
    for (int step = 0; step < 12; ++step) {
        const QString first = own[random.bounded(own.size())], second = own[random.bounded(own.size())];
        ImportArchive::Import import{wedding.id, first, {first}};
        // Even steps import one picture as it is; odd steps compose two into a new sheet and
        // import that with both as originals. Results join the pool, so later steps may import
        // what earlier ones made.
        if (step % 2 > 0) {
            const PrintOptions options{.eventId = wedding.id, .sourceTag = "import-" + QString::number(step)};
            import.print = folder.filePath("composed.jpg");
            import.originals = {first, second};
            import.templateId = design.id;
            const QByteArray print =
                async::wait(booth.composer.composeWithCodes(design, {readFile(first), readFile(second)}, options));
            replaceFile(import.print, print);
        }
        const QString path = async::wait(booth.archive.store(import));
        // The path must be new, and the loop below compares all earlier prints byte by byte: a
        // picture that already carries a number must not lead the archive to the print that had it
        // first.
        EXPECT_FALSE(before.contains(path)) << step;
        before[path] = readFile(path);
        own << path;
        for (auto print = before.begin(); print != before.end(); ++print)
            ASSERT_EQ(readFile(print.key()), *print) << step << " " << print.key().toStdString();
    }
    async::wait(booth.gallery.refresh());
    // Two prints of the booth and twelve imports make 14.
    ASSERT_EQ(booth.gallery.prints().size(), size_t(before.size()));
    QSet<QString> numbers;
    for (const GalleryItemRef &print : booth.gallery.prints()) {
        // A number has to be unique within its event, hence the event's id in front of it.
        numbers << print->eventId + readPhotoNumber(readFile(print->path()))->number;
        // The six imported sheets that were composed have two shots behind them. The single
        // pictures have one, and so have the booth's prints, whose groups hold one photo each.
        const int wanted = print->isImported && !print->templateId.isEmpty() ? 2 : 1;
        EXPECT_EQ(shotsBehind(*print, booth.booth.folders.roots()).size(), wanted) << print->path().toStdString();
    }
    EXPECT_EQ(numbers.size(), before.size());
}

TEST_F(PhotoImportTest, ASecondEditTakesAllShotsAndCanBeEditedAgain) {
    const Template design = strip();
    const PhotoGroup group = booth.booth.start(wedding);
    booth.booth.save(group, readFile(AppPaths::shipped("assets/ai_styles/none.jpg")), 1);
    booth.booth.save(group, readFile(photos(2)[1]), 2);
    // The print names its template by id but keeps no copy of it, which matters at the end of this
    // test.
    const NewComposite first{.content = readFile(photos(1)[0]),
                             .eventId = wedding.id,
                             .templateId = design.id,
                             .folder = group.folder,
                             .batch = group.batch};
    const QString path = async::wait(booth.booth.composites.save(first));
    async::wait(booth.gallery.refresh());

    GalleryItemRef print = booth.gallery.find(path);
    booth.shown.navigator.setRoutes({"/beauty"});
    SecondEditModel edit(booth.services().edit);
    Template next = design; // of the next couple: with other words, and a third place
    // Keeps the id, so that it takes the place of design in the library. The green rectangle
    // covers the whole sheet, which makes any use of the new template visible in the middle of a
    // print.
    next.updatedAt = QDateTime::currentDateTime().addSecs(1);
    next.elements << *std::ranges::find(design.elements, ElementType::Photo, &TemplateElement::type);
    next.elements.last().slotIndex = 2;
    next.elements << TemplateElement{.id = "next", .type = ElementType::Rect, .w = 1, .h = 1, .color = 0xFF00FF00};
    for (int edits = 1; edits <= 2; ++edits) {
        // The first round edits the booth's print, the second one the result of the first. In
        // between, the library gets the changed template, so the second edit has to use the one
        // that its print was made on.
        edit.start(print);
        chooseLook();
        ASSERT_TRUE(waitFor([&] { return int(booth.gallery.prints().size()) == edits + 1; }));
        // The newest print is the one with the highest batch, and the next round goes on from it.
        for (const GalleryItemRef &other : booth.gallery.prints())
            if (other->batch > print->batch) print = other;
        int retouched = 0;
        for (const FoundPhoto &photo : photosBehind(*print, booth.booth.folders.roots())) {
            if (photo.kind != PhotoKind::Beauty) continue;
            ++retouched;
            EXPECT_LT(QImage(photo.path).pixelColor(20, 20).hsvSaturation(), 80); // 130 before
        }
        // Both shots were retouched, though the operator worked on one. An edit that took over a
        // single photo would give 1.
        EXPECT_EQ(retouched, 2) << edits;
        const QImage picture(print->path());
        EXPECT_NE(picture.pixelColor(picture.rect().center()), QColor(Qt::green)) << edits;
        async::wait(booth.templates.change([&](TemplateLibrary &library) { library.keep(next); }));
    }
    EXPECT_TRUE(QImage(print->path()).save("second_edit_print.png"));
    EXPECT_TRUE(booth.gallery.find(path)) << "the first one stays";

    // A print of an older release doesn't tell what it was made on. Then it is today's template, and the operator only
    // chooses one when that is gone, too.
    QSignalSpy asked(&edit, &SecondEditModel::templateWanted);
    // The library holds the changed template under the same id, so this edit finds one and asks
    // nothing. With the first print and the two edits it makes four.
    edit.start(booth.gallery.find(path));
    chooseLook();
    ASSERT_TRUE(waitFor([&] { return booth.gallery.prints().size() == 4; }));
    async::wait(booth.templates.change([&](TemplateLibrary &library) {
        // With the template gone as well, nothing is left to compose on, and the edit has to ask
        // once.
        library.templates.removeIf([&](const Template &known) { return known.id == design.id; });
    }));
    EXPECT_EQ(asked.size(), 0);
    edit.start(booth.gallery.find(path));
    ASSERT_TRUE(waitFor([&] { return asked.size() == 1; }));
}

// The operator zoomed to the dark half of the photo, and laid it over the template's decorations. It was the card's
// last one, so that the template's second place stayed empty.
TEST_F(PhotoImportTest, ASecondEditOfAnImportLeavesThePhotosWhereTheyLay) {
    Template design = strip();
    // Covers the whole sheet in green. Above the photo it would hide it, so a print shows the
    // photo only if the chosen layer was kept.
    design.elements << TemplateElement{.id = "stripe", .type = ElementType::Rect, .w = 1, .h = 1, .color = 0xFF00FF00};
    const QStringList halves = photos(1);
    QImage picture(900, 600, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter(&picture).fillRect(0, 0, 450, 600, Qt::black);
    picture.save(halves[0]);
    ImportPreviewModel preview(booth.services().import.preview, {halves}, design, wedding.id, "collage");
    // Both settings are made before the wait, so that the preview which gets imported already
    // contains them.
    preview.place(0, 0, 2.5, 0.7, 0);
    preview.setLayer(int(ImportTemplateLayer::Bottom));
    ASSERT_TRUE(waitFor([&] { return !preview.isBusy(); }));
    preview.import(0);
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    async::wait(booth.gallery.refresh());
    ASSERT_EQ(booth.gallery.prints().size(), 1u);
    const GalleryItemRef first = booth.gallery.prints()[0];

    booth.shown.navigator.setRoutes({"/beauty"});
    SecondEditModel edit(booth.services().edit);
    edit.start(first);
    // The looks change here, while place and layer have to come from the stored import: nothing in
    // this test hands them to the edit again.
    chooseLook();
    ASSERT_TRUE(waitFor([&] { return booth.gallery.prints().size() == 2; }));
    const TemplateElement &slot = *std::ranges::find(design.elements, ElementType::Photo, &TemplateElement::type);
    for (const GalleryItemRef &print : booth.gallery.prints()) {
        const QImage made(print->path());
        const QPointF right((slot.x + slot.w / 4) * made.width(), (slot.y) * made.height());
        // The same point is probed in the import and in its edit. White would mean that the photo
        // was laid anew, green that the template came on top; both have a value of 255, so below
        // 60 just the dark half passes.
        const QColor color = made.pixelColor(right.toPoint());
        EXPECT_LT(color.value(), 60) << color.name().toStdString() << " in " << print->path().toStdString();
    }
}

TEST_F(PhotoImportTest, StripsAreCutWhenTheyPrintAgain) {
    Template design = strip();
    design.duplexStrip = true;
    design.printerProfileIds = {async::wait(booth.profiles.create("DS620", "instant:DS620", "DS620")).id};
    async::wait(booth.templates.change([&](TemplateLibrary &library) { library.keep(design); }));
    const GalleryPrinting::Order order{photos(1)[0], wedding.id, design.id,
                                       async::wait(booth.prints.choosePrinters(design.id, nullptr, {}))};
    EXPECT_EQ(async::wait(booth.prints.print(order, booth.notices.answer())), GalleryPrinting::Ordered::Yes);
    // Reads how the last job was really sent, not what the template says.
    const auto mode = [this] { return booth.history.history().records().back()->submittedProfile->printMode; };
    EXPECT_EQ(mode(), "2x6x2");

    // The template gets other paper. What was printed before is a strip all the same, and a photo is none.
    Template changed = design;
    changed.paperSizeEnum = PaperSize::Size2x6;
    async::wait(booth.templates.change([&](TemplateLibrary &library) { library.keep(changed); }));
    EXPECT_EQ(async::wait(booth.prints.checkedTemplate(design.id, order.path)), QString());
    // The order names no template, and the library's has other paper by now. That this file is a
    // strip can be known just from its earlier print.
    GalleryPrinting::Order again{order.path, wedding.id, {}, {PrinterProfile{.printerId = "instant:DS620"}}};
    EXPECT_EQ(async::wait(booth.prints.print(again, booth.notices.answer())), GalleryPrinting::Ordered::Yes);
    EXPECT_EQ(mode(), "2x6x2");
    again = order;
    // The same template and printers with a file that was never printed: on the changed paper it
    // is an ordinary photo and must not be cut.
    again.path = photos(2)[1];
    EXPECT_EQ(async::wait(booth.prints.print(again, booth.notices.answer())), GalleryPrinting::Ordered::Yes);
    EXPECT_EQ(mode(), "standard");

    // Other prints of the event are no strips, unless their file comes from a release that didn't tell.
    async::wait(booth.booth.events.edit(wedding.id, [&](Event &event) { event.templateIds = {design.id}; }));
    const auto templateOf = [&](const char *file, const QString &templateId) {
        GalleryItem print;
        print.name = file;
        print.eventId = wedding.id;
        print.templateId = templateId;
        return booth.prints.templateIdOf(print);
    };
    // With no template named, the form of the file's name decides: this one gets the event's
    // template. The other form gets none, and an id that leads nowhere isn't replaced by the
    // event's template either.
    EXPECT_EQ(templateOf("composite_1_1777600000000.jpg", {}), design.id);
    EXPECT_EQ(templateOf("D0007.jpg", {}), QString());
    EXPECT_EQ(templateOf("D0007.jpg", "deleted"), QString());
}

TEST_F(PhotoImportTest, APhotoCroppedAsLongAsAPanoramaPrintsOnAnyPaper) {
    const QString photo = folder.filePath("wide.jpg");
    // 2520 by 1080 is 7 to 3, the shape of the panoramas in the other tests. Here the order names
    // no template, so nothing says that it was made as a panorama, and it prints.
    QImage(2520, 1080, QImage::Format_RGB32).save(photo);
    ImportOrder order{.sheets = {{{photo}, photo, {}}}, .eventId = wedding.id, .copies = 1};
    order.printers = {PrinterProfile{.printerId = "instant:DS620"}};
    booth.import.start(order, booth.notices.answer());
    ASSERT_TRUE(waitFor([&] { return isIdle(); }));
    EXPECT_TRUE(waitFor([&] { return booth.printer->jobs == 1; })) << booth.notices.text().toStdString();
}

TEST_F(PhotoImportTest, APanoramaWithoutItsTemplateIsNoRibbonOnSmallPaper) {
    const QString panorama = folder.filePath("panorama.jpg");
    QImage(1400, 600, QImage::Format_RGB32).save(panorama);
    PrinterProfile small;
    small.printerId = "instant:DS620";
    // The id of a template that is gone is what sets this order apart from the one in the test
    // before. It has to be refused with a reason, and not be printed small.
    const GalleryPrinting::Order order{panorama, wedding.id, "deleted", {small}};
    EXPECT_EQ(async::wait(booth.prints.print(order, booth.notices.answer())), GalleryPrinting::Ordered::No);
    EXPECT_TRUE(booth.notices.text().contains("全景")) << booth.notices.text().toStdString();
}

TEST_F(PhotoImportTest, CopiesOfAReprintShareTheTemplatesPrinters) {
    booth.printer->printers << PrinterInfo{.id = "instant:DS40", .name = "DS40", .manufacturer = "DNP"};
    // The list has to learn of the added printer before profiles for it are made and chosen from.
    async::wait(booth.printerList.refresh());
    Template design = strip();
    for (const PrinterInfo &printer : booth.printer->printers)
        design.printerProfileIds << async::wait(booth.profiles.create(printer.name, printer.id, printer.name)).id;
    async::wait(booth.templates.change([&](TemplateLibrary &library) { library.keep(design); }));

    GalleryPrinting::Order order{photos(1)[0], wedding.id, design.id, {}};
    order.printers = async::wait(booth.prints.choosePrinters(design.id, nullptr, {}));
    ASSERT_EQ(async::wait(booth.prints.print(order, booth.notices.answer())), GalleryPrinting::Ordered::Yes);
    const auto &records = booth.history.history().records();
    // The first job has to be over before it is printed again. The history then holds one record,
    // and the reprint adds its own behind it.
    ASSERT_TRUE(waitFor([&] { return records.back()->isOver(); }));
    const SubmissionReceipt reprint = async::wait(booth.printers.reprint(recordKey(*records.back()), 4));
    ASSERT_TRUE(waitFor([&] { return reprint.outcome.isFinished(); }));
    QSet<QString> used;
    // Starts at 1 to leave out the first print, so that both printers must have had copies of the
    // reprint itself.
    for (size_t copy = 1; copy < records.size(); ++copy)
        used << effectivePrinterId(*records[copy]);
    EXPECT_EQ(used.size(), 2);
}

TEST(PhotoImport, GoesIntoAsManyPrintsAsTheTemplateNeeds) {
    const QStringList photos{"1", "2", "3", "4", "5"};
    // A batch fills sheet after sheet, and the last one may stay short. A template without slots
    // takes one photo per sheet, so five photos make five sheets.
    EXPECT_EQ(sheetsOf(photos, ImportModel::Batch, 2), (QList<QStringList>{{"1", "2"}, {"3", "4"}, {"5"}}));
    EXPECT_EQ(sheetsOf(photos, ImportModel::Batch, 0).size(), 5);
    // A collage is one sheet: with four slots the fifth photo is left out, and with none given all
    // five go onto it.
    EXPECT_EQ(sheetsOf(photos, ImportModel::Collage, 4), (QList<QStringList>{{"1", "2", "3", "4"}}));
    EXPECT_EQ(sheetsOf(photos, ImportModel::Collage, 0), QList<QStringList>{photos});
    EXPECT_EQ(sheetsOf({"1"}, ImportModel::Single, 1), (QList<QStringList>{{"1"}}));
}
