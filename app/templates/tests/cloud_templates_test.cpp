/*
 * Follows templates from one booth through the cloud to another, first piece by piece without a
 * server, then with whole booths signed in at a test server. The plain tests feed JSON, a played
 * download line and in-memory libraries to the code that parses, queues, names and installs. In
 * the fixture's tests a design is kept in one booth's library, published from there, installed
 * elsewhere and compared by picture bytes, print bytes and version. The booths of a test share the
 * server but have folders of their own, numbered in the order they were made, and some tests reach
 * into a folder by that number. Faults set on the server stay a test's own business: it heals
 * them, and calls retryNow() after a broken line, before it counts on the cloud again.
 */
#include "base/files.h"
#include "base/json.h"
#include "platform/app_paths/app_paths.h"
#include "templates/built_in_templates.h"
#include "templates/cloud_changes.h"
#include "templates/png_file.h"
#include "templates/template_compose.h"
#include "templates/template_json.h"
#include "templates/template_series.h"
#include "templates/tests/cloud_booth.h"
#include "testing/full_disk.h"
#include "testing/wait.h"

#include <QBuffer>
#include <random>

namespace {

// Tests compare a stored picture with a fresh encoding of the same colour, so equal colours have
// to give equal bytes.
QByteArray picture(QColor colour) {
    QImage image(60, 40, QImage::Format_ARGB32);
    image.fill(colour);
    return encodePng(image);
}

// The picture is always that of elements[0], where the tests look for it, and assetPath holds the
// id of an asset. The name follows from the id, "婚礼 tpl-002" for example, and the expected names
// of copies build on it.
Template designWith(const QString &id, const QString &assetPath) {
    Template design{.id = id, .name = "婚礼 " + id};
    design.elements << TemplateElement{.id = "ground", .type = ElementType::Image, .assetPath = assetPath};
    return design;
}

// An empty result means that the work succeeded. Exceptions other than Problem pass through and
// fail the test.
template <class T>
QString problemOf(QCoro::Task<T> work) {
    try {
        async::wait(std::move(work));
        return {};
    } catch (const Problem &problem) {
        return problem.text();
    }
}

// A line on which each bundle ends when the test says so.
struct PlayedLine {
    // Ids in the order in which their downloads began. Nothing is removed, so an id that is
    // fetched twice stands here twice.
    QStringList begun;
    // fetch() keeps a reference to its promise while it is suspended. The nodes of a std::map stay
    // where they are when other ids are added, so that reference holds.
    std::map<QString, QPromise<void>> running;

    // The id and the token are taken by value because the coroutine goes on after its caller has
    // returned.
    QCoro::Task<TemplateBundle> fetch(QString id, std::stop_token stop) {
        begun << id;
        QPromise<void> &end = running[id] = QPromise<void>();
        end.start();
        const QFuture<void> ended = end.future();
        // A stop finishes the promise and so wakes the co_await below; without this a cancelled
        // download would hang until the test ended it. If the stop was requested before, the
        // callback runs right here, which is why the promise has to be started first.
        const std::stop_callback stopping(stop, [&end] { end.finish(); });
        co_await ended;
        // Both a finished and a stopped download arrive here, and only the token tells them apart.
        if (stop.stop_requested() || id == "broken") throw Problem("the line broke");
        co_return TemplateBundle{.design = {.id = id}};
    }
    // Waits until enough downloads have begun, then compares the whole order. One too many, or one
    // out of turn, makes it false; one that begins later is noticed by the next call.
    bool begins(const QStringList &ids) {
        return waitFor([&] { return begun.size() >= ids.size(); }) && begun == ids;
    }
};

class CloudTemplates : public testing::Test {
protected:
    // Set before any booth exists. The server is a member and already stands when this body runs.
    CloudTemplates() { qputenv("BOOTH_SERVER", server.address().toUtf8()); }
    ~CloudTemplates() override {
        // The booths end while the server and the variable that names it are still there.
        booths.clear();
        qunsetenv("BOOTH_SERVER");
    }
    CloudBooth &newBooth() {
        // The size is read before the new booth is added, so the first one gets folder "0" and the
        // second "1".
        const QString folder = home.filePath(QString::number(booths.size()));
        QDir().mkpath(folder);
        booths.push_back(std::make_unique<CloudBooth>(server, folder));
        booths.back()->signIn(server);
        return *booths.back();
    }

    MakerServer server;
    QTemporaryDir home;
    // Tests hold references to several booths at once. The pointers keep each booth in place when
    // the vector grows.
    std::vector<std::unique_ptr<CloudBooth>> booths;
};

} // namespace

// Without an owner a template is for everybody. For the owner's store, absent or null
// boundMachines mean each of its machines, while an empty array means none.
TEST(CloudTemplate, BelongsToWhomItsListSays) {
    const auto visible = [](const QJsonObject &json) {
        return isVisible(cloudTemplateFromJson(json), "store", "machine");
    };
    EXPECT_TRUE(visible({}));
    EXPECT_TRUE(visible({{"ownerStoreId", "store"}, {"boundMachines", QJsonValue::Null}}));
    EXPECT_FALSE(visible({{"ownerStoreId", "other"}}));
    EXPECT_TRUE(visible({{"ownerStoreId", "store"}, {"boundMachines", QJsonArray{"machine"}}}));
    EXPECT_FALSE(visible({{"ownerStoreId", "store"}, {"boundMachines", QJsonArray()}}));
    // A booth that has no store yet must not pass for the owner.
    EXPECT_FALSE(isVisible(cloudTemplateFromJson({{"ownerStoreId", "store"}}), "", ""));
    // A number written as text is refused, whereas a fraction is accepted and a null name gets the
    // fallback name.
    EXPECT_THROW(cloudTemplateFromJson({{"photoCount", "4"}}), std::exception);
    EXPECT_EQ(cloudTemplateFromJson({{"photoCount", 2.9}, {"name", QJsonValue::Null}}).name, "未命名");
}

// Two downloads run at a time: what was asked for with get() goes first, then the top of a folder,
// then cards that were merely seen. "a" was wanted before "asked" and still begins after it, so
// want() itself must not start a download at once.
TEST(CloudBundles, WhatAFingerWantsComesFirst) {
    const QTemporaryDir folder;
    PlayedLine line;
    CloudBundles bundles(folder.filePath("looked_at"),
                         [&](QString id, QString, std::stop_token stop) { return line.fetch(id, stop); });
    for (const char *card : {"a", "b", "broken"})
        bundles.want(card, CloudBundles::Seen);
    bundles.want("top", CloudBundles::TopOfFolder);
    auto finger = bundles.get("asked");
    ASSERT_TRUE(line.begins({"asked", "top"}));
    line.running["top"].finish();
    ASSERT_TRUE(line.begins({"asked", "top", "a"}));
    // "a" is under way, so leaving it requests a stop and frees its place. "b" is still waiting
    // and just drops out, which makes "broken" the next one.
    bundles.leave("a", CloudBundles::Seen); // scrolled away
    bundles.leave("b", CloudBundles::Seen);
    ASSERT_TRUE(line.begins({"asked", "top", "a", "broken"}));
    // A stopped download leaves neither a bundle nor a lasting problem, so "a" may be fetched
    // again. It has to wait for "broken", since "asked" still holds the other place.
    bundles.want("a", CloudBundles::Seen);
    line.running["broken"].finish();
    ASSERT_TRUE(line.begins({"asked", "top", "a", "broken", "a"}));
    line.running["asked"].finish();
    EXPECT_EQ(async::wait(std::move(finger)).design.id, "asked");
    EXPECT_EQ(bundles.problem("broken"), "the line broke");
    // The remembered problem is thrown without another download, as the count at the end confirms.
    EXPECT_EQ(problemOf(bundles.get("broken")), "the line broke"); // until the list is read anew
    line.running["a"].finish();
    EXPECT_TRUE(waitFor([&] { return bundles.find("a"); }));
    // "asked", "top", "a", "broken" and "a" again; "b" never began.
    EXPECT_EQ(line.begun.size(), 5);
}

// Templates are matched by id, and the result counts those that were renamed or moved.
TEST(CloudChanges, NamesFollowTheCloud) {
    TemplateLibrary library;
    const auto add = [&](const QString &id, const QString &series, const QString &group) {
        library.templates << Template{.id = id, .series = series, .group = group};
        library.addGroup(series, group);
    };
    add("a", "婚礼", "室内");
    // Differs from the group of "a" only by the blank at its end, which must not make a second
    // group.
    add("b", "婚礼", "室内 ");
    add("c", "婚礼", "室外");
    add("mine", "婚礼", "室外");
    const QList<CloudTemplate> cloud{{.id = "a", .series = "春天", .group = "花园"},
                                     {.id = "b", .series = "婚礼", .group = "室内"},
                                     {.id = "c", .series = "婚礼", .group = "海边"},
                                     {.id = "elsewhere", .series = "生日"}};
    // "a" changes its series and "c" its group. The blank of "b" doesn't count as a change, and
    // "mine" is unknown to the cloud and stays where it is.
    EXPECT_EQ(applyCloudNaming(library, cloud), 2);
    // "生日" is listed although its only template isn't installed here.
    EXPECT_EQ(library.series, QStringList({"婚礼", "春天", "生日"}));
    EXPECT_EQ(library.groups["婚礼"], QStringList({"室内", "室外", "海边"})); // “b” and “mine” are still there
    EXPECT_EQ(library.groups["春天"], QStringList("花园"));
    // A second run over the same list must find nothing to do, or each refresh would report
    // changes.
    const TemplateLibrary named = library;
    EXPECT_EQ(applyCloudNaming(library, cloud), 0);
    EXPECT_EQ(library, named);

    // An entry without series and group takes both away. "花园" then has no template left and goes
    // too, while the templates that this list doesn't mention keep their places.
    EXPECT_EQ(applyCloudNaming(library, {{.id = "a"}}), 1);
    EXPECT_EQ(library.groups["春天"], QStringList());
    EXPECT_EQ(seriesOf(library.templates[0]), "");
}

// installBundle() returns the name under which the booth's own work was kept, or an empty string
// if there was nothing to keep.
TEST(CloudChanges, WhatABoothMadeOfATemplateStays) {
    TemplateLibrary library;
    // An untouched built-in design must still be recognised as untouched after its values went
    // through JSON and back.
    for (const Template &design : buildDefaultTemplates())
        library.templates << templateFromJson(templateToJson(design)); // as after a restart
    Template &own = library.templates[1];
    // One changed width is enough to make this template, "tpl-002", the booth's own.
    own.elements[0].w = 0.2;
    own.printerProfileIds = {"front"};
    const QList<TemplateElement> design = own.elements;
    const auto install = [&](const QString &id) {
        return installBundle(library, {.design = designWith(id, "flowers")}, {.id = id}, {"front"});
    };
    const qsizetype count = library.templates.size();
    // Nobody touched this one, so it is replaced in its place and the count stays the same.
    EXPECT_EQ(install("tpl-001"), "");
    EXPECT_EQ(library.templates.size(), count);
    // The cloud's design takes over the id and the place in the list; the booth's version goes to
    // the end as a copy, with its elements and printers.
    EXPECT_EQ(install("tpl-002"), "Luxury Gold Frame 副本");
    EXPECT_EQ(library.templates[1].name, "婚礼 tpl-002");
    EXPECT_EQ(library.templates.last().elements, design);
    EXPECT_EQ(library.templates.last().printerProfileIds, QStringList("front"));

    // Now it is the cloud's, until the couple's names come in.
    EXPECT_EQ(install("tpl-002"), "");
    // The library remembers the design as the cloud sent it and compares later to see whether the
    // booth changed anything. A member that the remembered design lacks must not look like such a
    // change.
    QJsonObject kept = library.cloudDesigns["tpl-002"].toObject();
    kept.remove("duplexStrip"); // an earlier release wrote less of it
    library.cloudDesigns["tpl-002"] = kept;
    Template &wedding = library.templates[1];
    wedding = templateFromJson(templateToJson(wedding));
    // Series and favourite are how the operator sorts templates, not part of the design, so they
    // don't cause a copy.
    wedding.series = "春天";
    wedding.isFavorited = true;
    EXPECT_EQ(install("tpl-002"), "");
    library.templates[1].elements << TemplateElement{.id = "names", .type = ElementType::Text, .text = "Mia & Jonas"};
    EXPECT_EQ(install("tpl-002"), "婚礼 tpl-002 副本");
    EXPECT_EQ(library.templates.last().elements.last().text, "Mia & Jonas");
}

// One booth designs, the other one makes it its own and gets a newer version.
TEST_F(CloudTemplates, BoothsOfAStoreShareTheirs) {
    CloudBooth &maker = newBooth(), &user = newBooth();
    Template design = designWith("tpl-own", "flowers");
    // The second booth knows only one of these printers, and the profiles it doesn't know must not
    // arrive there.
    design.printerProfileIds = {"at-the-maker", "in-both"};
    design.series = "婚礼";
    const auto paint = [&](QColor colour) {
        async::wait(maker.templates.change([&](TemplateLibrary &library) {
            // Each painting uses the same asset id, so version 2 brings other bytes under a known
            // name.
            library.keep(TemplateAsset{.id = "flowers", .name = "花.png", .picture = picture(colour)});
            library.keep(design);
        }));
    };
    paint(Qt::red);
    EXPECT_EQ(async::wait(maker.cloud.publish(design)), 1);
    EXPECT_EQ(maker.templates.cloudVersions()["tpl-own"], 1);

    user.knownPrinters = {"in-both", "at-the-user"};
    EXPECT_EQ(user.install("tpl-own").version, 1);
    // A copy rather than the pointer: it has to stay at version 1 while the library moves on to
    // version 2.
    const Template first = *user.templates.findTemplate("tpl-own");
    EXPECT_EQ(first.printerProfileIds, QStringList("in-both"));
    EXPECT_EQ(user.templates.series(), QStringList("婚礼"));
    // The pictures are looked up when this is called, so an older design passed in later shows
    // whether its picture is still there.
    const auto pictureOf = [&](const Template &shown) {
        return user.templates.assetsOf(shown).find(*shown.elements[0].assetPath).read();
    };
    EXPECT_EQ(pictureOf(first), picture(Qt::red));

    async::wait(user.templates.change([&](TemplateLibrary &library) {
        // "own" keeps the id and replaces the installed template; "copy" gets a new id and still
        // points to the picture of version 1.
        Template own = first, copy = first;
        own.printerProfileIds = {"at-the-user"};
        own.isFavorited = true;
        copy.id = "copy";
        library.keep(own);
        library.keep(copy);
    }));
    paint(Qt::blue);
    EXPECT_EQ(async::wait(maker.cloud.publish(design)), 2);
    EXPECT_EQ(user.install("tpl-own").version, 2);
    const Template second = *user.templates.findTemplate("tpl-own");
    EXPECT_EQ(second.printerProfileIds, QStringList("at-the-user"));
    EXPECT_TRUE(second.isFavorited);
    EXPECT_EQ(pictureOf(second), picture(Qt::blue));
    // Version 2 must not write its picture over that of version 1, since the copy still uses it.
    EXPECT_EQ(pictureOf(*user.templates.findTemplate("copy")), picture(Qt::red));
    EXPECT_EQ(pictureOf(first), picture(Qt::red)); // a guest has chosen it before
    EXPECT_EQ(user.templates.cloudVersions()["tpl-own"], 2);
    EXPECT_EQ(async::wait(user.cloud.applyCloudNaming()), 0);
    // The maker has changed nothing since publishing, so its own design comes back without a copy
    // being made.
    EXPECT_EQ(maker.install("tpl-own").keptAs, "");
    EXPECT_GT(async::wait(user.cloud.checkCloudConnection()), 1);
}

// Each booth numbers the fonts that its operator brings by itself. Here all of them share one program's families.
TEST_F(CloudTemplates, ATextHasItsFontOnEveryBooth) {
    const QString script = AppPaths::shipped("assets/fonts/DancingScript-Regular.otf"),
                  kai = AppPaths::shipped("assets/fonts/LXGWWenKai-Regular.ttf");
    CloudBooth &maker = newBooth(), &user = newBooth(), &other = newBooth();
    async::wait(maker.fonts.importFonts({script}));
    QDir(home.path()).mkpath("1/fonts");
    // A left-over file with a high number. Since kai is also imported before script, script gets
    // another number here than at the maker.
    replaceFile(home.filePath("1/fonts/1500.old.otf"), "deleted from the list");
    async::wait(user.fonts.importFonts({kai, script}));

    Template design = designWith("tpl-own", "flowers");
    design.elements << TemplateElement{.id = "names", .type = ElementType::Text, .w = 0.9, .text = "Mia & Jonas"};
    design.elements.last().fontSize = 150;
    // Gives the bytes of the whole print, so that one letter in another font makes two prints
    // differ.
    const auto printOf = [](CloudBooth &booth, const Template &printed) {
        TemplateCompose compose(booth.templates, booth.fonts, [](const Template &) { return 0; });
        return async::wait(compose.composeWithTemplate({.design = printed}));
    };
    async::wait(maker.templates.change([](TemplateLibrary &library) {
        library.keep(TemplateAsset{.id = "flowers", .name = "花.png", .picture = picture(Qt::yellow)});
    }));
    // Printed once without the font and once with it. If both looked alike, the equal prints
    // further down would prove nothing about fonts.
    const QByteArray plain = printOf(maker, design);
    design.elements.last().fontFamily = "imported_1000";
    const QByteArray print = printOf(maker, design);
    EXPECT_NE(print, plain);
    async::wait(maker.cloud.publish(design));
    const QByteArray file = json::compact(bundleOf(design, maker.templates.assets(), maker.fonts.allFonts()));

    EXPECT_EQ(user.install("tpl-own").missingFonts, QStringList());
    EXPECT_EQ(printOf(user, *user.templates.findTemplate("tpl-own")), print);
    // The second way to a booth, a bundle in a file. The new id keeps it apart from the installed
    // template; the library only gets its assets, and the design is printed without being kept.
    const TemplateBundle brought = withNewId(readBundle(file), "tpl-file");
    async::wait(user.templates.change([&](TemplateLibrary &library) { library.assets << brought.assets; }));
    EXPECT_EQ(printOf(user, brought.design), print);

    async::wait(other.fonts.importFonts({kai})); // has the maker's number
    // "imported_1000" exists on this booth too, but it is kai. The font must be reported as
    // missing instead of the text being set in the wrong one.
    EXPECT_EQ(other.install("tpl-own").missingFonts, QStringList("DancingScript-Regular"));
    const Template &installed = *other.templates.findTemplate("tpl-own");
    EXPECT_EQ(other.fonts.resolveFamily(installed.elements.last().fontFamily), std::nullopt);
    // Even a bundle made here without any fonts still says which one its text needs.
    EXPECT_EQ(other.fonts.missingFonts(readBundle(json::compact(bundleOf(installed, {}, {}))).design).size(), 1);
    async::wait(other.fonts.importFonts({script}));
    // Script is the second font here. The installed text finds it without being installed again.
    EXPECT_EQ(other.fonts.resolveFamily(installed.elements.last().fontFamily), "imported_1001");
}

// Three bundles are refused whole and leave the templates as they were; the fourth is installed
// without the path it brought.
TEST_F(CloudTemplates, NothingIsTakenFromABundleThatMayHarm) {
    CloudBooth &booth = newBooth();
    const QString secret = home.filePath("secret.png");
    replaceFile(secret, picture(Qt::black));
    // Puts the given members over the id and the name and has the server offer the result as a
    // template.
    const auto offer = [&](const QString &id, const QJsonObject &design, const QJsonObject &assets) {
        QJsonObject whole{{"id", id}, {"name", id}};
        for (auto member = design.begin(); member != design.end(); ++member)
            whole[member.key()] = *member;
        replaceFile(home.filePath("offer.json"),
                    json::compact(QJsonObject{{"id", id}, {"template", whole}, {"assets", assets}}));
        server.call({"template", home.filePath("offer.json")});
    };
    const auto element = [](const QString &path) { return QJsonObject{{"type", "image"}, {"assetPath", path}}; };
    QJsonArray many;
    for (int i = 0; i < 30'000; ++i)
        many << element("a");
    offer("tpl-many", {{"elements", many}}, {});
    QByteArray huge;
    QBuffer buffer(&huge);
    QImage::fromData(picture(Qt::red)).save(&buffer, "JPG");
    // In a JPEG the marker FF C0 is followed by two bytes of length and one of precision, then
    // height and width with two bytes each, hence the 5. The file stays small, but decoded at 4
    // bytes a pixel it would take 14.4 GB.
    huge.replace(huge.indexOf("\xFF\xC0") + 5, 4, "\xEA\x60\xEA\x60"); // says 60,000 × 60,000
    offer("tpl-huge", {{"elements", QJsonArray{element("a")}}},
          {{"a", QJsonObject{{"name", "a.png"}, {"data", QString(huge.toBase64())}}}});
    offer("tpl-path", {{"elements", QJsonArray{element(secret)}}}, {});
    // The id of a built-in template, with a number where an asset should be. The refused bundle
    // must not cost the booth the template it has.
    offer("tpl-001", {{"elements", QJsonArray()}}, {{"a", 5}});

    const QList<Template> before = booth.templates.templates();
    for (const QString id : {"tpl-many", "tpl-huge", "tpl-001"})
        EXPECT_THROW(booth.install(id), Problem) << id.toStdString();
    EXPECT_EQ(booth.templates.templates(), before);
    booth.install("tpl-path");
    // The path led to a picture that exists on this booth, yet the installed element has no path
    // at all.
    EXPECT_FALSE(booth.templates.findTemplate("tpl-path")->elements[0].assetPath);
}

TEST_F(CloudTemplates, TheOperatorReadsWhyThereIsNoList) {
    CloudBooth &booth = newBooth();
    // Healing comes before the return, so a fault meets one call of list() only.
    const auto reasonFor = [&](const QString &fault, int times) {
        server.fault("/api/templates/manifest", fault, times);
        const QString reason = problemOf(booth.cloud.list());
        server.heal();
        return reason;
    };
    EXPECT_EQ(reasonFor("login-page", 1), "云端返回了无法识别的响应，请稍后刷新或在反馈页上传日志");
    EXPECT_EQ(reasonFor("500", 1), "status 500");
    EXPECT_EQ(reasonFor("403", 1), ""); // introduces itself anew
    EXPECT_EQ(reasonFor("cut", 1), "暂时无法连接云端，请检查网络后刷新重试");
    // The server is healed by now and the list fails all the same: after a broken line the service
    // pauses, and retryNow() ends the pause. The status 500 above brought none, as the call after
    // it got through.
    EXPECT_TRUE(problemOf(booth.cloud.list()).startsWith("云模板加载失败：后台暂不可用"));
    booth.cloud.retryNow();
    EXPECT_EQ(problemOf(booth.cloud.list()), "");
    // Switched off in the settings, both directions are refused, although the server would answer.
    async::wait(booth.config.change([](Settings &settings) { settings.vendorCloudEnabled = false; }));
    EXPECT_EQ(problemOf(booth.cloud.list()), "厂商云未开启或 OSS 配置不完整");
    EXPECT_EQ(problemOf(booth.cloud.publish(designWith("a", "b"))), "厂商云未开启或 OSS 配置不完整");
}

// Whatever happens on the way, the booth has one version or another with its picture, and all else as it was.
TEST_F(CloudTemplates, AnInstalledOneIsAlwaysWhole) {
    CloudBooth &maker = newBooth(), &user = newBooth();
    const auto publish = [&](int version) {
        Template design = designWith("tpl-own", "flowers");
        design.name = QString::number(version);
        async::wait(maker.templates.change([&](TemplateLibrary &library) {
            // The version shows in the name, in the hue and in the cloud's number, so a mixture of
            // two versions is noticed. A hue has to stay below 360, which lasts until version 51
            // (357) or 102 steps.
            library.keep(TemplateAsset{.id = "flowers", .picture = picture(QColor::fromHsv(version * 7, 200, 200))});
            library.keep(design);
        }));
        EXPECT_EQ(async::wait(maker.cloud.publish(design)), version);
    };
    // The version that a booth has, 0 if none, after checking that name, picture and cloud number
    // belong together.
    const auto version = [&](const TemplateService &templates) {
        const Template *const mine = templates.findTemplate("tpl-own");
        if (!mine) return 0;
        const QByteArray shown = templates.assetsOf(*mine).find(*mine->elements[0].assetPath).read();
        EXPECT_EQ(shown, picture(QColor::fromHsv(mine->name.toInt() * 7, 200, 200)));
        EXPECT_EQ(templates.cloudVersions()["tpl-own"], mine->name.toInt());
        return mine->name.toInt();
    };
    const QList<Template> others = user.templates.templates();
    // The fixed seed gives the same faults in each run, so a failing step can be repeated.
    std::mt19937 chance(27);
    // Unset, zero or unreadable gives 20 steps.
    const int steps = qEnvironmentVariableIntValue("CLOUD_STEPS") ?: 20;
    int latest = 0, failures = 0;
    for (int step = 0; step < steps; ++step) {
        // A new version comes with every second step, over a good line. The steps between install
        // the same version again, whether or not it arrived before.
        if (step % 2 == 0) publish(++latest);
        const int before = version(user.templates);
        // Lives outside the switch so that the disk stays full during the installation. A 6
        // matches no case and leaves everything in order.
        std::optional<FullDisk> fullDisk;
        switch (chance() % 7) {
        case 0:
            server.line("down");
            break;
        case 1:
            server.line("cut", 200 + int(chance() % 2000));
            break;
        case 2:
            server.line("login-page");
            break;
        case 3:
            server.fault("/api/oss/presign", "500");
            break;
        case 4:
            server.fault("/api/oss/presign", "cut");
            break;
        case 5:
            fullDisk.emplace(chance() % 5000);
            break;
        }
        try {
            user.install("tpl-own");
            EXPECT_EQ(version(user.templates), latest);
        } catch (const Problem &problem) {
            ++failures;
            // After a failure the booth still has the version from before the step, or none if
            // there was none.
            EXPECT_EQ(version(user.templates), before) << problem.what();
        }
        // All faults end before the next step, because the maker publishes over the same server.
        fullDisk.reset();
        server.line("good");
        server.heal();
        user.cloud.retryNow();
    }
    // With 20 steps at least 6 have to fail; otherwise the faults missed the installation and the
    // test showed little.
    EXPECT_GT(failures, steps / 4);
    EXPECT_EQ(user.install("tpl-own").version, latest);
    EXPECT_EQ(user.templates.templates().first(others.size()), others);
    // A second service on the user's preferences and pictures, folder 1, sees only what was really
    // stored.
    TemplateService afterRestart(user.preferences, home.filePath("1/pictures"));
    async::wait(afterRestart.ensureLoaded());
    EXPECT_EQ(version(afterRestart), latest);
}
