/*
 * Drives the album pages, the code dialog and the cloud pages as a person would, with real
 * services over temporary folders and one local server. A test adds events and photos through the
 * booth, waits until a model shows them, then clicks items by their object name and checks the
 * files, uploads, notices and print records that result. Work runs asynchronously, so a wait has
 * to stand between an action and the check of its effect. Saved page pictures serve a second
 * purpose: the codes in them are decoded again. The server outlives the single test, while the
 * fixture's other members are new for each one.
 */
#include "cloud/album_page/album_files.h"
#include "cloud/album_page/cloud_album_service_model.h"
#include "cloud/tests/upload_booth.h"
#include "events/event_files.h"
#include "platform/app_paths/app_paths.h"
#include "printing/printed_photo.h"
#include "testing/page.h"
#include "testing/wait.h"
#include "ui/thumbnail_provider.h"

#include <QDirIterator>
#include <QProcess>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// One flat colour is enough, since the tests tell photos apart by name and number and not by what
// they show.
QByteArray picture(const QColor &colour) {
    QImage image(600, 400, QImage::Format_RGB32);
    image.fill(colour);
    QByteArray jpeg;
    QBuffer buffer(&jpeg);
    image.save(&buffer, "JPG");
    return jpeg;
}

// What a phone reads on the screen.
QString readCode(const QString &picture) {
    // The picture is named without its ending, as for savePicture. All kinds of code are switched
    // off first and QR switched on after, so the order of the two options matters. If the reader
    // can't start or finds no code, the result is empty and the caller's comparison fails.
    QProcess reader;
    reader.start("zbarimg", {"--quiet", "--raw", "-S*.enable=0", "-Sqrcode.enable=1", picture + ".png"});
    reader.waitForFinished(60'000);
    return QString(reader.readAll()).trimmed();
}

// A signed-in booth with an album, as its operator and its guests see it.
class AlbumScreensTest : public testing::Test {
protected:
    // Albums and uploads of earlier tests stay on this server. A test that looks at it must
    // therefore pick out its own by event name or batch.
    static void SetUpTestSuite() {
        server_ = std::make_unique<MakerServer>();
        useServer(*server_);
    }
    static void TearDownTestSuite() { server_.reset(); }

    // PAGE_LANGUAGE runs the same tests in another language, which is why they compare with
    // locale_.text where they can. The public base must be set before a code is made, as the
    // expected cloud addresses start with it. The routes have to be known before one of them is
    // opened.
    AlbumScreensTest() {
        async::wait(locale_.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        async::wait(booth_.config.change([](Settings &settings) {
            settings.cloudPort = 0; // any
            settings.vendorPublicBase = "https://photos.example";
        }));
        navigator_.setRoutes({"/dashboard", "/cloud-album", "/settings", "/compose"});
        navigator_.openRoute("/cloud-album");
        mode_.set(AppMode::admin);
    }
    // Whatever may still be working is stopped in the body, while all members exist. Members are
    // destroyed only after it, in reverse order of their declaration.
    ~AlbumScreensTest() override {
        codes_.close();
        async::wait(album_.stop());
        printing_.stop();
        booth_.end(); // before the pages do
    }

    // Photo numbers start at 1, and the hue moves by 37 degrees for each: 37, 74, 111. Neighbours
    // in a saved page picture can so be told apart. With 0 photos the guest has only a group.
    PhotoGroup guestOf(const Event &event, int photos = 1) {
        const PhotoGroup group = booth_.guest(event);
        for (int index = 1; index <= photos; ++index)
            booth_.shoot(group, picture(QColor::fromHsv(index * 37 % 360, 120, 200)), index);
        return group;
    }
    // Compares successes with all tasks, so one paused or failed upload keeps it waiting until it
    // gives up. An empty list passes at once (0 == 0), so it says something only after a photo was
    // taken.
    bool allGoUp() {
        return waitFor([this] {
            const CloudUpload &uploads = booth_.uploads;
            return uploads.count(UploadStatus::Success) == uploads.tasks().size();
        });
    }
    // The provider has to be there before the page loads, since its pictures are asked for by the
    // provider's name. The engine takes ownership of it, hence the bare new. A failed assertion
    // here leaves only this function, and the test goes on.
    void open(QQuickView &view, const QString &page, QObject &model, QSize size = {1280, 800}) {
        view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(booth_.folder + "/previews"));
        ASSERT_TRUE(page::open(view, page, model, size));
    }

    static inline std::unique_ptr<MakerServer> server_;
    // The order of the members from here on is the order they are built in. Each service takes
    // earlier ones, so moving one above what it uses would hand it an object that doesn't exist
    // yet.
    QTemporaryDir folder_;
    UploadBooth booth_{*server_, folder_.path()};
    LocaleService locale_{booth_.preferences, AppPaths::shipped("lib/l10n")};
    NoticeService notices_;
    AppModeHolder mode_;
    Navigator navigator_{mode_};
    PrinterList printers_{{}};
    PrinterService printing_{booth_.history, printers_, {}};
    PrinterProfileService profiles_{booth_.preferences};
    TemplateService templates_{booth_.preferences, booth_.folder + "/templates"};
    FontCatalog fonts_;
    CloudTemplateService cloudTemplates_{{booth_.api, booth_.machine, booth_.storage},
                                         booth_.config,
                                         templates_,
                                         fonts_,
                                         booth_.folder + "/looked_at",
                                         {}};
    TemplateCompose compose_{templates_, fonts_, [](const Template &) { return 0; }};
    PrintComposer composer_{compose_, {}, [](const QString &) { return QUrl(); }};
    CloudAlbum album_{{booth_.config, booth_.events, booth_.folders, booth_.archive},
                      booth_.folder + "/thumbnails",
                      booth_.folder + "/tools"};
    const AlbumLinks links_{booth_.api, booth_.config};
    LivePage live_{booth_.uploads, booth_.storage, booth_.api, booth_.config, booth_.events, booth_.preferences};
    // Both codes_ and services_ get a callback that appends here, so a test sees the cues of the
    // dialog and of the page in one list and in their order.
    QStringList cues_;
    // Stands before codes_, which receives it. One test lowers it to 50 ms to see an open code go
    // away by itself.
    std::chrono::milliseconds patience_ = 2min;
    // The kiosk question is a callback, so the mode is looked up when asked. Tests switch between
    // guest and operator after the model was built.
    AlbumQrModel codes_{{{{printing_, profiles_, notices_, locale_}, templates_, composer_},
                         album_,
                         booth_.uploads,
                         live_,
                         links_,
                         booth_.events,
                         navigator_,
                         [this] { return mode_.isKiosk(); },
                         patience_,
                         [this](const QString &cue) { cues_ << cue; }}};
    const VendorCloudModel::Services cloud_{booth_.config,  booth_.api,     booth_.machine, cloudTemplates_,
                                            booth_.uploads, booth_.reports, booth_.events,  locale_,
                                            notices_,       navigator_};
    BlessingVideos blessings_{booth_.api, booth_.http};
    EventOfToday today_{booth_.events, booth_.folders};
    CompositeStore composites_{booth_.events, booth_.folders, booth_.numbering, booth_.folder};
    // Holds codes_ too, so a page model made from it opens its codes through the same dialog model
    // that the tests watch.
    const CloudAlbumServiceModel::Services services_{cloud_, album_,      booth_.folders,
                                                     today_, composites_, printing_,
                                                     codes_, blessings_,  [this](const QString &cue) { cues_ << cue; }};
};

} // namespace

// Expects the cloud first, then the public address, then one entry for each address in the local
// network, in the order given. The first is selected without a choice, so this order decides what
// guests scan.
TEST(AlbumSummaries, OfferTheWidestWayFirst) {
    const AlbumReach reach{"https://x.example", {"192.168.1.20", "10.0.0.5"}, 8080};
    const QList<AlbumAddressOption> all{
        {"cloud", {}, "https://photos.example/a/ev_1"},
        {"public", {}, "https://x.example/a/ev_1"},
        {"venue", "192.168.1.20", "http://192.168.1.20:8080/a/ev_1"},
        {"venue", "10.0.0.5", "http://10.0.0.5:8080/a/ev_1"},
    };
    EXPECT_EQ(albumAddressOptions(QUrl("https://photos.example/a/ev_1"), reach, eventAlbumPath("ev_1")), all);
    // Without a cloud link and a public address only the two venue entries remain, which is the
    // full list from its third entry on.
    EXPECT_EQ(albumAddressOptions({}, {{}, reach.lanAddresses, 8080}, eventAlbumPath("ev_1")), all.mid(2));
    EXPECT_EQ(sessionAlbumPath("ev_1", "20270101_101010"), "/e/ev_1~20270101_101010");

    using enum UploadStatus;
    // A waiting upload outweighs finished ones, so two successes and one pending are still
    // "uploading". With nothing waiting, three successes and one paused make "partial". Failed and
    // paused without a success make "failed", and no uploads at all give an empty state.
    const QList<std::pair<QList<UploadStatus>, QString>> cases{
        {{}, ""},
        {{Failed}, "failed"},
        {{Failed, Paused}, "failed"},
        {{Success, Success, Success, Paused}, "partial"},
        {{Pending, Pending}, "uploading"},
        {{Success, Success, Pending}, "uploading"},
        {{Success, Success}, "success"},
    };
    for (const auto &[statuses, state] : cases) {
        // A tally only adds up, so each case needs a new one.
        UploadTally tally;
        for (UploadStatus status : statuses)
            tally.add({.status = status});
        EXPECT_EQ(tally.summary().state, state);
    }
}

// Adds the same four paths three times, while the content behind the first one changes in between.
TEST(AlbumFiles, AddsPicturesBesideThoseThatAreThere) {
    QTemporaryDir from, to;
    const auto write = [&](const QString &name) {
        replaceFile(from.filePath(name), name.toUtf8());
        return from.filePath(name);
    };
    // Only the first may get in. The second is no picture, the third has two dots in a row in its
    // name, and the fourth was never written.
    const QStringList files{write("IMG_1.JPG"), write("notes.txt"), write("a..b.jpg"), from.filePath("gone.jpg")};
    const QString folder = to.filePath("合成图");
    // Round one stores IMG_1.JPG. Round two brings other content under the same name and gets
    // IMG_1_1.jpg. Round three repeats the first content: it counts as added, but no third file
    // appears.
    for (const char *photo : {"one", "another", "one"}) { // cameras give a name more than once
        replaceFile(files.first(), photo);
        const AddedPhotos added = addPhotosToEventAlbum(folder, files);
        EXPECT_EQ(added.count, 1);
        EXPECT_TRUE(added.problem.contains("gone.jpg")) << added.problem.toStdString();
    }
    EXPECT_EQ(QDir(folder).entryList(QDir::Files), QStringList({"IMG_1.JPG", "IMG_1_1.jpg"}));
}

// Follows one dialog model through a guest's code, a video's code, a code left open and the
// operator's code for the whole event.
TEST_F(AlbumScreensTest, GuestsScanTheCodeOfTheirPhotos) {
    const Event event = booth_.add("王小明 & 李小红 婚礼");
    const PhotoGroup group = booth_.guest(event);
    mode_.set(AppMode::kiosk);
    QQuickView view;
    open(view, "Cloud/codes/AlbumQrLayer", codes_);
    // Empty as an optional means the dialog was never seen open, while an empty list means it
    // opened before any cue. The check below wants the second: the code is visible first and the
    // sound follows.
    std::optional<QStringList> saidBefore; // a dialog that opens ends it
    QObject::connect(&codes_, &AlbumQrModel::changed, &view, [&] {
        if (codes_.isShown() && !saidBefore) saidBefore = cues_;
    });
    // The call lasts as long as the dialog is open, so waiting for it here would block the test.
    // Its future is kept to check later that closing the dialog ends it.
    const QFuture<void> shown = async::Shared<void>(codes_.showSession(event.id, group.batch)).future();
    ASSERT_TRUE(waitFor([this] { return codes_.isShown(); }));
    const auto hasCloud = [this] { return codes_.options().value(0).way == "cloud"; };
    EXPECT_FALSE(hasCloud()); // nothing is there yet
    ASSERT_TRUE(page::savePicture(view, "album_code_venue"));
    // Once the live page exists, the cloud address must join the open dialog without it being
    // opened again.
    live_.begin(group);
    ASSERT_TRUE(waitFor(hasCloud));
    // One cue only, although the list of addresses changed while the code was shown.
    EXPECT_EQ(cues_, QStringList("qrcodeShow"));
    EXPECT_EQ(saidBefore, QStringList());
    EXPECT_FALSE(page::placeOf(view, "albumCodeClose") == std::nullopt);
    ASSERT_TRUE(page::savePicture(view, "album_code_guest"));
    // The cloud address took the first place and with it the selection, so the picture on the
    // screen already carries it.
    EXPECT_EQ(readCode("album_code_guest"), "https://photos.example/e/" + group.batch);
    // A photo taken while the code is open must raise the count in the subtitle.
    booth_.shoot(group, picture("red"));
    EXPECT_TRUE(waitFor([&] { return codes_.subtitle() == locale_.text("album_qr_scan_count", {{"photos", 1}}); }));
    navigator_.openRoute("/compose"); // another page: the code belongs to none
    EXPECT_FALSE(codes_.isShown());
    EXPECT_TRUE(waitFor([&] { return shown.isFinished(); }));
    // Nobody waits for this call. It runs beside the test and ends when the dialog is closed
    // below.
    async::detach(&codes_, codes_.showVideo(event.id, group.batch), [](const Problem &) {});
    ASSERT_TRUE(waitFor([this] { return codes_.isShown(); }));
    for (const AlbumAddressOption &option : codes_.options())
        EXPECT_NE(option.way, "cloud") << "no video goes there";
    codes_.close();
    patience_ = 50ms; // they leave it open
    // Waiting directly works here, because the call returns when the patience has run out and
    // nobody has to close the dialog.
    async::wait(codes_.showSession(event.id, group.batch));
    EXPECT_FALSE(codes_.isShown());

    mode_.set(AppMode::admin);
    async::detach(&codes_, codes_.showEvent(event.id), [](const Problem &) {});
    ASSERT_TRUE(waitFor([this] { return codes_.isShown(); }));
    ASSERT_TRUE(page::placeOf(view, "albumCodeSave"));
    ASSERT_TRUE(page::savePicture(view, "album_code_event"));
    EXPECT_EQ(readCode("album_code_event"), "https://photos.example/a/" + event.id);
    // The last entry is chosen by hand, and from then on the choice has to follow its address and
    // not its index.
    codes_.select(int(codes_.options().size()) - 1);
    const QString chosen = codes_.options().last().address;
    // Switching the cloud off takes away the first entry and switching it on puts it back. With a
    // cloud and one venue entry the selected index goes from 1 to 0 and to 1 again, while the
    // address stays the same.
    for (const bool cloud : {false, true}) {
        async::wait(booth_.config.change([cloud](Settings &settings) { settings.vendorCloudEnabled = cloud; }));
        EXPECT_TRUE(waitFor([&] { return hasCloud() == cloud; }));
        EXPECT_EQ(codes_.options().value(codes_.selected()).address, chosen);
        EXPECT_FALSE(codes_.isLasting());
    }
}

// Sets up a template with a code element, opens the event's code, has it laid out as a table card
// and orders that card as a print.
TEST_F(AlbumScreensTest, TheEventsCodeIsPrintedForTheTables) {
    async::wait(templates_.ensureLoaded());
    // The profile comes first, since the template refers to it by its id. The event in turn lists
    // the template by id, and the address in the printed code names it again.
    const PrinterProfile profile = async::wait(profiles_.create("桌卡", "mac_cups:DS620", "DS620"));
    Template design;
    design.id = "tpl-table";
    design.name = "桌卡";
    design.printerProfileIds = {profile.id};
    design.elements = {{.id = "photo", .y = 0.2, .w = 0.9},
                       {.id = "code", .type = ElementType::Qr, .y = 0.65, .w = 0.9, .h = 0.6}};
    // The library is loaded before it is changed, so that the design is added to what is there.
    async::wait(templates_.change([&](TemplateLibrary &library) { library.keep(design); }));
    const QString event = booth_.add("王小明 & 李小红 婚礼").id;
    async::wait(booth_.events.edit(event, [](Event &event) { event.templateIds = {"tpl-table"}; }));

    QQuickView view;
    open(view, "Cloud/codes/AlbumQrLayer", codes_, {1280, 1000});
    async::detach(&codes_, codes_.showEvent(event), [](const Problem &) {});
    ASSERT_TRUE(page::click(view, "albumCodePrint"));
    // The dialog for the card opens before its picture is done, so both the card and its readiness
    // are waited for.
    ASSERT_TRUE(waitFor([this] { return codes_.card() && codes_.card()->isReady(); }));
    ASSERT_TRUE(page::placeOf(view, "eventCodeOrder"));
    EXPECT_TRUE(page::savePicture(view, "event_code_card"));
    // Decodes the picture meant for the printer and not the preview on the screen, which proves
    // that the code stays readable inside the design.
    ASSERT_TRUE(codes_.card()->picture().value<QImage>().save("event_code_print.png"));
    // The scanned link opens the album ready for a guest's own upload, with this template and one
    // copy already chosen.
    EXPECT_EQ(readCode("event_code_print"),
              "https://photos.example/a/" + event + "?guestUpload=1&templateId=tpl-table&printCount=1");
    ASSERT_TRUE(page::click(view, "eventCodeOrder"));
    ASSERT_TRUE(waitFor([this] { return booth_.history.history().records().size() == 1; }));
    EXPECT_EQ(booth_.history.history().records().front()->eventId, event);
    EXPECT_EQ(booth_.history.history().records().front()->templateId, design.id); // it may be a strip
    // The card closes itself after the order has been taken.
    EXPECT_TRUE(waitFor([this] { return !codes_.card(); }));
}

// Goes through one operator's session on a single model: switch on, look at the album in several
// window sizes, remove and add photos, and open a blessing's code from a menu.
TEST_F(AlbumScreensTest, TheOperatorRunsTheAlbum) {
    CloudAlbumServiceModel model(services_);
    {
        // The block ends the view before the next one opens on the same model.
        QQuickView view;
        open(view, "Cloud/album_page/CloudAlbumServicePage", model);
        EXPECT_TRUE(page::savePicture(view, "album_page_new"));
        ASSERT_TRUE(page::click(view, "albumSwitch"));
        ASSERT_TRUE(waitFor([&] { return model.isRunning(); }));
        for (const char *name : {"张伟 & 刘洋 婚礼", "公司年会"})
            guestOf(booth_.add(name), 3);
        ASSERT_TRUE(allGoUp());
        // Two events with three photos each make six. The counts come from the album service, so
        // they may arrive later than the uploads.
        ASSERT_TRUE(waitFor([&] { return model.eventCount() == 2 && model.property("photoCount") == 6; }));
        // Lets the events still queued run once, so that the page shows the new numbers before its
        // picture is taken.
        QTest::qWait(0);
        EXPECT_TRUE(page::savePicture(view, "album_page"));
    }
    for (const QSize size : {QSize(1920, 1080), QSize(1080, 1920)}) {
        QQuickView view;
        open(view, "Cloud/album_page/CloudAlbumServicePage", model, size);
        EXPECT_TRUE(page::savePicture(view, QStringLiteral("album_page_%1").arg(size.width())));
    }
    QQuickView view;
    open(view, "Cloud/album_page/CloudAlbumServicePage", model, {1280, 2400});
    EXPECT_TRUE(page::savePicture(view, "album_page_whole"));

    ASSERT_TRUE(page::click(view, "albumEvent0Open"));
    ASSERT_TRUE(waitFor([&] { return model.album() && model.album()->count() == 3; }));
    // The file name is also part of the item's object name, so it serves to click the photo here
    // and to find its files below.
    const QString name = model.album()->data(model.album()->index(0), Qt::UserRole).toString();
    ASSERT_TRUE(page::click(view, "file-" + name));
    EXPECT_EQ(model.album()->chosen(), 1);
    EXPECT_TRUE(page::savePicture(view, "album_sheet"));
    // The search goes through the whole temporary folder and so meets every copy of the photo,
    // wherever the services put one.
    QDirIterator photos(folder_.path(), {name}, QDir::Files, QDirIterator::Subdirectories);
    while (photos.hasNext()) { // what belongs to it can't be removed
        const QString record = photoInfoFile(photos.next());
        // A folder with something inside takes the place of the record, and removing a file fails
        // on it. The photo itself must still go, and the notice must name the path that stayed
        // behind.
        QFile::remove(record);
        QDir().mkpath(record + "/in the way");
    }
    ASSERT_TRUE(page::click(view, "removePhotos"));
    ASSERT_TRUE(page::placeOf(view, "dialogConfirm"));
    EXPECT_TRUE(page::savePicture(view, "album_remove_question"));
    ASSERT_TRUE(page::click(view, "dialogConfirm"));
    ASSERT_TRUE(waitFor([&] { return model.album()->count() == 2; }));
    // Removed photos must not stay in the selection, or the next removal would start with a count
    // that is off by one.
    EXPECT_EQ(model.album()->chosen(), 0);
    EXPECT_TRUE(waitFor([&] { return notices_.text().contains("/.photo-info/"); })) << notices_.text().toStdString();
    // The folder is the test's own and not an event's, so the file reaches the album only by being
    // copied in.
    replaceFile(folder_.filePath("added.jpg"), picture("red"));
    model.album()->add({folder_.filePath("added.jpg")});
    EXPECT_TRUE(waitFor([&] { return model.album()->count() == 3; }));
    ASSERT_TRUE(page::click(view, "closeAlbum"));

    ASSERT_TRUE(page::click(view, "albumEvent0More"));
    EXPECT_TRUE(page::savePicture(view, "album_event_menu"));
    // The menu was opened for the first row, and this is the event it belongs to. The other event
    // then moves to the top, and the menu must still act for the one that was asked for.
    const QString asked = model.events().first().name;
    guestOf(*booth_.events.find(model.events().last().event.event.eventId)); // comes to the top, under the open menu
    async::wait(album_.rescan());
    // Only when the order has really changed does the next click show that the menu goes by event
    // and not by row.
    ASSERT_TRUE(waitFor([&] { return model.events().first().name != asked; }));
    ASSERT_TRUE(page::click(view, "albumEventBlessings"));
    // The guest address is fetched from the server, so the dialog's model exists before its code
    // does.
    ASSERT_TRUE(waitFor([&] { return model.blessingCode() && !model.blessingCode()->guestUrl().isEmpty(); }));
    EXPECT_EQ(model.blessingCode()->eventName(), asked);
    ASSERT_TRUE(page::placeOf(view, "blessingDialogCode"));
    EXPECT_EQ(cues_, QStringList("videoQrcode"));
    EXPECT_TRUE(page::savePicture(view, "blessing_code"));
    EXPECT_TRUE(readCode("blessing_code").contains(model.blessingCode()->guestUrl())); // beside the album's, behind it
}

TEST_F(AlbumScreensTest, TheOperatorReadsWhichPhotosStayOut) {
    guestOf(booth_.add("婚礼"));
    // The model is built on what the service already knows, so the scan comes first.
    async::wait(album_.rescan());
    CloudAlbumServiceModel model(services_);
    ASSERT_TRUE(waitFor([&] { return model.eventCount() == 1; }));
    model.openAlbum(model.events().first());
    const QString photo = folder_.filePath("IMG_1.jpg");
    replaceFile(photo, picture("green"));
    // IMG_2.jpg was never written. One photo of two gets in, and the single notice has to say
    // both: how many were added at its start and which file was left out at its end.
    model.album()->add({photo, folder_.filePath("IMG_2.jpg")}); // the card has gone meanwhile
    ASSERT_TRUE(waitFor([&] { return !notices_.text().isEmpty(); }));
    const QString told = notices_.text(), added = locale_.text("album_added", {{"count", 1}});
    EXPECT_TRUE(told.startsWith(added) && told.endsWith("IMG_2.jpg")) << told.toStdString();
}

// A guest wants it gone: nobody finds it in the gallery, and no copy comes out any more.
TEST_F(AlbumScreensTest, ADeletedPrintLeavesTheGalleryAndThePrinters) {
    const Event event = booth_.add("婚礼");
    // Saves a finished print for a group and returns its path. An empty variant is the plain
    // print, and "ai" is the styled one beside it.
    const auto keep = [&](const PhotoGroup &group, const QByteArray &jpeg, const QString &variant = {}) {
        return async::wait(composites_.save(
            {.content = jpeg, .eventId = event.id, .folder = group.folder, .batch = group.batch, .variant = variant}));
    };
    // Orders on a printer that can't be reached, so the record stays open and the removal has
    // something to cancel. The file is handed over as a finished future, since the print is
    // already on disk. Returns the key of the record.
    const auto order = [&](const QString &print) {
        PrintRequest request;
        request.image = readFile(print);
        request.profiles = {PrinterProfile{.id = "unplugged", .printerId = "mac_cups:unplugged"}};
        request.eventId = event.id;
        request.file = QtFuture::makeReadyFuture(print);
        return async::wait(printing_.submitPrint(request)).records.value(0);
    };
    const PhotoGroup guest = booth_.guest(event), other = booth_.guest(event);
    // The archive keeps its own finished photo for each guest beside the print in composites_. The
    // album still shows one entry for each guest, which is why it counts two further down.
    for (const PhotoGroup &group : {guest, other})
        async::wait(booth_.archive.save(group, {.content = picture("green"), .kind = PhotoKind::Composed}));
    const QString print = keep(guest, picture("green")), styled = keep(guest, picture("blue"), "ai"),
                  others = keep(other, picture("green"));
    const QString unwanted = order(print), wanted = order(others);
    // Both came out before, and so did a photographer's, whose records name no file.
    const auto printed = [&](const QString &name, const QString &file, const QString &printOfPhoto = {}) {
        PrintJob job;
        job.id = job.recordId = name;
        job.eventId = event.id;
        job.photoId = printOfPhoto.isEmpty() ? name : numberOfPrint(printOfPhoto)->id;
        job.photoFile = file;
        job.createdAt = QDateTime::currentDateTime();
        job.srcAsset = async::wait(booth_.history.saveSource(name, picture("green")));
        async::wait(booth_.history.add(job));
        return name;
    };
    const QString done = printed("done", print), unnamed = printed("unnamed", {}, print),
                  kept = printed("kept", others);
    // Others learn of a removed print through this signal, so its first path must be the one that
    // was deleted.
    QStringList told;
    QObject::connect(&composites_, &CompositeStore::compositeRemoved,
                     [&](const QString &, const QString &path) { told << path; });

    async::wait(album_.rescan());
    CloudAlbumServiceModel model(services_);
    ASSERT_TRUE(waitFor([&] { return model.eventCount() == 1; }));
    model.openAlbum(model.events().first());
    EventAlbumModel &album = *model.album();
    ASSERT_TRUE(waitFor([&] { return album.count() == 2; }));
    // The entries are in the order of their file names, and which group gets the smaller one isn't
    // fixed here. The names decide whether the guest's print is entry 0 or 1.
    album.tap(QFileInfo(print).fileName() < QFileInfo(others).fileName() ? 0 : 1);
    album.removeChosen();
    // The entry leaves the list before all the work is done, so the busy flag has to fall too
    // before files and records are checked.
    ASSERT_TRUE(waitFor([&] { return album.count() == 1 && !album.property("busy").toBool(); }));
    // Sorted, because the store's answer is compared in order. The styled print of the same guest
    // is still in it: only the plain one was chosen.
    QStringList left{styled, others};
    left.sort();
    EXPECT_EQ(async::wait(composites_.compositesOf(event.id)), left);
    EXPECT_EQ(told.value(0), print);
    // What was written beside the print has to go as well, namely the note of its group and its
    // photo record.
    EXPECT_FALSE(QFile::exists(print + ".groupdir") || QFile::exists(photoInfoFile(print)));
    const PrintHistory &history = booth_.history.history();
    // An order still waiting for the removed print is cancelled, while the other guest's order on
    // the same printer stays open.
    EXPECT_EQ(history.byKey(unwanted)->status, PrintJobStatus::Cancelled);
    EXPECT_FALSE(history.byKey(wanted)->isOver());
    // Two printed records and the cancelled one lose their stored source, so a reprint has nothing
    // to print from and throws.
    for (const QString &key : {done, unnamed, unwanted}) {
        EXPECT_EQ(history.byKey(key)->srcAsset, "");
        EXPECT_THROW(async::wait(printing_.reprint(key)), Problem);
    }
    for (const QString &key : {kept, wanted})
        EXPECT_TRUE(canPrintFrom(booth_.history, *history.byKey(key)));
    // Copies that came out still count after their picture is gone: done, unnamed and kept make
    // three. The waiting order and the cancelled one printed nothing.
    EXPECT_EQ(history.printedCopies(event.id), 3);

    // The print in an AI style stays without the photos that were painted for it. When it goes, the plain one stays.
    const QString plain = printed("plain", {}, others), painted = keep(other, picture("blue"), "ai"),
                  orderOfPainted = order(painted);
    // Two kinds for two guests add four entries to the one plain print that is left, hence the
    // five below.
    for (const PhotoGroup &group : {guest, other})
        for (PhotoKind kind : {PhotoKind::AiStyle, PhotoKind::AiComposed})
            async::wait(booth_.archive.save(group, {.content = picture("blue"), .kind = kind}));
    album.refresh();
    ASSERT_TRUE(waitFor([&] { return album.count() == 5; }));
    // Taps are by index, so both are made before the removal shifts the entries. The expected
    // count is taken beforehand for the same reason.
    const auto remove = [&](int first,
                            int second) { // they follow the plain print: two finished ones, two painted photos
        const int left = album.count() - 2;
        album.tap(first);
        album.tap(second);
        album.removeChosen();
        return waitFor([&] { return album.count() == left && !album.property("busy").toBool(); });
    };
    // Entries 3 and 4 are the painted photos. All three prints stay, and so does the order for the
    // painted one.
    ASSERT_TRUE(remove(3, 4));
    EXPECT_EQ(async::wait(composites_.compositesOf(event.id)).size(), 3);
    EXPECT_FALSE(history.byKey(orderOfPainted)->isOver());
    // Entries 1 and 2 are the finished AI pictures. With them go both styled prints and the open
    // order, while the plain print and its record can still be printed from.
    ASSERT_TRUE(remove(1, 2));
    EXPECT_EQ(async::wait(composites_.compositesOf(event.id)), QStringList{others});
    EXPECT_EQ(history.byKey(orderOfPainted)->status, PrintJobStatus::Cancelled);
    EXPECT_TRUE(canPrintFrom(booth_.history, *history.byKey(plain)));

    // A guest's photo also leaves the stick that was the event's folder for handing over before.
    const QTemporaryDir stick;
    async::wait(booth_.folders.notePlace(stick.path(), "/media"));
    const QString shot = async::wait(booth_.archive.save(guest, {.content = picture("red")})).path;
    // Puts a copy where the event's folder on the stick would have it. The stick was only noted as
    // a former place, and the removal must still look there.
    replaceFile(negativeOf(shot, stick.path()), picture("red"));
    album.refresh();
    ASSERT_TRUE(waitFor([&] { return album.count() == 2; }));
    // Entry 0 is the plain print that is left, so the new shot is entry 1.
    album.tap(1);
    album.removeChosen();
    ASSERT_TRUE(waitFor([&] { return album.count() == 1 && !album.property("busy").toBool(); }));
    // Nothing may be left on the stick, not even a folder that was made for the copy.
    EXPECT_TRUE(QDir(stick.path()).isEmpty());
}

// The photos were copied to a larger disk, and the former one is still there.
TEST_F(AlbumScreensTest, ADeletedPhotoIsGoneFromEveryCopyOfItsDisk) {
    // All uploads finish before the disk is copied, so the later numbers can't change because of
    // work still under way.
    const Event event = booth_.add("婚礼");
    const PhotoGroup guest = guestOf(event, 3);
    ASSERT_TRUE(allGoUp());
    const QString former = booth_.folder + "/photos", larger = booth_.folder + "/larger";
    // A full copy with times and records makes the two trees alike. After that the larger one
    // becomes the main folder and the former one stays readable.
    ASSERT_EQ(QProcess::execute("cp", {"-a", former, larger}), 0);
    ASSERT_TRUE(async::wait(booth_.folders.setMainRoot(larger)));
    async::wait(album_.rescan());
    CloudAlbumServiceModel model(services_);
    ASSERT_TRUE(waitFor([&] { return model.eventCount() == 1; }));
    model.openAlbum(model.events().first());
    EventAlbumModel &album = *model.album();
    ASSERT_TRUE(waitFor([&] { return album.count() == 3; }));
    album.tap(0);
    album.removeChosen();
    ASSERT_TRUE(waitFor([&] { return album.count() == 2 && !album.property("busy").toBool(); }));
    // One of three was removed, and each disk must hold the other two. A copy left on the former
    // disk could be found again later.
    for (const QString &disk : {former, larger})
        EXPECT_EQ(photosIn(disk + "/婚礼", {PhotoKind::Beauty}).size(), 2);

    // The backfill looks for photos that were missed. It must neither bring the removed one back
    // nor upload anything again, so the album stays at two and the uploads at three.
    async::wait(booth_.backfill.run());
    EXPECT_EQ(async::wait(album_.countPhotos(event.id)), 2);
    EXPECT_EQ(booth_.uploads.count(UploadStatus::Success), 3) << "the cloud keeps it";
    // The server is shared by the whole suite, so only keys with this guest's batch are counted.
    EXPECT_EQ(photosIn(*server_).keys().filter(guest.batch).size(), 3);
}

// Breaks the server in several ways and reads from the page's model what the operator is told,
// then mends it and checks that the message goes.
TEST_F(AlbumScreensTest, TheOperatorReadsWhatWaitsAndWhy) {
    VendorCloudModel model(cloud_);
    const Event event = booth_.add("王小明 婚礼");
    const PhotoGroup group = guestOf(event);
    ASSERT_TRUE(allGoUp());
    // The fault lasts for 100 requests, far more than the retries here need, so only heal() ends
    // it in practice.
    server_->fault("/api/oss/presign", "403", 100);
    booth_.shoot(group, picture("blue"), 2);
    // Whether the upload ends up paused or failed doesn't matter here, as long as it is counted
    // once.
    ASSERT_TRUE(waitFor([&] { return model.paused() + model.failed() == 1; }));
    QQuickView view;
    open(view, "Cloud/vendor_cloud/CloudLiveCard", model, {900, 800});
    EXPECT_TRUE(page::savePicture(view, "cloud_live"));
    const QString reason = model.property("reasons").toStringList().value(0);
    // The reason names the event and the status, but not the internal path of the request, which
    // would mean nothing to an operator.
    EXPECT_TRUE(reason.startsWith("王小明 婚礼：") && reason.contains("status 403") && !reason.contains("presign"))
        << reason.toStdString();
    server_->heal();
    // The server works again, but the stopped upload is started by hand through the button.
    ASSERT_TRUE(page::click(view, "retryUploads"));
    EXPECT_TRUE(allGoUp());
    ASSERT_TRUE(page::click(view, "testConnection"));
    EXPECT_TRUE(waitFor([&] { return notices_.text().startsWith("✅"); })) << notices_.text().toStdString();

    // Its data has moved to another computer.
    server_->fault("/api/oss/presign", "silence", 100);
    // Five new photos have to wait, because the server gives no answer to the request that comes
    // before each upload.
    for (int photo = 3; photo <= 7; ++photo)
        booth_.shoot(group, picture("red"), photo);
    server_->fault("/api/machines/heartbeat", "403");
    // The refused heartbeat is what tells the booth that its sign-in no longer holds. The page
    // must then ask for a new one.
    async::wait(booth_.machine.heartbeat());
    const auto saysToSignIn = [&] { return model.property("reasons").toStringList().join(' ').contains("重新登录"); };
    EXPECT_TRUE(waitFor(saysToSignIn));
    // The next heartbeat gets through while the uploads still hang. The call to sign in must
    // vanish with it and not only when the uploads move.
    async::wait(booth_.machine.heartbeat());
    EXPECT_FALSE(saysToSignIn());
    server_->heal();

    // With both kinds off nothing goes to the live page although the cloud is on, and that is what
    // the warning stands for.
    model.chooseKind("beauty", false);
    model.chooseKind("composed", false);
    EXPECT_TRUE(waitFor([&] { return !model.chosenKinds().contains("composed"); }));
    EXPECT_TRUE(page::placeOf(view, "liveWarning"));
    ASSERT_TRUE(page::click(view, "cloudOn"));
    EXPECT_TRUE(waitFor([&] { return !model.isOn(); }));
}

// Opens the list of albums on the server, goes into the test's own one, removes a photo, adds one
// and leaves while the album is being read.
TEST_F(AlbumScreensTest, TheStoresAlbumsAreSortedOut) {
    const Event event = booth_.add("陈晨 婚礼"); // other tests have left theirs
    guestOf(event, 2);
    ASSERT_TRUE(allGoUp());
    VendorCloudModel model(cloud_);
    QQuickView view;
    open(view, "Cloud/vendor_cloud/VendorCloudSection", model);
    ASSERT_TRUE(page::click(view, "openWorkspace"));
    WorkspaceAlbumModel &browser = *model.browser();
    ASSERT_TRUE(waitFor([&] { return !browser.albums().isEmpty(); }));
    EXPECT_TRUE(page::savePicture(view, "workspace_albums"));
    const QList<WorkspaceAlbumRow> albums = browser.albums();
    // The list holds albums of other tests, so the row is found by the event's name. Its index is
    // needed to click it, as the items are numbered.
    const auto own =
        std::find_if(albums.begin(), albums.end(), [&](const auto &row) { return row.name == event.name; });
    ASSERT_TRUE(page::click(view, QStringLiteral("workspaceAlbum%1").arg(own - albums.begin())));
    ASSERT_TRUE(waitFor([&] { return browser.count() == 2; }));
    // The picture's address arrives after the entry itself. Waiting for it puts the photo and not
    // an empty frame into the saved page.
    ASSERT_TRUE(waitFor([&] { return !browser.data(browser.index(0), Qt::UserRole + 3).toUrl().isEmpty(); }));
    browser.tap(0);
    EXPECT_TRUE(page::savePicture(view, "workspace_album"));
    ASSERT_TRUE(page::click(view, "removePhotos"));
    ASSERT_TRUE(page::click(view, "dialogConfirm"));
    ASSERT_TRUE(waitFor([&] { return browser.count() == 1; }));

    replaceFile(folder_.filePath("small.jpg"), picture("red"));
    // The limit is tried with one byte too many: 5 << 20 is 5242880, so the file has 5242881
    // bytes. Only the small one gets in, which takes the count from one to two, and the notice
    // names the limit.
    replaceFile(folder_.filePath("large.jpg"), QByteArray((5 << 20) + 1, 'x'));
    browser.add({folder_.filePath("small.jpg"), folder_.filePath("large.jpg")});
    EXPECT_TRUE(waitFor([&] { return browser.count() == 2; }));
    EXPECT_TRUE(notices_.text().contains("5 MB")) << notices_.text().toStdString();
    // Adding nothing still has the album read again. The answer comes after the operator went back
    // to the list and must not open the album once more.
    browser.add({});
    browser.showList(); // while it is read anew
    EXPECT_TRUE(waitFor([&] { return !browser.property("busy").toBool(); }));
    EXPECT_FALSE(browser.isOpen());
}
