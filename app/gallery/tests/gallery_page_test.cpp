/*
 * Drives the gallery's pages as a host or guest would, with taps and keys on a real view, and
 * checks what comes of it in the services and in the files. Each test gets a new folder with two
 * filled events, a booth over it and one page model, and opens the page it needs with open().
 * Printing, scans and notices happen in the background, so results are awaited with waitFor() and
 * seldom read at once. Names such as print-D0021.jpg follow from how Archive numbers its photos.
 */
#include "base/files.h"
#include "gallery/photo_group_model.h"
#include "gallery/session_history_model.h"
#include "gallery/tests/archive.h"
#include "gallery/tests/gallery_booth.h"
#include "testing/page.h"
#include "testing/read_only_folder.h"
#include "testing/wait.h"
#include "ui/thumbnail_provider.h"

#include <QQmlEngine>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The archive is filled before the model is made, and the view comes last, as its page uses the
// model. Each event gets 25 prints of 4 shots: D0001, D0005 and so on to D0093, and one without a
// number from the first releases.
struct GalleryPageTest : testing::Test {
    QTemporaryDir folder;
    GalleryBooth booth{folder.path()};
    Archive archive{booth.booth, 2, 50, 4};
    GalleryPageModel model{booth.services()};
    std::optional<QQuickView> view;

    GalleryPageTest() {
        async::wait(booth.booth.events.activate(archive.events()[0].id));
        // All 50 prints of both events have to be in the list before a test may look for one.
        EXPECT_TRUE(waitFor([&] { return model.list()->count() == 50; }));
    }
    // The page goes first, while the model it is bound to still exists.
    ~GalleryPageTest() override { view.reset(); }

    void open(const QString &page, QObject &shown, QSize size = {1280, 800}) {
        // Each page gets a new view with its own engine, so nothing of an earlier page is left.
        // The image provider has to be there before the page loads, or its pictures would find
        // none.
        view.reset();
        view.emplace();
        view->engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(folder.filePath("thumbnails")));
        ASSERT_TRUE(page::open(*view, page, shown, size));
    }
    // Sends the characters as text with an unknown key, so it works for signs that no key constant
    // fits. They go to the item with the focus: tap the field first.
    void type(const QString &text) {
        for (QChar sign : text)
            QTest::sendKeyEvent(QTest::Click, &*view, Qt::Key_unknown, sign, {});
    }
};

} // namespace

TEST_F(GalleryPageTest, APrintIsFoundByItsNumberAndPrintedAgain) {
    open("Gallery/GalleryPage", model);
    EXPECT_TRUE(page::placeOf(*view, "print-D0001.jpg"));
    EXPECT_TRUE(page::savePicture(*view, "gallery"));
    // Both events have a D0021, so the event is picked first. Without that, the number would fit
    // two prints.
    ASSERT_TRUE(page::click(*view, "gallery-event-" + archive.events()[1].id));
    ASSERT_TRUE(page::click(*view, "gallery-number-searchInput"));
    type("0021");
    ASSERT_EQ(model.list()->count(), 1);
    // This is the print as it was at the start. Its count stays, so the checks below can add to
    // it, while find() gives the present one.
    const GalleryItemRef print = model.list()->rows().front();
    EXPECT_TRUE(page::savePicture(*view, "gallery_search"));

    ASSERT_TRUE(page::click(*view, "print-D0021.jpg"));
    ASSERT_TRUE(page::placeOf(*view, "wholePhoto-D0021.jpg"));
    QSignalSpy codes(&booth.gallery, &GalleryService::codeAsked);
    ASSERT_TRUE(page::click(*view, "viewerCode"));
    ASSERT_EQ(codes.size(), 1);
    // The code is asked for by event and batch, not by the file of the print.
    EXPECT_EQ(codes[0], QVariantList({print->eventId, print->batch}));
    // One more copy than the one it starts with, hence 2 jobs and a count that is 2 higher.
    ASSERT_TRUE(page::click(*view, "moreCopies"));
    EXPECT_TRUE(page::savePicture(*view, "gallery_viewer"));
    ASSERT_TRUE(page::click(*view, "gallery-fullscreen-print"));
    ASSERT_TRUE(page::placeOf(*view, "printer-picker-0"));
    EXPECT_TRUE(page::savePicture(*view, "gallery_printer"));
    ASSERT_TRUE(page::click(*view, "printer-picker-confirm"));
    const auto printed = [&] { return booth.gallery.find(print->path())->printCount; };
    EXPECT_TRUE(waitFor([&] { return printed() == print->printCount + 2; }));
    EXPECT_EQ(booth.printer->jobs, 2);
    ASSERT_TRUE(page::click(*view, "closeViewer"));

    // The guest is back the next day: the number is enough.
    ASSERT_TRUE(page::click(*view, "gallery-quick-reprint"));
    ASSERT_TRUE(page::click(*view, "print-quick-searchInput"));
    type(booth.history.history().records().front()->photoNumber);
    // The list of results is filled in the background, and row 0 is read right after.
    ASSERT_TRUE(waitFor([&] { return model.reprint()->count() == 1; }));
    EXPECT_TRUE(page::savePicture(*view, "quick_reprint"));
    const QString photo = model.reprint()->index(0).data(QuickReprintModel::Photo).toString();
    ASSERT_TRUE(page::click(*view, "print-quick-copies-3"));
    ASSERT_TRUE(page::click(*view, "print-quick-result-" + photo));
    // The 2 copies from the viewer and 3 from here make 5, for the count as for the jobs.
    EXPECT_TRUE(waitFor([&] { return printed() == print->printCount + 5; }));
    EXPECT_EQ(booth.printer->jobs, 5);

    async::wait(booth.booth.events.remove(print->eventId)); // guests print no more of it
    model.reprint()->open();
    EXPECT_TRUE(waitFor([&] { return model.reprint()->count() == 0; }));
}

// An AI print has the number of the one without, and this one can't carry it inside. Its first sheet gets stuck, and
// comes out when it is ordered anew.
TEST_F(GalleryPageTest, ASheetCountsWhenItIsOutAndAtThePrintThatWasOrdered) {
    const GalleryItemRef plain = model.list()->rows().front();
    QBuffer picture;
    QImage(60, 90, QImage::Format_RGB32).save(&picture, "PNG");
    // Same event, folder and batch as the plain print. The batch is what ties the two together, as
    // the picture has no number to read.
    const NewComposite styled{.content = picture.data(),
                              .eventId = plain->eventId,
                              .folder = plain->groupFolder,
                              .batch = plain->batch,
                              .extension = ".png",
                              .variant = "ai"};
    const QString path = async::wait(booth.booth.composites.save(styled));
    ASSERT_TRUE(waitFor([&] { return booth.gallery.find(path); }));
    // The number came from the batch, though the file itself is new.
    ASSERT_EQ(booth.gallery.find(path)->printNumber, plain->printNumber);

    // The first job, DS620-1, will end in an error. Later ones come out.
    booth.printer->stuck = 1;
    const GalleryPrinting::Order order{path, plain->eventId, {}, {PrinterProfile{.printerId = "instant:DS620"}}};
    async::wait(booth.prints.submit(order, booth.notices.answer()));
    const auto latest = [&] { return booth.history.history().records().back(); };
    // A job that failed is over too, so this waits for the stuck sheet and not for a printed one.
    ASSERT_TRUE(waitFor([&] { return latest()->isOver(); }));
    EXPECT_EQ(latest()->photoNumber, plain->printNumber);
    async::wait(booth.printers.resubmit(recordKey(*latest())));
    ASSERT_TRUE(waitFor([&] { return booth.gallery.find(path)->printCount > 0; }));
    // Lets the remaining tasks end before the count is compared. A sheet counted twice would
    // otherwise show too late. The count is 1, so the stuck sheet added nothing.
    EXPECT_TRUE(async::finishAll(10s));
    EXPECT_EQ(booth.gallery.find(path)->printCount, 1);

    // The guest's photo is called like the print, and comes out alone.
    const QString photo = folder.filePath("原图/" + plain->name);
    // The photo has the same file name as the print but lies in another folder, so a count that
    // went by the name alone would end up at the wrong picture.
    ASSERT_TRUE(QDir(folder.path()).mkdir("原图") && QFile::copy(plain->path(), photo));
    async::wait(booth.prints.submit({photo, plain->eventId, {}, order.printers}, booth.notices.answer()));
    ASSERT_TRUE(waitFor([&] { return latest()->isOver(); }));
    async::wait(booth.printers.reprint(recordKey(*latest())));
    // One sheet from the order and one from the reprint make 2, written beside the photo itself.
    ASSERT_TRUE(waitFor([&] { return readFile(photo + ".printed") == "2"; }));
    EXPECT_TRUE(async::finishAll(10s));
    // The print of the same name keeps the count it had.
    EXPECT_EQ(booth.gallery.find(plain->path())->printCount, plain->printCount);
}

TEST_F(GalleryPageTest, CountsAreCorrectedAndFilledIn) {
    open("Gallery/GalleryPage", model, {1920, 1080});
    ASSERT_TRUE(page::click(*view, "gallery-event-" + archive.events()[0].id));
    const auto unprinted = [&] { return model.list()->count() - model.list()->printedCount(); };
    // The viewer opens at the print that was tapped, also in the middle of many.
    ASSERT_TRUE(page::click(*view, "print-D0029.jpg"));
    EXPECT_TRUE(page::placeOf(*view, "wholePhoto-D0029.jpg"));
    // D0029 is the first photo of i = 7, as 7 * 4 + 1 = 29. This page starts with the earliest
    // print, so seven stand before it and its index is 7.
    EXPECT_EQ(model.viewer()->property("current"), 7);
    ASSERT_TRUE(page::click(*view, "closeViewer"));
    // Archive leaves every third print without a count, so an event has 9 such prints: i = 0, 3, 6
    // and so on to 24.
    const int before = unprinted();
    booth.booth.events.setPrintedCount(archive.events()[0].id, 3);
    ASSERT_TRUE(page::click(*view, "gallery-backfill"));
    // The count of 3 set for the event is filled in, so three fewer prints are without one.
    EXPECT_TRUE(waitFor([&] { return unprinted() == before - 3; }));
    EXPECT_TRUE(page::savePicture(*view, "gallery_wide"));
    {
        // While this lives, the counts can't be written beside the prints. The block ends it,
        // because the counts set further down have to reach the disk again.
        const ReadOnlyFolder full(model.list()->rows().front()->folder);
        ASSERT_TRUE(page::click(*view, "gallery-backfill"));
        // The notice tells how many were filled in and how many were wanted: 0 of 3.
        const QString refused = booth.locale.text("gallery_backfill_refused", {{"count", 0}, {"total", 3}});
        EXPECT_TRUE(waitFor([&] { return booth.notices.text() == refused; })) << booth.notices.text().toStdString();
        model.setPrintCount(model.list()->rows().front()->path(), "7");
        const QString unsaved = booth.locale.text("gallery_count_refused");
        EXPECT_TRUE(waitFor([&] { return booth.notices.text() == unsaved; })) << booth.notices.text().toStdString();
    }
    // What couldn't be written isn't shown as printed either, so the list is where it was before
    // the refused try.
    EXPECT_EQ(unprinted(), before - 3);
    const QString path = model.list()->rows().front()->path();
    // Spaces around the number don't matter, and below, a text that is no number sets the count to
    // 0.
    model.setPrintCount(path, " 12 ");
    EXPECT_TRUE(waitFor([&] { return booth.gallery.find(path)->printCount == 12; }));
    model.setPrintCount(path, "many");
    EXPECT_TRUE(waitFor([&] { return booth.gallery.find(path)->printCount == 0; }));
}

TEST_F(GalleryPageTest, TheOpenBoothShowsThePhotosBehindAPrint) {
    open("Gallery/KioskGalleryPage", model, {1080, 1920});
    const auto timeOf = [](const GalleryItemRef &print) { return print->time; };
    EXPECT_TRUE(std::ranges::is_sorted(model.list()->rows(), std::greater(), timeOf)) << "guests look for the latest";
    // D0093 is the last numbered print of an event, as 23 * 4 + 1 = 93, so in a list with the
    // latest first its card is near the top.
    ASSERT_TRUE(page::click(*view, "favourite-D0093.jpg"));
    QSignalSpy codes(&booth.gallery, &GalleryService::codeAsked);
    ASSERT_TRUE(page::click(*view, "share-D0093.jpg"));
    EXPECT_EQ(codes.size(), 1);
    EXPECT_TRUE(page::savePicture(*view, "kiosk_gallery"));
    // The navigator has to know the route, or the tap on the photo would lead nowhere.
    booth.shown.navigator.setRoutes({"/photo-group"});
    ASSERT_TRUE(page::click(*view, "photo-D0093.jpg"));
    ASSERT_EQ(booth.shown.navigator.currentRoute(), "/photo-group");

    PageHandle handle(booth.shown.navigator, booth.shown.navigator.pages().last());
    // Made from the page that the tap has just opened, so it shows the batch of D0093.
    PhotoGroupModel group(booth.gallery, booth.booth.events, booth.booth.folders, booth.prints, booth.styles(), handle);
    open("Gallery/PhotoGroupPage", group);
    ASSERT_TRUE(page::placeOf(*view, "group-composite-0"));
    EXPECT_TRUE(page::savePicture(*view, "photo_group"));
    // The first section holds the print, the second the 4 shots behind it.
    ASSERT_EQ(group.property("sections").value<QList<GroupSection>>().size(), 2);
    EXPECT_EQ(group.property("sections").value<QList<GroupSection>>()[0].photos.size(), 1);
    EXPECT_EQ(group.property("sections").value<QList<GroupSection>>()[1].photos.size(), 4);
    group.view(1);
    // This comes while the viewer for the first photo is already open. One tap on its button has
    // to be enough to close it.
    group.view(2); // by a second finger
    ASSERT_TRUE(page::click(*view, "closeViewer"));
    // The group is a local of this test and is destroyed before the fixture's view, so the page
    // bound to it has to go here.
    view.reset();
}

// Guests use the booth, and its host stands at the gallery.
TEST_F(GalleryPageTest, TheOpenBoothTellsAtOnceWhatCameOfATap) {
    NoticeService &notices = booth.notices;
    const auto text = [&](const char *key, const QVariantMap &values = {}) { return booth.locale.text(key, values); };
    QStringList shown;
    // Collects each text as it comes. A notice may be replaced soon, and looking at the present
    // one could miss it.
    QObject::connect(&notices, &NoticeService::changed, &model, [&] { shown << notices.text(); });
    // Waits until some collected text starts with the sentence, then empties the list, so each
    // call looks just at what came since the last one.
    const auto reads = [&](const QString &sentence) {
        const auto saysSo = [&](const QString &text) { return text.startsWith(sentence); };
        EXPECT_TRUE(waitFor([&] { return std::ranges::any_of(shown, saysSo); }))
            << shown.join(" | ").toStdString() << " instead of " << sentence.toStdString();
        shown.clear();
    };
    notices.setGuestsPresent(true);
    notices.setPage(1);
    open("Gallery/KioskGalleryPage", model);

    const QString photo = folder.filePath("photo.jpg"), damaged = folder.filePath("damaged.jpg");
    QFile::copy(model.list()->rows().front()->path(), photo);
    QFile::copy(photo, damaged);
    // Half of a JPEG still has its start, but can't be read as a whole picture.
    QFile::resize(damaged, QFileInfo(damaged).size() / 2);
    model.import()->choosePhotos(ImportModel::Single, {damaged});
    reads(text("import_unreadable", {{"photos", "damaged.jpg"}}));
    // Without templates a collage has nothing to be laid out in, though the photo itself is fine.
    async::wait(booth.templates.change([](TemplateLibrary &library) { library.templates.clear(); }));
    model.import()->choosePhotos(ImportModel::Collage, {photo});
    reads(text("import_no_template"));

    ASSERT_TRUE(page::click(*view, "printPhoto-D0093.jpg"));
    ASSERT_TRUE(page::click(*view, "gallery-fullscreen-print"));
    ASSERT_TRUE(page::click(*view, "printer-picker-confirm"));
    reads(text("gallery_print_submitted", {{"copies", 1}, {"printer", booth.printer->printers.first().name}}));
    // The reprint below needs a finished record with a number to offer.
    ASSERT_TRUE(waitFor([&] { return booth.history.history().records().front()->isOver(); }));
    ASSERT_TRUE(page::click(*view, "closeViewer"));
    const QString number = booth.history.history().records().front()->photoNumber;
    // Opens the quick reprint anew each time and waits until its first row is ready to be ordered.
    const auto reprint = [&] {
        model.reprint()->open();
        ASSERT_TRUE(waitFor([&] { return model.reprint()->isReady(0); }));
        model.reprint()->reprint(0);
    };
    reprint();
    reads(text("told_reprint", {{"number", number}, {"count", 1}}));
    // Emptying the list turns the printer off, and the refresh makes that known. The guest is told
    // the same as before.
    booth.printer->printers.clear();
    async::wait(booth.printerList.refresh());
    reprint();
    reads(text("told_reprint", {{"number", number}, {"count", 1}})); // it waits for one

    // Whoever has left reads it at the console, and guests don't.
    model.import()->choosePhotos(ImportModel::Single, {damaged});
    // The host changes the page while the photo is still being read, so the answer comes when
    // nobody stands at the page it belongs to.
    notices.setPage(2);
    ASSERT_TRUE(waitFor([&] { return model.import()->property("reading") == 0; }));
    // Joined, because a notice that is cleared adds an empty text, which is no message to anyone.
    EXPECT_EQ(shown.join(""), "");
    // Once no guests are there, the notice that was held back is shown.
    notices.setGuestsPresent(false);
    reads(text("import_unreadable", {{"photos", "damaged.jpg"}}));

    booth.shown.navigator.setRoutes({});
    model.list()->setQuery("none");
    ASSERT_TRUE(page::click(*view, "kioskShoot"));
    // The button goes through the callback from styles(), which counts here in place of opening
    // the camera.
    EXPECT_EQ(booth.cameraReturns, 1);
}

TEST_F(GalleryPageTest, TheHistoryTellsWhatEachEventBrought) {
    SessionHistoryModel history(booth.booth.events, booth.templates, booth.shown.navigator);
    open("Gallery/SessionHistoryPage", history);
    ASSERT_TRUE(page::placeOf(*view, "historyGallery-" + archive.events()[0].name));
    EXPECT_TRUE(page::savePicture(*view, "session_history"));
    // The history model is a local too, so its page is closed before it goes.
    view.reset();
}

TEST_F(GalleryPageTest, ATapThatStopsTheFlyingListOpensNothing) {
    open("Gallery/GalleryPage", model);
    // The card's place is taken while the list rests at its beginning. During the flight other
    // cards pass under the same point.
    const QPoint card = page::placeOf(*view, "print-D0009.jpg").value_or(QPoint());
    QObject *const grid = view->rootObject()->findChild<QObject *>("prints");
    // Flicking alone isn't enough: the list must also have left its beginning, or the tap would
    // still meet the card where it rested.
    const auto isFlying = [grid] {
        return grid->property("flicking").toBool() && !grid->property("atYBeginning").toBool();
    };
    // Tried four times, since the moment of the tap within the flight differs from run to run.
    for (int tap = 0; tap < 4; ++tap) {
        QMetaObject::invokeMethod(grid, "positionViewAtBeginning");
        ASSERT_TRUE(waitFor([&] {
            // Flicks again only while the list isn't flying, as a flick may not take hold at the
            // first try. The negative speed moves on to later cards.
            if (!isFlying()) QMetaObject::invokeMethod(grid, "flick", Q_ARG(qreal, 0), Q_ARG(qreal, -2000));
            return isFlying();
        }));
        page::tap(*view, card);
        EXPECT_FALSE(model.viewer());
        // The list has to rest before the next round sets it back to its beginning.
        EXPECT_TRUE(waitFor([&] { return !grid->property("moving").toBool(); }));
    }
    // The counterpart: with the list at rest, a tap does open the viewer, so the checks above
    // didn't pass just because taps have no effect.
    QMetaObject::invokeMethod(grid, "positionViewAtBeginning");
    ASSERT_TRUE(page::click(*view, "print-D0001.jpg"));
    EXPECT_TRUE(model.viewer());
}
