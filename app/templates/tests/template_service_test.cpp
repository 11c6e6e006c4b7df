/*
 * Checks that a template service keeps its library through damaged data, a full disk, restarts and
 * kills. Tests change the library through a service or write straight into the preferences, and
 * often open a second service on the same folder to see what a restart finds. The lists live in
 * the preferences and the pictures as files in a folder beside them, so much here is about the two
 * agreeing. Calls to the service return tasks, which async::wait finishes.
 */
#include "templates/template_service.h"

#include "base/json.h"
#include "base/wait.h"
#include "templates/png_file.h"
#include "templates/template_from_picture.h"
#include "templates/template_json.h"
#include "testing/full_disk.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

// Compared as a whole list, so the order counts too.
const QStringList builtIn{"tpl-001", "tpl-002", "tpl-003", "tpl-004", "tpl-005", "tpl-test-layers"};

QString stored(const QString &id, const QString &series = {}, const QString &group = {}) {
    Template design;
    design.id = id;
    design.series = series;
    design.group = group;
    return json::compact(templateToJson(design));
}

// The bytes are the same whatever the id: two assets made here differ in name only, which the
// tests of shared files rely on.
TemplateAsset picture(const QString &id) {
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::red);
    TemplateAsset asset;
    asset.id = id;
    asset.uploadedAt = QDateTime(QDate(2026, 5, 1), QTime(14, 3));
    QByteArray png;
    QBuffer buffer(&png);
    image.save(&buffer, "PNG");
    asset.picture = png;
    return asset;
}

constexpr rlim_t pictureSize = 1000; // small pictures still find room on a disk so full, the preferences don't

// A frame around one opening, as a designer brings it; each number gives another one.
DesignedTemplate designed(int number) {
    QImage frame(300, 200, QImage::Format_ARGB32);
    // Hue and brightness together repeat only after 1800 numbers, so designs that are in the
    // library at the same time have different frames and don't share a picture file.
    frame.fill(QColor::fromHsv(number * 7 % 360, 200, 100 + number % 100));
    // Leaves a white opening of 200 by 120 pixels, x 50 to 249 and y 40 to 159, inside the
    // coloured border.
    for (int y = 40; y < 160; ++y)
        for (int x = 50; x < 250; ++x)
            frame.setPixel(x, y, 0xFFFFFFFF);
    DesignedTemplate made = templateFromPicture(encodePng(frame), "frame.png", QString("tpl-batch-%1").arg(number));
    made.design.name = QString::number(number);
    return made;
}

// An operator who imports a design, edits it, and throws the oldest one away, for ever. Tells each number when all of
// it is saved.
[[noreturn]] void designUntilKilled(const QString &folder, int number) {
    PreferencesStore store(folder + "/preferences");
    TemplateService service(store, folder + "/pictures");
    for (;; ++number) {
        const DesignedTemplate made = designed(number);
        async::wait(service.change([&](TemplateLibrary &library) {
            library.templates << made.design;
            library.assets << made.picture;
            // Up to twelve templates nothing is thrown away. Both the removals below belong to the
            // same change as the additions, so a kill can't come between a template and its
            // picture.
            if (library.templates.size() <= 12) return;
            library.assets.removeFirst();
            // Finds the design whose picture was just removed: each design has one picture, and
            // designs stand behind the built-in templates in the same order. With 6 built-in ones
            // and 7 designs there are 13 templates and 6 pictures left, and 13 - 6 - 1 = 6 is the
            // first design.
            library.templates.removeAt(library.templates.size() - library.assets.size() - 1);
        }));
        Template edited = made.design;
        // Name and first text change together, so that a reader can tell a half-saved edit by
        // their disagreement.
        edited.name = edited.elements.first().text.emplace("edited");
        async::wait(service.change([&](TemplateLibrary &library) { library.keep(edited); }));
        std::printf("saved %d\n", number);
        // Standard output is a pipe here and would hold the line back; the parent must learn of it
        // before the kill.
        std::fflush(stdout);
    }
}

// The spaces around the names are there to be trimmed: the group is later expected as "中式". The
// task is handed back unfinished, so that a caller can let it overlap with another.
QCoro::Task<> addGroup(TemplateService &service) {
    return service.change([](TemplateLibrary &library) { library.addGroup(" 粉色系列", "中式 "); });
}

// Every test gets an empty folder of its own. The members stand in the order in which they need
// each other: the store and the service take their paths from the folder, and the service holds on
// to the store, so it also has to go first.
struct TemplateServiceTest : testing::Test {
    QTemporaryDir folder;
    PreferencesStore store{folder.filePath("preferences")};
    TemplateService service{store, folder.filePath("pictures")};

    static QStringList idsOf(const TemplateService &service) {
        QStringList ids;
        for (const Template &design : service.templates())
            ids << design.id;
        return ids;
    }
    // The values are in the store before the service first loads, so it meets them as it would
    // after a restart.
    void writeAndLoad(const PreferencesStore::Changes &changes) {
        async::wait(store.load());
        ASSERT_TRUE(async::wait(store.writeAll(changes)));
        async::wait(service.ensureLoaded());
    }
    // Under a name with the time of its discovery.
    bool isKept(const QString &key, const Preference &damaged) const {
        // The name holds the second in which the damage was found, which is already past. So this
        // tries the present second and the nine before it, for example
        // "pb_templates.damaged-20260501-140305", then the one ending in 04.
        QDateTime time = QDateTime::currentDateTime();
        for (int second = 0; second < 10; ++second, time = time.addSecs(-1))
            if (store.readAny(key + time.toString(".'damaged'-yyyyMMdd-HHmmss")) == damaged) return true;
        return false;
    }
    QStringList savedTemplates() { return store.readTextList("pb_templates").value_or(QStringList()); }
};

} // namespace

TEST_F(TemplateServiceTest, OffersTheBuiltInTemplatesFirst) {
    auto first = service.ensureLoaded(), second = service.ensureLoaded(); // one reading serves both
    async::wait(std::move(first));
    async::wait(std::move(second));
    EXPECT_EQ(idsOf(service), builtIn);
    // Two overlapping loads must not save the built-in templates twice.
    EXPECT_EQ(savedTemplates().size(), builtIn.size());
}

TEST_F(TemplateServiceTest, KeepsWhatItCannotRead) {
    // Valid JSON, but x is a text where a number belongs.
    const QString damaged = R"({"id": "b", "elements": [{"x": "0.5"}]})";
    writeAndLoad({{"pb_templates", QStringList{stored("a", " 粉色系列 ", " 中式 "), damaged, stored("c")}},
                  {"pb_template_groups", R"({"粉色系列": ["西式", ""], " ": ["x"]})"}});
    // The unreadable entry is left out, and of the built-in templates only the one for layers
    // joins a list that was already saved.
    EXPECT_EQ(idsOf(service), (QStringList{"a", "c", "tpl-test-layers"}));
    EXPECT_EQ(service.series(), QStringList{"粉色系列"});
    // "西式" comes from the saved groups and "中式" from template a, both under the trimmed series.
    // The empty group and the blank series are dropped.
    EXPECT_EQ(service.groups(), (QMap<QString, QStringList>{{"粉色系列", {"西式", "中式"}}}));

    // Index 1 is "c", as the damaged entry has no place in the library. Saving the rest must still
    // write that entry back.
    async::wait(service.change([](TemplateLibrary &library) { library.templates.removeAt(1); }));
    EXPECT_TRUE(savedTemplates().contains(damaged));
}

TEST_F(TemplateServiceTest, KeepsDamagedListsAsideAndTells) {
    // Each value is of the wrong kind for its key or is JSON that breaks off, so nothing in it can
    // be read entry by entry.
    const struct {
        QString key;
        Preference damaged;
    } cases[] = {{"pb_templates", "[all in one text]"},
                 {"pb_template_groups", R"({"粉色系列": ["西)"},
                 {"pb_template_groups", QStringList{"粉色系列"}},
                 {"pb_template_assets", "no list"},
                 {"pb_template_series", true}};
    for (const auto &[key, damaged] : cases) {
        async::wait(store.load());
        ASSERT_TRUE(async::wait(store.writeAll({{key, damaged}})));
        TemplateService next(store, folder.filePath("pictures"));
        int told = 0;
        // Connected before the load, which is when the damage is told.
        QObject::connect(&next, &TemplateService::damageFound, [&] { ++told; });
        async::wait(next.ensureLoaded());
        EXPECT_EQ(told, 1);
        EXPECT_EQ(idsOf(next), builtIn);
        // A change is saved after the damage was met, and the old value has to outlive it.
        async::wait(addGroup(next));
        EXPECT_TRUE(isKept(key, damaged)) << key.toStdString();
    }
}

TEST_F(TemplateServiceTest, LosesAndLeavesNothingWhenTheDiskIsFull) {
    async::wait(store.load());
    ASSERT_TRUE(async::wait(store.writeText("pb_templates", "[all in one text]")));
    {
        const FullDisk fullDisk(pictureSize);
        async::wait(service.ensureLoaded());
        EXPECT_EQ(idsOf(service), builtIn) << "guests go on";
        // The damaged list can't be put aside on a full disk, so the change must fail instead of
        // writing over it.
        EXPECT_THROW(async::wait(addGroup(service)), std::runtime_error);
    }
    EXPECT_EQ(store.readText("pb_templates"), "[all in one text]");
    // There is room again, and the same service has to load as usual.
    async::wait(service.ensureLoaded());
    EXPECT_EQ(idsOf(service), builtIn);
    {
        const FullDisk fullDisk(pictureSize);
        // The picture is small enough to be written while the preferences are not. Its file must
        // then go again, which the empty folder below proves.
        EXPECT_THROW(async::wait(service.saveTemplateWithAsset({.id = "new"}, picture("1"))), std::runtime_error);
    }
    EXPECT_EQ(idsOf(service), builtIn);
    EXPECT_TRUE(QDir(folder.filePath("pictures")).isEmpty());
}

TEST_F(TemplateServiceTest, SavesATemplateWithItsPictureOrNeither) {
    Template design;
    design.id = "new";
    // Both changes start from the same library; if the second didn't build on the first, either
    // the template or the group would be lost.
    auto saving = service.saveTemplateWithAsset(design, picture("asset-bg-1")); // with no wait between them
    auto naming = addGroup(service);
    async::wait(std::move(saving));
    async::wait(std::move(naming));

    design.id = "other";
    // The id of the asset is taken, and an asset without anything in it is no better. In both
    // cases the template "other" must stay out as well, as the list after the restart shows.
    EXPECT_THROW(async::wait(service.saveTemplateWithAsset(design, picture("asset-bg-1"))), std::runtime_error);
    EXPECT_THROW(async::wait(service.saveTemplateWithAsset(design, TemplateAsset())), std::runtime_error);

    TemplateService afterRestart(store, folder.filePath("pictures"));
    async::wait(afterRestart.ensureLoaded());
    EXPECT_EQ(idsOf(afterRestart), builtIn + QStringList("new"));
    ASSERT_TRUE(afterRestart.findAsset("asset-bg-1"));
    const AssetPicture stored = afterRestart.findAsset("asset-bg-1")->picture;
    // After a restart the picture is only a reference to its file, and the bytes are read on
    // demand.
    EXPECT_FALSE(stored.isInMemory());
    EXPECT_EQ(stored.read(), picture("").picture.read());
    EXPECT_EQ(afterRestart.groups()["粉色系列"], QStringList("中式"));
}

TEST_F(TemplateServiceTest, KeepsEachPictureInAFileAsLongAsAnAssetNeedsIt) {
    const TemplateAsset first = picture("1"), second = picture("2"); // the same picture
    async::wait(service.change([=](TemplateLibrary &library) { library.assets = {first, second}; }));
    const QDir pictures(folder.filePath("pictures"));
    // Two assets with equal bytes share one file.
    ASSERT_EQ(pictures.entryList(QDir::Files).size(), 1);
    // An entry this short can only refer to the picture, not contain it.
    EXPECT_LT(store.readTextList("pb_template_assets")->first().size(), 300);
    EXPECT_FALSE(service.assets().first().picture.isInMemory());
    const QString file = pictures.filePath(pictures.entryList(QDir::Files).first());

    // Takes the file away behind the service's back, as if its disk were missing for a while.
    ASSERT_TRUE(QFile::rename(file, folder.filePath("lost")));
    TemplateService afterLoss(store, pictures.path());
    async::wait(afterLoss.ensureLoaded());
    EXPECT_TRUE(afterLoss.assets().isEmpty());
    // Saves while both assets are out of sight. Their entries must survive this, or the file's
    // return would bring nothing back.
    async::wait(afterLoss.change([](TemplateLibrary &library) { library.assets << TemplateAsset{.id = "3"}; }));
    ASSERT_TRUE(QFile::rename(folder.filePath("lost"), file));
    TemplateService afterReturn(store, pictures.path());
    async::wait(afterReturn.ensureLoaded());
    // The two that were lost and the one added in between.
    ASSERT_EQ(afterReturn.assets().size(), 3);
    EXPECT_EQ(*afterReturn.findAsset("2"), second);

    const auto remove = [&](const QString &id) {
        async::wait(afterReturn.change([id](TemplateLibrary &library) {
            library.assets.removeIf([&](const TemplateAsset &asset) { return asset.id == id; });
        }));
    };
    remove("1");
    // Asset 2 still uses the file; only when the last user is removed may it go.
    EXPECT_TRUE(QFile::exists(file));
    remove("2");
    EXPECT_FALSE(QFile::exists(file));
}

// As old versions and other booths write it: with the pictures in the list.
TEST_F(TemplateServiceTest, KeepsThePicturesOfALibraryThatHasThemInItsList) {
    const TemplateAsset old = picture("old");
    writeAndLoad({{"pb_template_assets", QStringList{json::compact(assetToJson(old))}}});
    TemplateAsset added = picture("new");
    // A picture of its own, so that the two assets can't pass by sharing one file.
    added.picture = designed(1).picture.picture;
    async::wait(service.change([=](TemplateLibrary &library) { library.keep(added); }));
    TemplateService afterRestart(store, folder.filePath("pictures"));
    async::wait(afterRestart.ensureLoaded());
    for (const TemplateAsset &asset : {old, added}) {
        ASSERT_TRUE(afterRestart.findAsset(asset.id)) << asset.id.toStdString();
        EXPECT_EQ(afterRestart.findAsset(asset.id)->picture.read(), asset.picture.read());
    }
}

// Such as a cloud template that is installed twice from one list.
TEST_F(TemplateServiceTest, KeepsItsOwnFileOfAPictureThatComesAgain) {
    QTemporaryDir elsewhere;
    // The asset that comes back refers to a file in the other folder, not to one of the service's.
    const TemplateAsset looked = AssetFiles(elsewhere.path()).keep(picture("1"));
    for (const QString id : {"first", "second"})
        async::wait(service.change([=](TemplateLibrary &library) {
            library.keep(looked);
            library.keep(Template{.id = id});
        }));
    // If the second keep had replaced the service's own reference by the foreign one, the picture
    // would now be gone.
    ASSERT_TRUE(elsewhere.remove());
    ASSERT_TRUE(service.findAsset("1"));
    EXPECT_EQ(service.findAsset("1")->picture.read(), picture("1").picture.read());
}

TEST_F(TemplateServiceTest, SavesWhatCameFromTheServerInOneGo) {
    // Template, picture and version form one change: a version without its template would make it
    // look installed.
    const auto install = [](TemplateLibrary &library) {
        library.templates << Template{.id = "cloud"};
        library.assets << picture("cloud-frame");
        library.cloudVersions["cloud"] = 7;
    };
    async::wait(service.ensureLoaded());
    {
        const FullDisk fullDisk(pictureSize);
        EXPECT_THROW(async::wait(service.change(install)), std::runtime_error);
    }
    // The failed attempt must leave nothing, and the same change has to go through once there is
    // room.
    EXPECT_TRUE(service.cloudVersions().isEmpty());
    async::wait(service.change(install));
    TemplateService afterRestart(store, folder.filePath("pictures"));
    async::wait(afterRestart.ensureLoaded());
    EXPECT_TRUE(afterRestart.findTemplate("cloud") && afterRestart.findAsset("cloud-frame"));
    EXPECT_EQ(afterRestart.cloudVersions(), (QMap<QString, int>{{"cloud", 7}}));
}

// Whatever the moment, every template opens as it was or as it became, with its picture.
TEST_F(TemplateServiceTest, LosesNothingToAKill) {
    const QString designFolder = qEnvironmentVariable("DESIGN_FOLDER"); // this is the program that gets killed
    // In the child process this never returns, so the checks below run in the parent only.
    if (!designFolder.isEmpty()) designUntilKilled(designFolder, qEnvironmentVariableIntValue("DESIGN_FROM"));
    std::srand(5);
    // An unset or unreadable variable gives 0, which means 6 rounds.
    const int rounds = qEnvironmentVariableIntValue("KILL_ROUNDS") ?: 6;
    int confirmed = 0;
    for (int round = 0; round < rounds; ++round) {
        QProcess operatorsBooth;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("DESIGN_FOLDER", folder.path());
        // After "saved 5" the child may have been killed while saving 6, so the next one begins at
        // 7 and no id comes twice.
        environment.insert("DESIGN_FROM", QString::number(confirmed + 2)); // the next one may be there
        operatorsBooth.setProcessEnvironment(environment);
        operatorsBooth.setStandardErrorFile(QProcess::nullDevice());
        operatorsBooth.start(QCoreApplication::applicationFilePath(), {"--gtest_filter=*LosesNothingToAKill"});
        QByteArray told;
        // Waits for a first report, so every round has a design that must be found again.
        while (!told.contains("saved ")) {
            ASSERT_TRUE(operatorsBooth.waitForReadyRead(60'000));
            told += operatorsBooth.readAllStandardOutput();
        }
        ::usleep(unsigned(std::rand() % 60'000)); // any moment is right
        operatorsBooth.kill();
        operatorsBooth.waitForFinished();
        // Reports may have come between the last reading and the kill; without them confirmed
        // would lag behind.
        told += operatorsBooth.readAllStandardOutput();
        // Drops what follows the last line break, since a "saved 12" cut short could read as
        // "saved 1".
        for (const QByteArray &line : told.first(told.lastIndexOf('\n')).split('\n'))
            if (line.startsWith("saved ")) confirmed = line.mid(6).toInt();

        PreferencesStore left(folder.filePath("preferences"));
        TemplateService booth(left, folder.filePath("pictures"));
        QObject::connect(&booth, &TemplateService::damageFound, [&] { ADD_FAILURE() << "in round " << round; });
        async::wait(booth.ensureLoaded());
        ASSERT_TRUE(booth.findTemplate(QString("tpl-batch-%1").arg(confirmed)));
        for (const Template &design : booth.templates()) {
            if (!design.id.startsWith("tpl-batch-")) continue;
            // Fails if the name was saved without the text or the other way round.
            EXPECT_EQ(design.name == "edited", design.elements.first().text == "edited");
            // The frame is the last element, and its asset must be in the library of the same
            // moment.
            const TemplateAsset *asset = booth.findAsset(design.elements.last().assetPath.value_or(QString()));
            ASSERT_TRUE(asset) << design.id.toStdString();
            // Reads the whole file, so one that the kill left incomplete is noticed.
            EXPECT_EQ(AssetPicture(asset->picture.read()), asset->picture);
        }
    }
}
