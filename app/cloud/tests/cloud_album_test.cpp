/*
 * Tests the cloud album from its index up to real sockets: AlbumIndex decides which folder, event
 * or session a name stands for, AlbumAccess decides what each door may open, AlbumSite makes the
 * answers, and CloudAlbum serves them on a port. The early tests use made-up paths and need no
 * disk, while the later ones save photos in temporary folders and ask over HTTP. A question that
 * runs through them is what differs between the venue's door and the internet's. The last tests
 * run a tunnel program from the testing folder, which leads from outside to the album.
 */
#include "cloud/album/album_zip.h"
#include "cloud/tests/album_booth.h"
#include "testing/wait.h"

#include <QJsonDocument>
#include <QProcess>
#include <QRegularExpression>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <random>

namespace {

// Two weddings, one of them of today, and a session as an older release kept it.
AlbumIndex twoWeddings() {
    // Every folder gets the same file names, so a photo found in the wrong folder shows only in
    // its path. H001 exists both as a composed and as an AI picture.
    const auto photos = [](const QString &folder) {
        return QList<FoundPhoto>{{folder + "/合成图/H001.jpg", PhotoKind::Composed},
                                 {folder + "/AI合成图/H001.jpg", PhotoKind::AiComposed},
                                 {folder + "/原图/D001.jpg", PhotoKind::Original},
                                 {folder + "/原图/D002.heic", PhotoKind::Original}};
    };
    const QDateTime today = QDateTime::currentDateTime();
    // The last field holds the sessions. The third folder has neither an event nor a session and
    // can be found by its own name only.
    return AlbumIndex({{"/photos/Anna", today, {"evt-1", "Anna"}, photos("/photos/Anna"), {"20260101_120000"}},
                       {"/photos/Bea", today.addDays(-1), {"evt-2", "Bea"}, photos("/photos/Bea"), {"20251231_120000"}},
                       {"/photos/20200101_120000", today.addYears(-5), {}, photos("/photos/20200101_120000"), {}}});
}

// A real picture, since thumbnails are made by decoding it.
QByteArray jpeg(QSize size, QColor colour) {
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(colour);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    picture.save(&file, "JPG");
    return file.data();
}

} // namespace

TEST(AlbumAccess, OpensWhatIsSharedAndNothingElse) {
    const AlbumIndex index = twoWeddings();
    const AlbumAccess access;
    // The statuses expected for one address at the two doors.
    struct Case {
        const char *address;
        int inVenue, fromOutside;
    };
    // An event's id opens its shared photos at both doors, alone or with a session after "~". A
    // folder's name or a bare session opens them in the venue only and looks unknown from outside.
    // Kinds that are not shared, and names that are empty or begin with dots, give 403. An address
    // that does not split into three parts, or that hides a slash as %2F, gives 400.
    const Case photos[] = {
        {"evt-1/composed/H001.jpg", 200, 200},
        {"evt-1/aicomposed/H001.jpg", 200, 200},
        {"evt-2/composed/H001.jpg", 200, 200}, // whoever knows the id was given it
        {"Anna/composed/H001.jpg", 200, 404},
        {"Bea/composed/H001.jpg", 200, 404},
        {"20260101_120000/composed/H001.jpg", 200, 404},
        {"20251231_120000/composed/H001.jpg", 200, 404},
        {"evt-2~20251231_120000/composed/H001.jpg", 200, 200},
        {"20200101_120000/composed/H001.jpg", 200, 404},
        {"evt-1/original/D001.jpg", 403, 403},
        {"evt-1/composed/H002.jpg", 404, 404},
        {"evt-3/composed/H001.jpg", 404, 404},
        {"evt-1/secret/H001.jpg", 403, 403},
        {"../composed/H001.jpg", 403, 403},
        {"evt-1/composed/..H001.jpg", 403, 403},
        {"evt-1/composed/", 403, 403},
        {"evt-1/composed/a/b", 400, 400},
        {"evt-1%2Fx/composed/H001.jpg", 400, 400},
        {"evt-1/composed/%2e%2e%2f%2e%2e%2fetc%2fpasswd", 400, 400},
    };
    for (const Case &each : photos) {
        EXPECT_EQ(access.photo(index, AlbumDoor::Venue, each.address).status, each.inVenue) << each.address;
        EXPECT_EQ(access.photo(index, AlbumDoor::Internet, each.address).status, each.fromOutside) << each.address;
    }
    // The flag opens the originals, yet a HEIC file stays 404 even then.
    EXPECT_EQ((AlbumAccess{true}).photo(index, AlbumDoor::Venue, "evt-1/original/D001.jpg").photo.path,
              "/photos/Anna/原图/D001.jpg");
    EXPECT_EQ((AlbumAccess{true}).photo(index, AlbumDoor::Venue, "evt-1/original/D002.heic").status, 404);
    // A place is a single part. "%2e" is judged after decoding, as a dot, and refused like "..".
    const Case places[] = {{"evt-2", 200, 200}, {"Bea", 200, 404}, {"..", 400, 400}, {"", 400, 400}, {"%2e", 400, 400}};
    for (const Case &each : places) {
        EXPECT_EQ(access.place(index, AlbumDoor::Venue, each.address).status, each.inVenue) << each.address;
        EXPECT_EQ(access.place(index, AlbumDoor::Internet, each.address).status, each.fromOutside) << each.address;
    }
}

TEST(AlbumAccess, NoMixtureOfAddressesLeadsElsewhere) {
    const AlbumIndex index = twoWeddings();
    const AlbumAccess access;
    // Good and bad parts are mixed. "composed" and "H001.jpg" stand twice in their lists, so that
    // enough addresses come out right.
    const QByteArrayList places{"evt-1", "evt-2", "Bea", "Anna~", "evt-2~20251231_120000", "20251231_120000", "..", ""};
    const QByteArrayList kinds{"composed", "composed", "original", "原图", "%63omposed", "..", ""};
    const QByteArrayList names{"H001.jpg", "H001.jpg", "D001.jpg", "%2e%2e", "H001.jpg%00", "*"};
    const QByteArrayList odd{"/", "%2f", "..", "%00", "\\", "%E5", "%", "~", "?a=b", "%252f", "/../"};
    // With a fixed seed and plain remainders instead of a distribution, a failing address comes
    // again in the next run.
    std::mt19937 random(20);
    const auto oneOf = [&](const QByteArrayList &list) { return list[qsizetype(random() % list.size())]; };
    int opened = 0;
    for (int i = 0; i < 100'000; ++i) {
        QByteArray address = oneOf(places) + "/" + oneOf(kinds) + "/" + oneOf(names);
        // Up to two odd pieces go in at any position, the very end included.
        for (int changes = int(random() % 3); changes > 0; --changes)
            address.insert(qsizetype(random() % (address.size() + 1)), oneOf(odd));
        const auto found = access.photo(index, AlbumDoor::Internet, address);
        if (found.status != 200) continue;
        ++opened;
        // Whatever the address looks like, from outside it may open only the composed photo, and
        // the address given back must name the event whose folder it lies in.
        EXPECT_TRUE(found.photo.path.endsWith("/合成图/H001.jpg")) << address.constData();
        const QString event = found.photo.path.startsWith("/photos/Anna/") ? "evt-1" : "evt-2";
        EXPECT_TRUE(found.address.contains(event)) << address.constData();
    }
    // Without this the test would also pass if every address were refused.
    EXPECT_GT(opened, 0);
}

TEST(AlbumIndex, NoEventAnswersToTheNameOfTwoFolders) {
    AlbumIndex index = twoWeddings();
    EXPECT_EQ(index.find("Anna")->event->event.eventId, "evt-1");
    // Now two events are called Anna. The bare name finds neither, the first one answers to "Anna
    // 1", and the new one can still be reached by its session.
    index.add({"evt-9", "Anna"}, "/other disk/Anna", "20260102_120000",
              {"/other disk/Anna/合成图/H001.jpg", PhotoKind::Composed});
    EXPECT_FALSE(index.find("Anna"));
    EXPECT_EQ(index.find("Anna 1")->event->event.eventId, "evt-1");
    EXPECT_EQ(index.find("20260102_120000")->event->event.eventId, "evt-9");

    AlbumIndex next; // the disk was pulled
    // Only what lies under the given disk is taken over into the empty index. One Anna is left, so
    // the bare name works again.
    next.keep(index, "/other disk");
    EXPECT_EQ(next.events().size(), 1);
    EXPECT_EQ(next.find("Anna")->event->event.eventId, "evt-9");
}

// The photo folder was copied to a larger disk, and the former one is still there.
TEST(AlbumIndex, ShowsTheFirstPhotoOfANameUntilTheBoothSavesIt) {
    // Event, session and file name are the same on both disks, so only the path tells which copy
    // is shown.
    const EventManifest wedding{"evt-1", "Anna"};
    const auto photo = [](const QString &disk) {
        return FoundPhoto{disk + "/Anna/合成图/D0001.jpg", PhotoKind::Composed};
    };
    const auto folder = [&](const QString &disk) {
        return AlbumFolder{disk + "/Anna", QDateTime::currentDateTime(), wedding, {photo(disk)}, {"20260101_120000"}};
    };
    const auto shown = [](const AlbumIndex &in) { return in.events().value(0).photos.value(PhotoKind::Composed); };
    const auto only = [&](const QString &disk) { return QMap<QString, QString>{{"D0001.jpg", photo(disk).path}}; };
    // The folder named first wins, and the two copies count as one photo.
    AlbumIndex index({folder("/new"), folder("/old")});
    EXPECT_EQ(shown(index), only("/new"));
    // A photo the booth has just saved takes the place of the one shown under its name, wherever
    // it lies.
    index.add(wedding, "/old/Anna", "20260101_120000", photo("/old"));
    EXPECT_EQ(shown(index), only("/old"));
    // The copy on the new disk is no longer the one shown, so removing it must not take away the
    // other.
    index.remove(wedding, photo("/new"));
    EXPECT_EQ(shown(index), only("/old"));

    AlbumIndex next; // the disk was pulled
    next.keep(index, "/old");
    EXPECT_EQ(shown(next), only("/old"));
    // The session is taken over along with the photos.
    EXPECT_TRUE(next.find("20260101_120000"));
}

// Whoever has read the list in the venue must not get into a party from home, for ever.
TEST(AlbumSite, ItsListOpensNothingFromOutsideAfterTheParty) {
    const QDateTime today = QDateTime::currentDateTime();
    // Four of the five parties bear the same name, and all have a photo of the same name, so only
    // the address can keep them apart.
    const auto party = [&](const QString &folder, const QString &id) {
        const QList<FoundPhoto> photos{{"/photos/" + folder + "/合成图/H001.jpg", PhotoKind::Composed}};
        return AlbumFolder{"/photos/" + folder, today, {id, "Anna"}, photos, {}};
    };
    // A folder whose name was taken ends with the event's id, and one whose event has no name of its own is called so.
    const AlbumIndex index({party("Anna", "evt-1"), party("Anna_evt-2", "evt-2"), party("evt-3", "evt-3"),
                            party("../other disk/Anna", "evt-4"), party("20200101_120000", {})});
    const QTemporaryDir folder;
    AlbumSite site(folder.path());
    site.show({index, {}, {}});
    const auto get = [&](AlbumDoor door, const QByteArray &path) { return site.answer(door, {path, "phone"}); };

    const QByteArray list = get(AlbumDoor::Venue, "/").body;
    // Ids open a party from outside, so the list must not contain one, not even where the folder's
    // own name does.
    EXPECT_FALSE(list.contains("evt-"));
    // The page carries its data as JSON in a script element. The dot matches no line break, so the
    // data has to stand on one line.
    static const QRegularExpression data("id=\"data\">(.*)</script>");
    const QJsonArray cards = QJsonDocument::fromJson(data.match(list).captured(1).toUtf8())["events"].toArray();
    ASSERT_EQ(cards.size(), 5);
    QSet<QByteArray> pages;
    for (const QJsonValue &card : cards) {
        const QByteArray address = card["address"].toString().toUtf8();
        const QJsonArray cover = card["cover"].toArray();
        pages << get(AlbumDoor::Venue, address).body;
        EXPECT_FALSE(get(AlbumDoor::Venue, address).body.contains("evt-")) << address.constData();
        const QByteArray photo = QUrl::toPercentEncoding(cover[0].toString()) + "/composed/H001.jpg";
        // The page, the thumbnail, the photo and the archive are all tried from outside. mid(3)
        // cuts off the leading part of the address, such as "/e/", and leaves the name.
        for (const QByteArray &read : {address, "/t/" + photo, "/p/" + photo, "/z/" + address.mid(3)})
            EXPECT_EQ(get(AlbumDoor::Internet, read).status, 404) << read.constData();
    }
    // A set keeps equal bodies once, so two parties that led to the same page would make it
    // smaller.
    EXPECT_EQ(pages.size(), 5) << "each its own";
    // Each page was opened twice in the venue. Two times the four folders with an event makes 8;
    // the folder without one and the refusals from outside do not count.
    EXPECT_EQ(site.visitCount(), 8) << "an event that is opened stands in the log";
}

// A page that a guest has saved leads to their own party, whichever runs now.
TEST(AlbumSite, TheWayBackFromOutsideLeadsToThePagesEvent) {
    const QTemporaryDir folder;
    AlbumSite site(folder.path());
    site.show({twoWeddings(), {}, {}});
    // Gives the data inside the page, so that its links can be compared without reading HTML.
    const auto shown = [&](AlbumDoor door, const QByteArray &path) {
        static const QRegularExpression data("id=\"data\">(.*)</script>");
        const QString page = site.answer(door, {path, "phone"}).body;
        return QJsonDocument::fromJson(data.match(page).captured(1).toUtf8()).object();
    };
    const QByteArray session = "/e/evt-2~"; // its photos have no session
    // From outside the way back leads to the event of the page, in the venue to the list. An
    // unknown event, or the event's own page seen from outside, has no way back.
    EXPECT_EQ(shown(AlbumDoor::Internet, session)["back"], "/a/evt-2");
    EXPECT_EQ(shown(AlbumDoor::Venue, session)["back"], "/");
    EXPECT_EQ(shown(AlbumDoor::Internet, "/e/evt-3")["back"], "");
    EXPECT_EQ(shown(AlbumDoor::Internet, "/a/evt-2")["back"], "");
    EXPECT_EQ(shown(AlbumDoor::Venue, "/e/Bea")["archive"], "Bea") << "all of it at once";
}

// Both booths count from D0001, and their folders lie side by side.
TEST(AlbumSite, AnOpenPageLeadsToNoOtherGuestsPhoto) {
    const QTemporaryDir folder;
    // Puts only the info file on the disk, which says whose photo it is. The two folders differ in
    // nothing but their path and this guest.
    const auto folderOf = [&](const QString &disk, const BatchId &guest) {
        const QString path = folder.filePath(disk + "/Anna"), photo = path + "/合成图/D0001.jpg";
        QDir().mkpath(QFileInfo(photoInfoFile(photo)).path());
        replaceFile(photoInfoFile(photo), toJson({.number = "D0001", .batch = guest}));
        return AlbumFolder{
            path, QDateTime::currentDateTime(), {"evt-1", "Anna"}, {{photo, PhotoKind::Composed}}, {guest}};
    };
    const AlbumFolder own = folderOf("own", "20260101_120000"), other = folderOf("other", "20260101_120001");
    AlbumSite site(folder.filePath("thumbnails"));
    const auto opened = [&](const QList<AlbumFolder> &folders) {
        site.show({AlbumIndex(folders), {}, {}});
        return site.answer(AlbumDoor::Venue, {"/p/evt-1~20260101_120000/composed/D0001.jpg", "phone"});
    };
    // The index shows the first D0001 it is given. If that one is the other guest's, the address,
    // which names a session, must give 404 rather than a stranger's photo.
    EXPECT_EQ(opened({own, other}).file, own.photos.first().path);
    EXPECT_EQ(opened({other, own}).status, 404);
}

// Each reads all photos of a party from the disk on which new ones are being saved.
TEST(CloudAlbum, GivesOutThirtyArchivesAtATime) {
    QTemporaryDir folder;
    AlbumBooth booth(folder.path());
    const Event wedding = booth.add("Anna");
    const SavedPhoto print = booth.save(booth.start(wedding), "a", PhotoKind::Composed);
    // 30 MB that nobody reads cannot vanish into the buffers of the connection, so each archive
    // stays under way.
    QFile::resize(print.path, 30 << 20); // more than the lines hold
    async::wait(booth.album.start());
    // The sockets are kept, because destroying one would end its download and free a place.
    std::vector<std::unique_ptr<QTcpSocket>> phones;
    const auto ask = [&] {
        phones.push_back(std::make_unique<QTcpSocket>());
        QTcpSocket &phone = *phones.back();
        // The phone takes no more than 1000 bytes until somebody reads, which holds the sender
        // back.
        phone.setReadBufferSize(1000);
        phone.connectToHost("127.0.0.1", quint16(booth.album.port()));
        phone.write("GET /z/" + wedding.id.toUtf8() + " HTTP/1.1\r\nHost: booth\r\n\r\n");
        // Waits for the status line. waitForReadyRead runs no event loop of this thread, so the
        // answer has to come from another one. If the connection breaks or the time runs out, the
        // line stays empty.
        while (!phone.canReadLine() && phone.waitForReadyRead(60'000)) {
        }
        return phone.readLine().trimmed();
    };
    for (int i = 0; i < 30; ++i)
        EXPECT_EQ(ask(), "HTTP/1.1 200 OK");
    // The thirty-first is turned away and told when to come again.
    const HttpAnswer refused = booth.get("/z/" + wedding.id);
    EXPECT_EQ(refused.status, 503);
    EXPECT_FALSE(refused.header("Retry-After").isEmpty());
    // On Linux each open file of the process is a link in this folder. The links lead to the real
    // path, hence the canonical one for comparison.
    const auto handles = [file = QFileInfo(print.path).canonicalFilePath()] {
        QList<int> open;
        for (const QFileInfo &handle : QDir("/proc/self/fd").entryInfoList(QDir::Files | QDir::System))
            if (handle.symLinkTarget() == file) open << handle.fileName().toInt();
        return open;
    };
    // The status line can arrive before the photo has been opened, so the count is waited for.
    ASSERT_TRUE(waitFor([&] { return handles().size() == 30; }));
    for (const int handle : handles())
        EXPECT_GE(handle, 1024) << "the booth needs those below";
    phones.clear(); // and the next one gets it
    QByteArray answer;
    // Closing the sockets frees the places only after the server has noticed, so a refusal or two
    // may come first.
    while (answer != "HTTP/1.1 200 OK")
        answer = ask();
}

TEST(AlbumZip, IsWholeWhateverBecomesOfThePhotos) {
    QTemporaryDir folder;
    QList<AlbumZip::Entry> entries;
    // Size and letter tell the files apart: the first is empty, the second has a million times
    // "b", and so on.
    for (int i = 0; i < 5; ++i) {
        entries << AlbumZip::Entry{QString("composed_%1.jpg").arg(i), folder.filePath(QString::number(i))};
        QFile file(entries.last().path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(QByteArray(i * 1'000'000, char('a' + i)));
    }
    entries << AlbumZip::Entry{"never.jpg", folder.filePath("never")};
    AlbumZip zip(entries);
    // The file that never existed is left out from the start. The one removed below is lost only
    // after the size has been fixed.
    EXPECT_EQ(zip.count(), 5);
    QFile::remove(entries[3].path); // once somebody loads it

    QFile file(folder.filePath("all.zip"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    QByteArray piece(100'000, '\0');
    for (qint64 left = zip.size(); left > 0;) {
        const qint64 bytes = zip.read(piece.data(), std::min<qint64>(left, piece.size()));
        // Even where the removed photo would stand, the archive must keep giving bytes, since its
        // length was already promised.
        ASSERT_GT(bytes, 0) << left;
        file.write(piece.constData(), bytes);
        left -= bytes;
    }
    EXPECT_EQ(zip.read(piece.data(), piece.size()), -1) << "its length was known before";
    file.close();
    QProcess python;
    // Python's zipfile serves as an independent reader. testzip() returns None when all checksums
    // are right. composed_3 is missing from the list, although the archive has the length
    // announced before.
    python.start("/usr/bin/python3",
                 {"-c",
                  "import sys, zipfile\n"
                  "zip = zipfile.ZipFile(sys.argv[1])\n"
                  "print(zip.testzip(), [(i.filename, i.file_size, zip.read(i)[:1]) for i in zip.infolist()])",
                  file.fileName()});
    ASSERT_TRUE(python.waitForFinished());
    EXPECT_EQ(python.readAllStandardOutput().trimmed(),
              "None [('composed_0.jpg', 0, b''), ('composed_1.jpg', 1000000, b'b'), ('composed_2.jpg', 2000000, b'c'), "
              "('composed_4.jpg', 4000000, b'e')]");
}

TEST(CloudAlbum, ShowsPhonesWhatTheBoothHasShot) {
    QTemporaryDir folder;
    AlbumBooth booth(folder.path());
    // The name holds characters that mean something in HTML, and the second event stays without
    // photos.
    const Event wedding = booth.add("Anna & <Tom>"), other = booth.add("Bea");
    const PhotoGroup first = booth.start(wedding);
    const QByteArray print = jpeg({3000, 2000}, Qt::red);
    // Saved before the album starts, so this one is found by looking at the disk.
    booth.save(first, print, PhotoKind::Composed);
    async::wait(booth.album.start());
    async::wait(booth.album.rescan());

    // The second guest comes after the last scan and must appear all the same.
    const PhotoGroup second = booth.start(wedding);
    const SavedPhoto saved = booth.save(second, jpeg({1000, 2000}, Qt::blue), PhotoKind::Composed);
    booth.save(second, print); // the original
    // The event without photos is not listed, and the original does not count among the shared
    // kinds: two composed photos make 2.
    ASSERT_EQ(booth.album.events().size(), 1);
    EXPECT_EQ(booth.album.events()[0].count(booth.album.sharedKinds()), 2);

    const HttpAnswer page = booth.get("/a/" + wedding.id);
    EXPECT_EQ(page.status, 200);
    for (const PhotoGroup &group : {first, second})
        EXPECT_TRUE(page.body.contains((wedding.id + "~" + group.batch).toUtf8()))
            << "without another look at the disk";
    EXPECT_FALSE(page.body.contains("<Tom>"));
    EXPECT_EQ(booth.get("/a/" + other.id).status, 200) << "nothing yet";
    EXPECT_EQ(booth.get("/a/evt-0").status, 404);

    const QString photo = second.batch + "/composed/" + QFileInfo(saved.path).fileName();
    EXPECT_EQ(booth.get("/e/" + second.batch).status, 200);
    const HttpAnswer small = booth.get("/t/" + photo);
    // 1000 by 2000 is halved so that the longer side is 1000. The 400 by 200 picture further down
    // is smaller already and keeps its size.
    EXPECT_EQ(QImage::fromData(small.body).size(), QSize(500, 1000));
    EXPECT_EQ(small.header("Cache-Control"), "max-age=86400");
    // The photo itself goes out byte for byte, and the log names it by the address that was asked
    // for.
    EXPECT_EQ(booth.get("/p/" + photo).body, readFile(saved.path));
    EXPECT_EQ(booth.album.accessLog().first().text, photo);
    EXPECT_EQ(booth.get("/z/" + wedding.id).header("Content-Type"), "application/zip");

    // The new picture has the same address, and phones may keep a thumbnail for 86400 seconds. The
    // page has to change with the photo, or they would never ask again within that day.
    const QByteArray before = booth.get("/a/" + wedding.id).body;
    booth.save(second, jpeg({400, 200}, Qt::green), PhotoKind::Composed); // made anew
    EXPECT_NE(booth.get("/a/" + wedding.id).body, before) << "or phones would show the old one for a day";
    EXPECT_EQ(QImage::fromData(booth.get("/t/" + photo).body).size(), QSize(400, 200));

    QFile::rename(folder.filePath("photos"), folder.filePath("pulled")); // the disk with the photos
    // The page and the thumbnail do not need the photo's disk; only the full photo does.
    EXPECT_EQ(booth.get("/a/" + wedding.id).status, 200);
    EXPECT_EQ(QImage::fromData(booth.get("/t/" + photo).body).size(), QSize(400, 200));
    EXPECT_EQ(booth.get("/p/" + photo).status, 404);
    QFile::rename(folder.filePath("pulled"), folder.filePath("photos"));

    // A removed event is gone at once by its id and by its session, thumbnails included, although
    // its files are still on the disk.
    async::wait(booth.events.remove(wedding.id));
    for (const QString &gone : {"/a/" + wedding.id, "/e/" + second.batch, "/p/" + photo, "/t/" + photo})
        EXPECT_EQ(booth.get(gone).status, 404) << gone.toStdString();
}

TEST(CloudAlbum, SaysWhenItsPortIsTaken) {
    QTemporaryDir folder, otherFolder;
    AlbumBooth booth(folder.path()), other(otherFolder.path());
    async::wait(booth.album.start());
    const int port = booth.album.port();
    // The second album is given a port that is already in use before it starts.
    async::wait(other.config.change([port](Settings &settings) { settings.cloudPort = port; }));
    try {
        async::wait(other.album.start());
        // Reached only if start() throws nothing. It records a failure and is no exception, so the
        // catch below cannot hide it.
        ADD_FAILURE() << "two albums on one port";
    } catch (const Problem &problem) {
        EXPECT_EQ(problem.text(), QString("端口 %1 被占用或无网络权限，请更换端口").arg(port));
    }
    async::wait(booth.album.stop());
    // The failed attempt must not stand in the way: once the port is free, the same album starts
    // on it.
    async::wait(other.album.start());
    EXPECT_EQ(other.album.port(), port);
}

TEST(CloudAlbum, FollowsTheBoothToAnotherNetwork) {
    struct Case {
        QList<LanInterface> interfaces;
        QStringList addresses;
    };
    const Case cases[] = {
        {{{"en0", {"10.0.0.5"}}, {"utun3", {"192.168.9.2"}}}, {"10.0.0.5"}},
        {{{"docker0", {"172.17.0.1"}}, {"wlan0", {"169.254.3.4"}}}, {"172.17.0.1"}},
        {{{"eth0", {"172.32.0.1", "10.1.1.1", "172.20.1.2"}}, {"wlan0", {"192.168.1.2"}}},
         {"192.168.1.2", "172.20.1.2", "10.1.1.1", "172.32.0.1"}},
        {{}, {}},
    };
    for (const Case &each : cases)
        EXPECT_EQ(lanAddresses(each.interfaces), each.addresses);
}

TEST(PublicTunnel, LeadsFromOutsideToLinkedEventsOnly) {
    QTemporaryDir folder;
    AlbumBooth booth(folder.path());
    const Event running = booth.add("Anna");
    async::wait(booth.events.activate(running.id));
    // The album finds its tunnel program in this folder, so the one from the testing folder runs
    // instead of a real tunnel.
    QFile::link(QCoreApplication::applicationDirPath() + "/../../testing/tunnel", folder.filePath("tools"));
    // Once the tunnel is on, this file holds the address at which the test can come in from
    // outside.
    const QString entrance = folder.filePath("entrance");
    qputenv("TUNNEL_ENTRANCE", entrance.toUtf8());
    const auto comes = [&](TunnelStatus status) {
        return waitFor([&] { return booth.album.tunnelStatus() == status; });
    };
    async::wait(booth.album.startTunnel());
    // The wait above ends when the program has been started, not when the tunnel stands.
    EXPECT_EQ(booth.album.tunnelStatus(), TunnelStatus::Starting);
    ASSERT_TRUE(comes(TunnelStatus::On));
    EXPECT_EQ(booth.album.publicUrl(), "https://four-quiet-test-words.trycloudflare.com");

    HttpRequest request;
    // The public address exists only as text here, so the request goes to the entrance and reaches
    // the album as if from the internet.
    request.address = QUrl(QString::fromUtf8(readFile(entrance)) + "/");
    EXPECT_EQ(async::wait(booth.http.send(request)).status, 404) << "the address outlives the party";
    request.address.setPath("/a/" + running.id);
    EXPECT_EQ(async::wait(booth.http.send(request)).status, 200);
    EXPECT_TRUE(booth.get("/").status == 200) << "in the venue there is a list";

    booth.album.stopTunnel();
    // Stopping takes effect before the call returns, unlike starting.
    EXPECT_EQ(booth.album.tunnelStatus(), TunnelStatus::Off);
    EXPECT_TRUE(booth.album.publicUrl().isEmpty());
    // However the program fails, there must be an error with a message and no address that someone
    // could hand out.
    for (const char *fault : {"refused", "short"}) {
        qputenv("TUNNEL_FAULT", fault);
        async::wait(booth.album.startTunnel());
        EXPECT_TRUE(comes(TunnelStatus::Error));
        EXPECT_TRUE(booth.album.publicUrl().isEmpty() && !booth.album.tunnelMessage().key.isEmpty()) << fault;
    }
    // The environment belongs to the process, and later tests would inherit the fault.
    qunsetenv("TUNNEL_FAULT");
    qunsetenv("TUNNEL_ENTRANCE");
    EXPECT_EQ(booth.get("/").status, 200) << "the venue's door stays open";
}

TEST(PublicTunnel, RunsOnlyTheProgramThatIsMeant) {
    QTemporaryDir folder;
    const QString program = QCoreApplication::applicationDirPath() + "/../../testing/tunnel/cloudflared";
    // The first address only redirects, so the download has to follow it to the file.
    const HttpServer maker({{0, true}}, [program](const WebRequest &request) -> WebAnswer {
        if (request.path == "/latest") return {.status = 302, .headers = {{"Location", "/files/program"}}};
        return {.file = QFileInfo(program).canonicalFilePath()};
    });
    // The size is right and only the checksum does not fit, so the checksum alone must stop the
    // program.
    TunnelRelease release{"1", QUrl(QString("http://127.0.0.1:%1/latest").arg(maker.port(0))),
                          QFileInfo(program).size(), QByteArray(64, '0')};
    // Handles events until the tunnel has either come up or failed. WaitForMoreEvents sleeps in
    // between, so each change of status has to arrive with an event.
    const auto statusOf = [](PublicTunnel &tunnel) {
        tunnel.open(1);
        while (tunnel.status() == TunnelStatus::Preparing || tunnel.status() == TunnelStatus::Starting)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return tunnel.status();
    };
    PublicTunnel changed(folder.path(), release);
    EXPECT_EQ(statusOf(changed), TunnelStatus::Error);
    // What was fetched and did not match must not stay on the disk, where a later start could find
    // it.
    EXPECT_TRUE(QDir(folder.path()).isEmpty());

    // The same file with its true checksum is accepted, in the same folder.
    release.sha256 = QCryptographicHash::hash(readFile(program), QCryptographicHash::Sha256).toHex();
    PublicTunnel tunnel(folder.path(), release);
    EXPECT_EQ(statusOf(tunnel), TunnelStatus::On);

    PublicTunnel closed(folder.path() + "/other", release);
    closed.open(1);
    closed.close(); // while it is fetched
    // Lets everything still under way come to its end, so a download that finishes late would show
    // if it started the tunnel after close().
    async::finishAll(std::chrono::seconds(10));
    EXPECT_EQ(closed.status(), TunnelStatus::Off);
}
