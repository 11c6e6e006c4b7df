/*
 * Takes releases from publishing to the point of installing, against a local server and packages
 * made for the test. publish() puts a package on the server and lets the checker find it,
 * download() fetches it into a temporary folder, and install() then meets a busy booth or a
 * package it must not accept. Checker, installer and guard share one set of members, so what one
 * step leaves behind is there for the next.
 */
#include "base/files.h"
#include "base/wait.h"
#include "cloud/core/update_checker.h"
#include "cloud/core/update_installer.h"
#include "testing/maker_server.h"
#include "testing/signed_packages.h"
#include "testing/wait.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

class UpdateTest : public testing::Test {
protected:
    UpdateTest() { async::wait(config_.load()); }
    ~UpdateTest() override {
        // Requests are closed and awaited here, while the members that their coroutines use still
        // exist.
        http_.close();
        EXPECT_TRUE(async::finishAll(30s));
        qunsetenv("BOOTH_SERVER");
    }

    Release publish(const QString &version, bool isSigned = false) {
        server_.call({"publish", maker_.make(version, isSigned, 300'000), "更稳定"});
        async::wait(checker_.check());
        // A default Release comes back if the check has found nothing newer, and the test then
        // fails at the download.
        return checker_.newer().value_or(Release());
    }
    UpdateInstaller::State download(const Release &release) {
        async::wait(installer_.download(release));
        return installer_.state();
    }
    QStringList files() const { return QDir(folder_.filePath("updates")).entryList(QDir::Files); }

    const SignedPackages maker_;
    MakerServer server_;
    // A member so that it runs in the order of declaration: after the server has an address and
    // before the config and what builds on it.
    const bool isNamed_ = qputenv("BOOTH_SERVER", server_.address().toUtf8());
    QTemporaryDir folder_;
    PreferencesStore preferences_{folder_.filePath("preferences.sqlite")};
    AppConfig config_{preferences_};
    HttpClient http_{server_.authority()};
    VendorApi api_{http_, config_};
    UpdateChecker checker_{api_, preferences_, {"4.7.149", "1045", "v1.035测试版"}};
    InstallGuard guard_;
    UpdateInstaller installer_{api_, guard_, PackageInstaller(maker_.keys()), folder_.filePath("updates"),
                               [] { FAIL() << "nothing here may close the booth"; }};
};

TEST_F(UpdateTest, TheServerTellsOfAReleaseAndTheOperatorPutsItOff) {
    checker_.start();
    // start() has to come first, as the checker listens only once its timers run. This call asks
    // at once instead of after the first 3 seconds.
    checker_.checkIfDue();                                                           // and listens
    ASSERT_TRUE(waitFor([&] { return checker_.state() == UpdateChecker::Failed; })); // none yet
    server_.call({"publish", maker_.make("4.7.150-1046", false)});
    // The test itself starts no check after publishing; the checker has to learn of the release by
    // its stream or its timer.
    ASSERT_TRUE(waitFor([&] { return checker_.newer().has_value(); }));
    async::wait(checker_.putOff());
    EXPECT_TRUE(checker_.isPutOff());

    // Shares only the preferences with the first checker, so being put off must come from what was
    // stored there.
    UpdateChecker next(api_, preferences_, {"4.7.149", "1045", ""}); // after a restart
    async::wait(next.check());
    EXPECT_TRUE(next.newer() && next.isPutOff());
    server_.fault("/api/app/releases", "503");
    async::wait(next.check());
    EXPECT_EQ(next.state(), UpdateChecker::Failed);
    EXPECT_TRUE(next.newer().has_value()); // still known
    publish("4.7.151-1047");
    // The delay belongs to 4.7.150, so a newer release is offered again although the day is not
    // over.
    EXPECT_FALSE(checker_.isPutOff());
}

TEST_F(UpdateTest, OnlyAWholePackageIsKept) {
    const Release release = publish("4.7.150-1046");
    for (const char *fault : {"cut", "changed", "503", "login-page", "redirect"}) {
        server_.fault("/site/downloads", fault, 9, server_.address() + "/elsewhere");
        EXPECT_EQ(download(release), UpdateInstaller::Failed) << fault;
        EXPECT_EQ(installer_.remark().key, "update_download_failed");
        // A failed download must leave neither the package nor a partial file.
        EXPECT_TRUE(files().isEmpty()) << fault;
        server_.heal();
    }
    server_.fault("/site/downloads", "half"); // and then silence
    auto downloading = async::Shared<void>(installer_.download(release)).future();
    // Waits for the first bytes so that cancel() meets a running download. Being cancelled ends in
    // Idle and not in Failed.
    ASSERT_TRUE(waitFor([&] { return installer_.received() > 0; }));
    installer_.cancel();
    ASSERT_TRUE(waitFor([&] { return downloading.isFinished(); }));
    EXPECT_EQ(installer_.state(), UpdateInstaller::Idle);
    EXPECT_TRUE(files().isEmpty());

    EXPECT_EQ(download(release), UpdateInstaller::Ready);
    EXPECT_EQ(files().size(), 1);
    writeSynced(folder_.filePath("updates/x.deb.part"), "killed while it was fetched");
    EXPECT_EQ(async::wait(installer_.tidy()), "");
    // The partial file is gone and the finished package is still there.
    EXPECT_EQ(files().size(), 1);
    // With the server stopped, Ready can only come from the package on disk.
    server_.stop();
    EXPECT_EQ(download(release), UpdateInstaller::Ready); // it is there already
}

TEST_F(UpdateTest, ABusyBoothAndAChangedPackageAreLeftAlone) {
    const Release release = publish("4.7.150-1046", true);
    ASSERT_EQ(download(release), UpdateInstaller::Ready);
    int asked = 0, busyFrom = 0;
    // busyFrom is the number of questions answered with "not busy" first. With 0 the first is
    // already busy; with 1 the first passes and the second, asked later in the same install, is
    // busy.
    guard_.add([&] { return asked++ >= busyFrom ? QString("update_busy_printing") : QString(); });
    async::wait(installer_.install(release));
    EXPECT_EQ(installer_.remark().key, "update_busy_kept");
    asked = 0;
    busyFrom = 1; // a print begins while the package is proven
    async::wait(installer_.install(release));
    EXPECT_EQ(installer_.state(), UpdateInstaller::Ready);
    EXPECT_EQ(installer_.remark().key, "update_busy");
    // The guard must let work go on after an install that was broken off.
    EXPECT_NO_THROW(guard_.refuseWork());

    // Far more than is asked here, so from now on the booth is never busy and only the package can
    // stop an install.
    busyFrom = 1000;
    const QString package = folder_.filePath("updates/" + files().value(0));
    QByteArray bytes = readFile(package);
    // Flips one bit and keeps the size, so only a check of the contents can tell.
    bytes[bytes.size() / 2] ^= 1;
    writeSynced(package, bytes);
    async::wait(installer_.install(release));
    EXPECT_EQ(installer_.state(), UpdateInstaller::Failed);
    EXPECT_EQ(installer_.remark().detail, "update_step_verify");

    // Not signed, unlike the first one. It downloads well because it matches the list, and is
    // turned down only at the install.
    const Release foreign = publish("4.7.151-1");
    ASSERT_EQ(download(foreign), UpdateInstaller::Ready);
    async::wait(installer_.install(foreign));
    EXPECT_EQ(installer_.state(), UpdateInstaller::Failed);
    EXPECT_NO_THROW(guard_.refuseWork());
}

} // namespace
