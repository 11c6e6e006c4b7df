/*
 * Finds a maker's package on disk, tells how its host is started, and compares its files with the
 * SHA-256 digests in its manifest. locate() only looks whether the program and the manifest exist,
 * while validate() reads the files and throws at the first that differs. Configuration files are
 * copied to the user's folder last, after the digests have been compared.
 */
#include "cameras/makers/sdk_host_package.h"

#include "base/files.h"
#include "base/json.h"
#include "platform/file_digest/file_digest.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>

const QList<SdkMaker> &SdkHostPackage::makers() {
    static const QList<SdkMaker> makers{
        {"Sony", "索尼", 0x054C, "MacOS/libCr_Core.so", "MacOS"},
        {"Nikon", "尼康", 0x04B0, "Resources/NikonSDK/TypeCommon Module.bundle", "Resources/NikonSDK", true},
        {"Fujifilm", "富士", 0x04CB, "Resources/XAPI.bundle", "Resources"},
    };
    return makers;
}

std::optional<SdkHostPackage> SdkHostPackage::locate(const SdkMaker &maker) {
    const QString usual = QCoreApplication::applicationDirPath() + "/../Resources/camera_hosts/" + maker.key();
    // For Nikon this is QINGLAN_NIKON_HOST_ROOT. When it is set, its folder takes the place of the
    // one beside the application.
    const QByteArray variable = "QINGLAN_" + maker.key().toUpper().toUtf8() + "_HOST_ROOT";
    const SdkHostPackage package(maker, QDir::cleanPath(qEnvironmentVariable(variable, usual)));
    const bool isThere = QFileInfo(package.program().path).isFile() && QFileInfo(package.manifest()).isFile();
    return isThere ? std::optional(package) : std::nullopt;
}

QString SdkHostPackage::manifest() const { return pathOf("Resources/qinglan-sdk-manifest.json"); }

SdkHostProgram SdkHostPackage::program() const {
    return {.path = pathOf("MacOS/qinglan_" + maker_.key() + "_host"),
            .arguments = {"--sdk", pathOf(maker_.library)},
            .folder = pathOf(maker_.workingFolder)};
}

void SdkHostPackage::validate() const {
    const auto manifest = json::parseObject(readFile(this->manifest()));
    const bool isOurs = manifest && json::integer(*manifest, u"schemaVersion") == 1 &&
                        json::text(*manifest, u"vendor") == maker_.name &&
                        json::text(*manifest, u"sdkOrigin") == "official-development-package" &&
                        json::text(*manifest, u"hostImplementation") == "Qinglan";
    if (!isOurs) fail("SDK来源记录或辅助程序版本无效");
    const QJsonArray files = json::array(*manifest, u"files");
    if (files.isEmpty() && !maker_.keepsConfiguration) fail("SDK校验清单为空");
    for (const QJsonValue &file : files)
        checkFile(json::text(file.toObject(), u"path"), json::text(file.toObject(), u"sha256"));
    if (maker_.keepsConfiguration) placeConfiguration();
}

void SdkHostPackage::checkFile(const QString &path, const QString &digest) const {
    // Inner dots are resolved before the test: "a/../../b" becomes "../b" and is refused, "a/../b"
    // becomes "b" and passes.
    const QString clean = QDir::cleanPath(path);
    if (QDir::isAbsolutePath(clean) || clean == ".." || clean.startsWith("../")) fail("SDK清单路径超出运行目录");
    const QString contents = QFileInfo(pathOf("")).canonicalFilePath();
    const QString real = QFileInfo(pathOf(clean)).canonicalFilePath(); // empty: it is missing
    // The canonical path has its symbolic links followed, so a link that leads out of the package
    // shows here. The slash keeps a neighbour such as "Contents2" from counting as inside.
    if (!real.isEmpty() && !real.startsWith(contents + '/')) fail("SDK依赖指向运行目录之外");
    const QByteArray found = sha256OfFile(real);
    // An empty digest fails by itself, or it would equal that of a manifest entry without one.
    if (found.isEmpty() || found != digest.toUtf8()) fail("SDK文件校验失败：" + QFileInfo(clean).fileName());
}

void SdkHostPackage::fail(const QString &problem) const {
    throw Problem(maker_.chineseName + problem, "SDK_PACKAGE_REFUSED", folder_);
}

// What the user's other programs by this maker have there stays as it is.
void SdkHostPackage::placeConfiguration() const {
    const QString home = qEnvironmentVariable("HOME");
    if (home.isEmpty()) throw Problem("无法确定尼康SDK配置目录", "SDK_PACKAGE_REFUSED");
    const QString folder = home + "/Library/Preferences/Nikon/NXTether/";
    const auto shipped = [this](const QString &name) { return readFile(pathOf("Resources/NikonSDK/Config/" + name)); };
    QStringList names{"MaidLayer.config", "RangeValue.config", "DC_PTP_Config.config"};
    names.removeIf([&](const QString &name) { return shipped(name).isEmpty(); });
    if (names.isEmpty()) return;
    // All names are compared before the first file is written, so a conflict in the last one
    // leaves the folder as it was.
    for (const QString &name : names)
        if (QFile::exists(folder + name) && readFile(folder + name) != shipped(name))
            throw Problem("已有尼康/NX Tether配置与SDK版本不同，已保留原文件；请先备份并确认配置版本：" + name,
                          "SDK_PACKAGE_REFUSED");
    if (!QDir().mkpath(folder)) throw Problem("无法创建文件夹 " + folder, "SDK_PACKAGE_REFUSED");
    for (const QString &name : names)
        if (!QFile::exists(folder + name)) replaceFile(folder + name, shipped(name));
}

bool isNikonDModel(const QString &model) {
    // Matches "D850", "D 500" and "Df", but not "Z 6_2", nor the "DSC" in a longer name, where a
    // letter other than a final f follows the D.
    static const QRegularExpression pattern("\\bD\\s*(?:\\d|f\\b)", QRegularExpression::CaseInsensitiveOption);
    return pattern.match(model).hasMatch();
}
