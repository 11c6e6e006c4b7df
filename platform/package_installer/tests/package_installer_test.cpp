/*
 * Runs the real install-update helper on packages that are signed, unsigned, signed by a stranger
 * or altered, with shell scripts in place of the system's tools and the booth. Files that the
 * scripts create show what was called. A second test kills a waiting helper to check that the lock
 * and the outcome tell a working one from a dead one.
 */
#include "platform/file_digest/file_digest.h"
#include "platform/package_installer/package_installer.h"
#include "testing/wait.h"

#include "base/files.h"
#include "base/wait.h"
#include "testing/signed_packages.h"
#include "testing/wait.h"

#include <QCryptographicHash>
#include <gtest/gtest.h>

namespace {

// What the helper does once the booth has closed: a package that has changed, or that its maker hasn't signed, never
// gets as far as the system, and the booth opens again each time.
TEST(PackageInstaller, InstallsOnlyWhatTheMakerHasSigned) {
    const SignedPackages maker, stranger;
    const PackageInstaller installer(maker.keys());
    const QTemporaryDir folder;
    const QString outcome = folder.filePath("outcome"), opened = folder.filePath("opened");
    const QString tools = folder.filePath("tools"), booth = tools + "/booth", asked = folder.filePath("asked");
    QDir().mkpath(tools);
    QDir().mkpath(folder.filePath("updates"));
    // pkcon notes that it was asked and goes on only if the earlier interruption has been cleared.
    // pkexec clears it, but for exactly `dpkg --configure -a`. booth creates the file named by its
    // first argument.
    for (const auto &[name, script] :
         {std::pair("pkcon", "touch $ASKED; [ ! -e $DPKG_ADMINDIR/updates/0001 ] && eval \"$SYSTEM\""),
          std::pair("pkexec", "[ \"$*\" = 'dpkg --configure -a' ] && rm $DPKG_ADMINDIR/updates/0001"),
          std::pair("booth", "touch $1")}) {
        writeSynced(tools + "/" + name, "#!/bin/sh\n" + QByteArray(script));
        QFile::setPermissions(tools + "/" + name, QFile::ReadOwner | QFile::ExeOwner);
    }

    const QString good = maker.make("4.7.150-1046"), unsigned_ = maker.make("4.7.151-1", false);
    const QString foreign = stranger.make("4.7.152-1"), changed = folder.filePath("changed.deb");
    QByteArray bytes = readFile(good);
    // An ar header has 60 bytes and starts with the member's name, so 80 bytes on lies 20 bytes
    // inside the packed contents. One flipped bit there leaves the archive's structure whole but
    // changes what was signed.
    bytes[bytes.indexOf("data.tar") + 80] ^= 1;
    writeSynced(changed, bytes);
    EXPECT_EQ(sha256OfFile(good), QCryptographicHash::hash(readFile(good), QCryptographicHash::Sha256).toHex());

    // Puts an identical copy in the booth's place, as an installation would. Next to the "exit 0"
    // case it shows that a replaced program, not the exit code, makes the outcome "installed".
    const char *const installs = "cp -p $BOOTH $BOOTH.new && mv -f $BOOTH.new $BOOTH";
    const struct {
        QString package, digestOf;
        bool isSigned;
        const char *outcome, *system;
    } cases[] = {
        {good, good, true, "installed", installs},
        {good, good, true, "refused", "exit 5"},
        {good, good, true, "refused", "exit 0"}, // it does so when it reaches no system service
        {good, changed, true, "changed", installs},
        {changed, changed, false, "changed", installs},
        {unsigned_, unsigned_, false, "changed", installs},
        {foreign, foreign, false, "changed", installs},
    };
    for (const auto &[package, digestOf, isSigned, expected, system] : cases) {
        EXPECT_EQ(async::wait(installer.isSigned(package)), isSigned) << package.toStdString();
        QFile::remove(asked);
        QFile::remove(opened);
        // Written anew for each case, as pkexec removes it whenever a round gets that far.
        writeSynced(folder.filePath("updates/0001"), "an earlier installation was cut off");
        QProcess helper;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("PATH", tools + ":" + environment.value("PATH"));
        environment.insert("SYSTEM", system);
        environment.insert("DPKG_ADMINDIR", folder.path());
        environment.insert("BOOTH", booth);
        environment.insert("ASKED", asked);
        helper.setProcessEnvironment(environment);
        // Above Linux's highest possible process number, 4,194,304, so there is no such process to
        // wait for.
        const QString nobody = "99999999"; // the booth that has closed
        helper.start(QCoreApplication::applicationDirPath() + "/install-update",
                     {nobody, package, sha256OfFile(digestOf), maker.keys(), outcome, booth, opened});
        ASSERT_TRUE(helper.waitForFinished(60'000));
        EXPECT_EQ(PackageInstaller::takeOutcome(folder.path()), expected) << package.toStdString();
        // A package that fails the check must not reach pkcon, while a refusal comes from pkcon
        // itself.
        EXPECT_EQ(QFile::exists(asked), qstrcmp(expected, "changed") != 0) << package.toStdString();
        EXPECT_TRUE(QFile::exists(opened));
    }
}

// A booth that opens while the system installs must neither report nor disturb it.
TEST(PackageInstaller, KnowsAHelperThatWorksFromOneThatWasCutOff) {
    const QTemporaryDir folder;
    const QString outcome = folder.filePath("outcome");
    QProcess helper;
    // This test's own process number keeps the helper waiting, so the package, digest and keys
    // needn't exist.
    helper.start(QCoreApplication::applicationDirPath() + "/install-update",
                 {QString::number(QCoreApplication::applicationPid()), "package", "digest", "keys", outcome, "true"});
    ASSERT_TRUE(waitFor([&] { return QFile::exists(outcome); }));
    EXPECT_TRUE(PackageInstaller::isInstalling(folder.path()));
    // A killed helper can't tidy up: its outcome stays as it was, while the lock goes with the
    // process.
    helper.kill();
    ASSERT_TRUE(waitFor([&] { return !PackageInstaller::isInstalling(folder.path()); }));
    EXPECT_EQ(PackageInstaller::takeOutcome(folder.path()), "cut_off");
}

} // namespace
