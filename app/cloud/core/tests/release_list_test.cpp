/*
 * Checks how a list of packages becomes one newest release, when that release counts as newer than
 * the build at hand, and which ones can be installed. List cases start from one sound entry and
 * change only the fields they are about, so the outcome can be put down to that change. The
 * functions under test get JSON and plain values directly, so no server has to run.
 */
#include "cloud/core/release_list.h"

#include "base/problem.h"

#include <QJsonArray>
#include <gtest/gtest.h>

namespace {

const PresentBuild present{"4.7.149", "1045", "v1.035测试版"};

QJsonObject entry(const QJsonObject &changes = {}) {
    QJsonObject entry{{"platform", "macOS"},
                      {"version", "4.7.150"},
                      {"build", 1046},
                      {"file", "booth.deb"},
                      {"downloadPath", "/site/downloads/booth.deb"},
                      {"sha256", QString(64, 'a')},
                      {"bytes", 5}};
    // A key that the sound entry lacks, such as "channel" or "published", is added the same way as
    // an existing one is replaced.
    for (auto change = changes.begin(); change != changes.end(); ++change)
        entry[change.key()] = change.value();
    return entry;
}

// "" if the list is refused.
QString newestOf(const QJsonArray &packages) {
    try {
        return newestRelease({{"packages", packages}}, QUrl("https://maker.example")).version;
    } catch (const Problem &) {
        return {};
    }
}

TEST(ReleaseList, TellsWhatIsNewer) {
    // Version parts compare as numbers, so 4.10.0 is above 4.7.149. The build decides only between
    // equal versions: 9999 does not lift 4.7.148. With both equal, being stable makes a release
    // newer, but a build that is no number does not. The last case has a higher build and is still
    // not newer, as it bears the label of the present one.
    const struct {
        const char *version, *build;
        bool isStable, isNewer;
        const char *label = "";
    } cases[] = {
        {"4.7.150", "1", false, true},     {"4.10.0", "", false, true},
        {"4.7.148", "9999", true, false},  {"4.7.149", "1046", false, true},
        {"4.7.149", "1045", false, false}, {"4.7.149", "1045", true, true},
        {"4.7.149", "x", true, false},     {"4.7.149", "1046", true, false, "v1.035测试版"},
    };
    for (const auto &[version, build, isStable, expected, label] : cases) {
        const Release release{.version = version, .build = build, .displayVersion = label, .isStable = isStable};
        EXPECT_EQ(isNewer(release, present), expected) << version << " " << build;
    }
}

TEST(ReleaseList, TakesTheNewestOfSoundEntries) {
    const QJsonObject beta = entry({{"channel", "内测版"}}), stable = entry({{"channel", "Beta"}});
    const auto newest = [](const QJsonArray &packages) {
        return newestRelease({{"packages", packages}}, QUrl("https://maker.example"));
    };
    // Both entries have the same version and build, so swapping them shows that the pick does not
    // hang on their order.
    EXPECT_TRUE(newest({beta, stable}).isStable);
    EXPECT_TRUE(newest({stable, beta}).isStable);
    EXPECT_EQ(newest({beta, stable}).page.toString(), "https://maker.example/site/pages/download.html?channel=stable");
    EXPECT_EQ(newestOf({entry({{"version", "4.9.9"}}), entry({{"version", "4.10.0"}}), entry()}), "4.10.0");
    // A size of 0 refuses the list further down. Here it does no harm, as the entry is for another
    // platform.
    EXPECT_EQ(newestOf({entry({{"platform", "Windows"}, {"bytes", 0}}), entry()}), "4.7.150");
    EXPECT_EQ(newestOf({entry({{"published", false}, {"version", "9.0.0"}}), entry()}), "4.7.150");
    EXPECT_EQ(newestOf({}), "");

    // One unsound entry refuses the whole list, although a sound one stands beside it.
    const QJsonObject wrong[] = {
        {{"sha256", QString(64, 'A')}},
        {{"downloadPath", "/site/downloads/../x.deb"}},
        {{"downloadPath", "https://other.example/site/downloads/booth.deb"}},
        {{"file", "a b.deb"}, {"downloadPath", "/site/downloads/a b.deb"}},
        {{"bytes", 0}},
        {{"bytes", 1.5}},
        {{"date", 5}},
        {{"version", "4.7"}},
    };
    for (const QJsonObject &changes : wrong)
        EXPECT_EQ(newestOf({entry(), entry(changes)}), "") << changes.keys().join(' ').toStdString();
}

TEST(ReleaseList, OnlyDebianPackagesCanBeInstalled) {
    const auto path = [](const char *path, qint64 bytes = 1) { return Release{.bytes = bytes, .path = path}; };
    // The limit itself, 4 GiB or 4294967296 bytes, still passes and one byte more does not.
    EXPECT_TRUE(isInstallable(path("/site/downloads/booth.deb", 4LL << 30)));
    EXPECT_FALSE(isInstallable(path("/site/downloads/booth.deb", (4LL << 30) + 1)));
    EXPECT_FALSE(isInstallable(path("/site/downloads/booth.dmg")));
    EXPECT_FALSE(isInstallable(path("/site/downloads/a/booth.deb")));
}

} // namespace
