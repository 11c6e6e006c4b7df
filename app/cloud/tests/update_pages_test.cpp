/*
 * Opens the update pages in a real view and clicks through them as an operator would, against a
 * test server that publishes signed packages. A click reaches the model, which drives the checker
 * and the installer; the tests then wait for the model's texts, since the answers come in later.
 * The fixture gives the booth a fixed version to compare releases with and a guard that refuses to
 * install, so a run ends at the busy message.
 */
#include "cloud/tests/store_booth.h"
#include "cloud/updates/update_model.h"
#include "platform/app_paths/app_paths.h"
#include "testing/page.h"
#include "testing/signed_packages.h"
#include "testing/wait.h"

#include <gtest/gtest.h>

namespace {

class UpdatePagesTest : public testing::Test {
protected:
    UpdatePagesTest() {
        async::wait(locale_.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        mode_.set(AppMode::admin);
        // The guard names a reason to wait, so an install that is asked for ends in a problem
        // text. The callback given to installer_ fails the test if the installer gets past this.
        guard_.add([] { return QString("update_busy_printing"); });
    }

    const SignedPackages maker_;
    MakerServer server_;
    // Initialised for its side effect. Members are built in the order they are declared, so this
    // has to stay after server_, whose address it needs, and before booth_, which finds the server
    // through the environment.
    const bool isNamed_ =
        qputenv("BOOTH_SERVER", server_.address().toUtf8()) &&
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // never the developer's own keyring
    QTemporaryDir folder_;
    StoreBooth booth_{server_, folder_.path()};
    LocaleService locale_{booth_.preferences, AppPaths::shipped("lib/l10n")};
    AppModeHolder mode_;
    Navigator navigator_{mode_};
    InstallGuard guard_;
    UpdateChecker checker_{booth_.api, booth_.preferences, {"4.7.149", "1045", "v1.035测试版"}};
    UpdateInstaller installer_{booth_.api, guard_, PackageInstaller(maker_.keys()), folder_.filePath("updates"),
                               [] { FAIL() << "the booth is busy"; }};
    UpdateModel model_{{checker_, installer_, locale_, navigator_}};
    QQuickView view_;
};

TEST_F(UpdatePagesTest, TheOperatorFetchesAReleaseFromItsNotice) {
    ASSERT_TRUE(page::open(view_, "Cloud/updates/UpdateNotice", model_, {1015, 744}));
    EXPECT_EQ(model_.notice(), "");
    server_.call({"publish", maker_.make("4.7.150-1046", false), "打印更快，预览更稳定。\n修复了相机断开后的问题。"});
    async::wait(checker_.check());
    ASSERT_TRUE(page::placeOf(view_, "updateView"));
    EXPECT_TRUE(page::savePicture(view_, "update_notice"));
    ASSERT_TRUE(page::click(view_, "updateView"));
    ASSERT_TRUE(page::placeOf(view_, "updateMain"));
    EXPECT_TRUE(page::savePicture(view_, "update_dialog"));
    ASSERT_TRUE(page::click(view_, "updateMain"));
    ASSERT_TRUE(waitFor([&] { return model_.dialog()->isReady(); }));
    // The package is already fetched here, so the fault hits the check that comes before
    // installing. The dialog has to show the failed check and still let the operator press again.
    server_.fault("/api/app/releases", "503");
    ASSERT_TRUE(page::click(view_, "updateMain"));
    EXPECT_TRUE(waitFor([&] { return model_.dialog()->problem() == locale_.text("update_check_failed"); }));
    ASSERT_TRUE(page::click(view_, "updateMain")); // now it installs, if the booth has time
    ASSERT_TRUE(waitFor([&] { return !model_.dialog()->problem().isEmpty(); }));
    EXPECT_TRUE(page::savePicture(view_, "update_busy"));
    ASSERT_TRUE(page::click(view_, "updateClose"));
    EXPECT_TRUE(waitFor([&] { return model_.notice().isEmpty(); })); // for a day
}

TEST_F(UpdatePagesTest, TheSettingsTellWhetherTheBoothIsCurrent) {
    ASSERT_TRUE(page::open(view_, "Cloud/updates/UpdateCard", model_, {840, 400}));
    ASSERT_TRUE(page::click(view_, "updateCheck"));
    EXPECT_TRUE(waitFor([&] { return checker_.state() == UpdateChecker::Failed; }));
    // The same version and build as checker_ was given, 4.7.149 and 1045, so there is nothing to
    // offer.
    server_.call({"publish", maker_.make("4.7.149-1045", false)});
    ASSERT_TRUE(page::click(view_, "updateCheck"));
    EXPECT_TRUE(waitFor([&] { return model_.status() == locale_.text("update_current"); }));
    // Build 1 is lower than 1045, yet this release is offered, because 4.8.0 is above 4.7.149.
    server_.call({"publish", maker_.make("4.8.0-1", false)});
    ASSERT_TRUE(page::click(view_, "updateCheck"));
    ASSERT_TRUE(page::placeOf(view_, "updateOpen"));
    EXPECT_TRUE(page::savePicture(view_, "update_card"));
}

} // namespace
