/*
 * Imports photos from a card and edits guests' prints again, in random order and with pages closed
 * in between, then checks that each print shows its own photos and belongs to the right event. A
 * running number gives every photo on the card its file name and colour, so a print can be traced
 * back by looking at it. The page's models come and go with openPage() and closePage(), while the
 * work they ordered goes on in the booth; tests wait for that work before they read the gallery
 * anew. Pipes stand in for files on a disk that doesn't answer.
 */
#include "base/files.h"
#include "gallery/photo_group_model.h"
#include "gallery/photos_behind.h"
#include "gallery/tests/gallery_booth.h"
#include "pictures/jpeg_codec.h"
#include "testing/wait.h"

#include <QRandomGenerator>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

// An operator in a hurry chooses other photos before the first ones are read, taps two prints at once and leaves each
// page at any moment. KIOSK_STEPS sets for how long; under the address sanitizer it also finds what outlives its page.

namespace {

// A file on a card that was pulled, or a disk that hangs: who reads it waits until release(), and gets nothing.
class HangingFile {
public:
    // Opening a named pipe to read blocks until somebody opens it to write, which is how the file
    // hangs. Whatever lies at the path is removed first, as mkfifo() fails on an existing one.
    explicit HangingFile(const QString &path) : path_(QFile::encodeName(path)) {
        QFile::remove(path);
        EXPECT_EQ(::mkfifo(path_.constData(), 0600), 0);
    }
    // Somebody must be reading or still come to read, or this call never returns. The name goes
    // before the end is closed: the waiting reader then gets an empty file, and a later one finds
    // none instead of waiting for a writer who won't come.
    void release() const {
        const int end = ::open(path_.constData(), O_WRONLY); // waits for the first one who reads
        ::unlink(path_.constData());
        ::close(end);
    }

private:
    const QByteArray path_;
};

struct GalleryWalk : testing::Test {
    QTemporaryDir folder;
    // The models below use the booth's services, so it is declared above them and outlives them.
    GalleryBooth booth{folder.path()};
    QList<Event> events{booth.booth.add("婚礼"), booth.booth.add("生日")};
    Template design;
    QRandomGenerator random{7};
    QString chosenEvent = events[0].id;
    std::unique_ptr<ImportModel> import;
    std::unique_ptr<SecondEditModel> edit;
    int photos = 0; // each has a colour and a name of its own

    QStringList imported;     // the photos of each print that was ordered, with its event
    QHash<BatchId, int> shot; // guests' batches, with their first photo
    // Second edits that were finished; each adds one more print to the gallery.
    int edited = 0;

    GalleryWalk() {
        QDir(folder.path()).mkdir("card");
        booth.shown.navigator.setRoutes({"/beauty"});
        design.id = "two-photos";
        design.dpi = 60;
        // The slots lie at 0.25 and 0.75 of the height, the same places where the walk later looks
        // for each photo's colour.
        for (int slot = 0; slot < 2; ++slot) {
            TemplateElement element{.id = QString::number(slot), .y = 0.25 + slot * 0.5, .w = 0.8, .h = 0.4};
            element.slotIndex = slot;
            design.elements << element;
        }
        async::wait(booth.templates.change([&](TemplateLibrary &library) { library.keep(design); }));
        openPage();
    }
    ~GalleryWalk() override { closePage(); }

    void openPage() {
        import = std::make_unique<ImportModel>(booth.services().import, [this] { return chosenEvent;
    });
    edit = std::make_unique<SecondEditModel>(booth.services().edit);
    // Plays the page's part and answers each wish for a template with the design. The model is
    // also the connection's context, so the answer ends with it.
    QObject::connect(import.get(), &ImportModel::templateWanted, import.get(), [this] {
        import->chooseTemplate(design.id);
        import->chooseTemplate(design.id); // a double tap
    });
} void closePage() {
    import.reset();
    edit.reset();
}
bool chance(int in) { return random.bounded(in) == 0; }

// Reads the number as three digits to the base of 6, each times 51: photo 8 has the digits 2, 1
// and 0 and becomes (102, 51, 0). Colours repeat after 216 photos.
static QColor colourOf(int photo) { return {photo % 6 * 51, photo / 6 % 6 * 51, photo / 36 % 6 * 51}; }
// The same number gives the same bytes each time, so a file can be compared with it and no
// contents need to be kept.
static QByteArray jpegOf(int photo) {
    QImage picture(90, 60, QImage::Format_RGB32);
    picture.fill(colourOf(photo));
    return compressJpeg(picture, 95);
}
// Writes the next photos to the card and moves the running number on, so no name or colour is
// taken from an earlier call.
QStringList onCard(int count) {
    QStringList paths;
    for (int i = 0; i < count; ++i, ++photos) {
        paths << folder.filePath(QStringLiteral("card/%1.jpg").arg(photos));
        replaceFile(paths.last(), jpegOf(photos));
    }
    return paths;
}

void shootAndPrint(const Event &event) {
    const PhotoGroup group = booth.booth.start(event);
    const QList<QByteArray> contents{jpegOf(photos), jpegOf(photos + 1)};
    for (int i = 0; i < 2; ++i)
        booth.booth.save(group, contents[i], i + 1);
    const NewComposite print{.content =
                                 async::wait(booth.composer.composeWithCodes(design, contents, {.eventId = event.id})),
                             .eventId = event.id,
                             .templateId = design.id,
                             .folder = group.folder,
                             .batch = group.batch};
    async::wait(booth.booth.composites.save(print));
    // The number of the first of the two photos, stored before the counter moves on; editPrint()
    // makes that photo's bytes again from it.
    shot[group.batch] = photos;
    photos += 2;
}

void importPhotos() {
    const auto kind = ImportModel::Kind(random.bounded(3));
    if (chance(2)) import->choosePhotos(random.bounded(3), onCard(4)); // the wrong ones
    // A single import takes one photo, the others one to four, so there may be fewer photos than
    // slots or more.
    const QStringList chosen = onCard(kind == ImportModel::Single ? 1 : 1 + int(random.bounded(4)));
    import->choosePhotos(kind, chosen);
    // Nothing was ordered yet, so nothing is added to what is expected; the same holds for the
    // next way out.
    if (chance(6)) return closePage();
    ASSERT_TRUE(waitFor([&] { return import->preview() != nullptr; }));
    ImportPreviewModel &preview = *import->preview();
    // Each photo has a single colour, so a moved one still passes the check of colours at the end.
    if (chance(2) && preview.isComposed()) preview.place(0, 0, 2, 0.5, 0);
    preview.setCurrent(preview.count() - 1);
    if (chance(6)) return closePage();
    // An import ordered while the preview is still being made is not taken, so this wait has to
    // come first.
    ASSERT_TRUE(waitFor([&] { return !preview.isBusy(); }));
    ASSERT_EQ(preview.problem(), "");
    preview.import(0);
    // The second tap must order nothing more; a print too many would show in the total at the end.
    preview.import(0);
    import->closePreview();
    // Each sheet becomes one print, noted as its event and the names of its photos, in the form
    // "event: 8.jpg 9.jpg". The event can't have changed since the order, as the walk changes it
    // only between steps.
    for (const QStringList &sheet : sheetsOf(chosen, kind, 2)) {
        QStringList names;
        for (const QString &path : sheet)
            names << QFileInfo(path).fileName();
        imported << chosenEvent + ": " + names.join(" ");
    }
}

void editPrint() {
    GalleryItems prints = booth.gallery.prints();
    // Leaves the guests' prints, the only ones whose first photo is noted in "shot". The walk
    // makes four before its first step, so there is one to choose.
    std::erase_if(prints, [&](const GalleryItemRef &print) { return !shot.contains(print->batch); });
    const auto any = [&] { return prints[random.bounded(quint32(prints.size()))]; };
    const GalleryItemRef print = any();
    edit->start(print);
    // A second tap, perhaps on another print. The first must win, which the comparison of the
    // opened photo shows.
    edit->start(any());
    if (chance(4)) return closePage();
    Navigator &navigator = booth.shown.navigator;
    ASSERT_TRUE(waitFor([&] { return navigator.currentRoute() == "/beauty"; }));
    const QString photo = navigator.pages().last().arguments["photo"].toString();
    EXPECT_EQ(readFile(photo), jpegOf(shot[print->batch]));
    // Closing without a result gives the edit up and makes no print; closing with settings orders
    // one.
    const bool isLeft = chance(4);
    navigator.close(navigator.pages().last().id,
                    isLeft ? QVariant() : QVariantMap{{"settings", booth.looks.snapshot()}});
    edited += !isLeft;
    if (chance(3)) closePage(); // the print is made all the same
}
}; // namespace

// y is a share of the height and must stay below 1, which would give the row after the last.
QColor colourAt(const QImage &picture, double y) {
    return picture.pixelColor(picture.width() / 2, int(picture.height() * y));
}

// JPEG shifts colours a little, so the three differences together may come to 24. Different
// colours from colourOf() are at least 51 apart and are not mistaken for each other.
bool isLike(const QColor &a, const QColor &b) {
    return std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) + std::abs(a.blue() - b.blue()) < 25;
}

} // namespace

TEST_F(GalleryWalk, EachPrintHoldsItsOwnPhotos) {
    for (int i = 0; i < 4; ++i)
        shootAndPrint(events[i % 2]);
    async::wait(booth.gallery.refresh());
    const int steps = qEnvironmentVariable("KIOSK_STEPS", "16").toInt();
    // An ASSERT in a helper leaves only that helper, so the loop has to ask for the failure
    // itself.
    for (int step = 0; step < steps && !HasFatalFailure(); ++step) {
        if (!import) openPage();
        // May change while a page is open; the import model asks for the event through its
        // callback and gets the new one.
        chosenEvent = events[int(random.bounded(2))].id;
        chance(2) ? importPhotos() : editPrint();
    }
    ASSERT_TRUE(waitFor([&] { return booth.import.total() == 0 && !booth.rebeauty.isRunning(); }));

    async::wait(booth.gallery.readAnew());
    // One print for each guest's session, each imported sheet and each finished edit. Orders that
    // were left early or tapped twice must add none.
    EXPECT_EQ(booth.gallery.prints().size(), size_t(shot.size() + imported.size() + edited));
    QStringList found;
    for (const GalleryItemRef &print : booth.gallery.prints()) {
        const QList<Shot> shots = shotsBehind(*print, booth.booth.folders.roots());
        ASSERT_FALSE(shots.isEmpty()) << print->path().toStdString();
        const QImage picture(print->path());
        // The design has two slots, so further shots don't show on the print; a print with one
        // shot is looked at once.
        for (int i = 0; i < std::min<int>(2, shots.size()); ++i) {
            const QColor own = QImage(shots[i].original).pixelColor(45, 30);
            EXPECT_TRUE(isLike(colourAt(picture, 0.25 + i * 0.5), own)) << print->path().toStdString() << " " << i;
        }
        // Goes up twice from the photo, past its session's folder to the event's. Without a
        // manifest there the id is empty and the comparison fails.
        const auto event = readEventManifest(QFileInfo(QFileInfo(shots[0].original).path()).path());
        EXPECT_EQ(event.value_or(EventManifest()).eventId, print->eventId);
        if (!print->isImported) continue;
        QStringList names;
        for (const Shot &one : shots)
            names << readPhotoInfo(one.original)->originalName;
        found << print->eventId + ": " + names.join(" ");
    }
    // The gallery's order is not the order of the imports, so both lists are sorted before they
    // are compared.
    found.sort();
    imported.sort();
    EXPECT_EQ(found, imported);
}

// What was moved is made anew also when another print is looked at right after it.
TEST_F(GalleryWalk, AMovedPhotoIsPrintedWhereItLies) {
    QImage picture(90, 60, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // The left half stays red and the right half turns blue, so it can be seen on the print which
    // part of the photo was chosen.
    for (int x = 45; x < 90; ++x)
        for (int y = 0; y < 60; ++y)
            picture.setPixelColor(x, y, Qt::blue);
    QStringList paths = onCard(4);
    replaceFile(paths[0], compressJpeg(picture, 95));
    import->choosePhotos(ImportModel::Batch, paths);
    ASSERT_TRUE(waitFor([&] { return import->preview() && !import->preview()->isBusy(); }));
    ImportPreviewModel &preview = *import->preview();
    preview.place(0, 0, 2, 0.5, 0);
    preview.setCurrent(1);
    // The moved sheet is still being made though another is now shown; an order at this moment
    // must be refused, not carried out with the picture of before.
    preview.import(0);
    EXPECT_EQ(import->total(), 0) << "not before it is made";
    ASSERT_TRUE(waitFor([&] { return !preview.isBusy(); }));
    preview.import(0);
    ASSERT_TRUE(waitFor([&] { return import->total() == 0; }));
    async::wait(booth.gallery.readAnew());
    int reds = 0;
    for (const GalleryItemRef &print : booth.gallery.prints()) {
        const QImage whole(print->path());
        // Looks into the right half of the upper slot, which is blue if the photo wasn't moved.
        // The other three photos have at most 153 of red, too far from full red to count.
        reds += isLike(whole.pixelColor(whole.width() * 3 / 4, whole.height() / 4), Qt::red);
    }
    EXPECT_EQ(reds, 1);
}

// After trouble with a disk it lies there twice.
TEST_F(GalleryWalk, AShotThatWasTakenAgainShiftsNoOther) {
    const EventManifest event{events[0].id, events[0].name};
    const PhotoGroup group = booth.booth.start(events[0]);
    for (int shot = 1; shot <= 3; ++shot)
        booth.booth.save(group, jpegOf(shot), shot);
    QDir(folder.path()).mkdir("other-disk");
    booth.booth.setRoot(folder.filePath("other-disk"));
    // The same batch opened under the new root gets a second folder, and only shot 2 is saved
    // there again.
    const PhotoGroup elsewhere = async::wait(booth.booth.archive.openGroup(event, group.batch, group.source));
    ASSERT_NE(elsewhere.folder, group.folder);
    booth.booth.save(elsewhere, jpegOf(9), 2);
    GalleryItem print;
    print.eventId = event.eventId;
    print.groupFolder = group.folder;
    print.batch = group.batch;
    QList<QByteArray> photos;
    for (const Shot &shot : shotsBehind(print, booth.booth.folders.roots()))
        photos << readFile(shot.original);
    // The newer shot 2 takes the place of the old one, and shot 3 stays third. If the folders were
    // simply joined, there would be four photos.
    EXPECT_EQ(photos, (QList{jpegOf(1), jpegOf(9), jpegOf(3)}));
}

TEST_F(GalleryWalk, APageIsLeftWhileItsDiskHangs) {
    const HangingFile slow(folder.filePath("card/slow.jpg"));
    import->choosePhotos(ImportModel::Single, {folder.filePath("card/slow.jpg")});
    EXPECT_EQ(import->property("reading"), 1) << "people see at once that something happens";
    // Closed before the pipe is released: if the model waited for its reader when it ends, the
    // test would hang here.
    closePage();
    slow.release();

    const HangingFile pulled(folder.filePath("card/pulled.jpg"));
    auto preview = std::make_unique<ImportPreviewModel>(booth.services().import.preview,
                                                        QList<QStringList>{{folder.filePath("card/pulled.jpg")}},
                                                        design, chosenEvent, "collage");
    EXPECT_TRUE(preview->isBusy());
    preview.reset();
    pulled.release();

    shootAndPrint(events[0]);
    async::wait(booth.gallery.refresh());
    const GalleryItemRef print = booth.gallery.prints().front();
    // The file beside the print that leads to its session now hangs as well.
    const HangingFile link(print->path() + ".groupdir");
    // Waits 50 milliseconds at most, so the page can give up during the test while the pipe still
    // hangs.
    EventFolders impatient(booth.booth.config, booth.booth.preferences, booth.booth.events, folder.path(),
                           std::chrono::milliseconds(50));
    Navigator &navigator = booth.shown.navigator;
    navigator.setRoutes({"/photo-group"});
    navigator.openRoute("/photo-group", {{"print", print->path()}});
    PageHandle handle(navigator, navigator.pages().last());
    const auto open = [&] {
        return std::make_unique<PhotoGroupModel>(booth.gallery, booth.booth.events, impatient, booth.prints,
                                                 booth.styles(), handle);
    };
    // Leaves the page at once, while its reading has only begun.
    open().reset();
    const auto stays = open(); // it gives up after the first one
    EXPECT_TRUE(waitFor([&] { return !stays->property("loading").toBool(); }));
    // Comes after the wait, so loading must have ended by the time limit and not because the file
    // answered.
    link.release();
}
