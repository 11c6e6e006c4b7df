/*
 * Checks what is decided before a maker's SDK runs: whether its package is intact, whether Nikon's
 * configuration can be put into the home folder, and which USB bodies belong to the host. The
 * first two tests change a temporary copy of a simulated package and let SdkHostDriver or
 * SdkHostPackage judge it; the last one feeds hostedBodies() a table.
 */
#include "sdk_host_booth.h"

#include "cameras/makers/hosted_bodies.h"

#include <QProcess>
#include <QSignalSpy>

TEST_F(SdkHostTest, RunsNothingOfADamagedPackage) {
    const QString manifest = "Resources/qinglan-sdk-manifest.json", library = "MacOS/libCr_Core.so";
    const struct {
        QString file;
        // Gets the bytes of the file and returns what is written back into the copy.
        std::function<QByteArray(QByteArray)> damage;
        QString problem;
    } cases[] = {
        {library, [](QByteArray bytes) { return bytes + " "; }, "索尼SDK文件校验失败：libCr_Core.so"},
        {manifest, [](QByteArray text) { return text.replace("sion\": 1", "sion\": 2"); },
         "索尼SDK来源记录或辅助程序版本无效"},
        {manifest, [](QByteArray text) { return text.left(text.indexOf("[") + 1) + "]}"; }, "索尼SDK校验清单为空"},
        {manifest, [](QByteArray text) { return text.replace("MacOS/lib", "../lib"); }, "索尼SDK清单路径超出运行目录"},
        {manifest, [](QByteArray text) { return text.replace("MacOS/lib", "/etc/lib"); },
         "索尼SDK清单路径超出运行目录"},
        {manifest, [](QByteArray text) { return text.replace("MacOS/libCr_Core.so", "passwd"); },
         "索尼SDK依赖指向运行目录之外"},
    };
    for (const auto &one : cases) {
        const QTemporaryDir copy;
        ASSERT_EQ(QProcess::execute("cp", {"-r", simulatedHost("sony") + "/Contents", copy.path()}), 0);
        // The last case points the manifest at this link, whose own path is inside the package
        // while its target is not.
        ASSERT_TRUE(QFile::link("/etc/passwd", copy.filePath("Contents/passwd")));
        const QString file = copy.filePath("Contents/" + one.file);
        replaceFile(file, one.damage(readFile(file)));
        SdkHostDriver &driver = makeDriver({sony(), copy.path()});
        QSignalSpy refused(&driver, &SdkHostDriver::packageRefused);
        // The second attempt must fail with the same text, but packageRefused is emitted once for
        // both.
        for (int again = 0; again < 2; ++again)
            EXPECT_EQ(failureOf(driver.discover()), one.problem);
        EXPECT_EQ(refused.size(), 1);
    }
}

TEST_F(SdkHostTest, NikonsConfigurationIsPlacedButNeverReplaced) {
    const SdkMaker &nikon = SdkHostPackage::makers()[1];
    const QTemporaryDir copy;
    ASSERT_EQ(QProcess::execute("cp", {"-r", simulatedHost("nikon") + "/Contents", copy.path()}), 0);
    const QString shipped = copy.filePath("Contents/Resources/NikonSDK/Config/"), home = qEnvironmentVariable("HOME");
    const QString users = folder.filePath("Library/Preferences/Nikon/NXTether/");
    ASSERT_TRUE(QDir().mkpath(shipped) && QDir().mkpath(users));
    // Each file holds its own name, so a copy can be recognised by its content.
    for (const char *name : {"MaidLayer.config", "RangeValue.config", "DC_PTP_Config.config"})
        replaceFile(shipped + name, name);
    replaceFile(users + "RangeValue.config", "another version");
    // The package looks for the preferences below HOME, which is moved into the test's folder and
    // put back further down.
    qputenv("HOME", folder.path().toUtf8());
    const SdkHostPackage package(nikon, copy.path());
    // One differing file refuses the package, and nothing is placed: the folder still holds just
    // that file. Once its content equals the shipped one, validation passes and the missing files
    // are copied.
    EXPECT_THROW(package.validate(), Problem);
    EXPECT_EQ(QDir(users).entryList(QDir::Files).size(), 1);
    replaceFile(users + "RangeValue.config", "RangeValue.config");
    package.validate();
    EXPECT_EQ(readFile(users + "MaidLayer.config"), "MaidLayer.config");
    qputenv("HOME", home.toUtf8());

    for (const char *model : {"D850", "NIKON D 750", "Df"})
        EXPECT_TRUE(isNikonDModel(model)) << model;
    EXPECT_FALSE(isNikonDModel("Z 6"));
}

TEST(HostedBodies, AreToldByTheirNamesWhereThereAreMore) {
    const auto body = [](const char *name) { return UsbDevice{.path = name, .name = name}; };
    const UsbDevice z6 = body("NIKON DSC Z 6"), z62 = body("NIKON DSC Z 6_2"), d850 = body("NIKON DSC D850");
    const struct {
        QStringList listed;
        std::vector<UsbDevice> bodies, hosted;
    } cases[] = {
        {{}, {z6}, {}},
        {{"anything"}, {z6}, {z6}},
        {{"Z6_2"}, {z6, z62, d850}, {z62}},
        {{"Z 6", "Z 6_2"}, {z6, z62, d850}, {z6, z62}},
        {{"anything"}, {z6, d850}, {z6, d850}},
        {{"Z 6"}, {z6, z6}, {z6, z6}}, // only one of them can be used
    };
    // Spaces don't matter, but the rest does: Z6_2 picks the Z 6_2 and not the Z 6. A single body
    // is taken under any listed name, and where no name fits, all bodies are. Without a listed
    // camera none is.
    for (const auto &[listed, bodies, hosted] : cases) {
        CameraList cameras;
        for (const QString &model : listed)
            cameras.push_back({.model = model});
        EXPECT_EQ(hostedBodies(cameras, bodies), hosted) << listed.join(", ").toStdString();
    }
}
