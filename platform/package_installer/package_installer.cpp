/*
 * Verifies a package with debsig-verify and passes it to the separate helper install-update, which
 * outlives this process. The two then communicate through files beside the package: the outcome,
 * whose appearance says that the helper is ready, its log, and a lock held while it works. After a
 * restart isInstalling() has to be asked before takeOutcome(), which deletes what it reads.
 */
#include "platform/package_installer/package_installer.h"

#include "base/files.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

using namespace std::chrono_literals;

static QString outcomeFile(const QString &folder) { return folder + "/outcome"; }

QCoro::Task<bool> PackageInstaller::isSigned(QString package) const {
    QProcess check;
    check.setProgram("debsig-verify");
    check.setArguments(
        {"--quiet", "--policies-dir", keys_ + "/policies", "--keyrings-dir", keys_ + "/keyrings", package});
    QPromise<void> ended;
    ended.start();
    QObject::connect(&check, &QProcess::finished, &check, [&ended] { ended.finish(); });
    // finished isn't emitted for a program that couldn't start, so without this the wait would
    // last forever. After a crash it still comes.
    QObject::connect(&check, &QProcess::errorOccurred, &check, [&ended](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) ended.finish();
    });
    QFuture<void> end = ended.future();
    check.start();
    co_await end;
    const QString said = QString::fromUtf8(check.readAllStandardError()).trimmed();
    if (!said.isEmpty()) qWarning().noquote() << "[软件更新]" << said;
    // UnknownError is what error() returns when none has occurred.
    co_return check.error() == QProcess::UnknownError &&check.exitStatus() == QProcess::NormalExit &&check.exitCode() ==
        0;
}

QCoro::Task<> PackageInstaller::handOver(QString package, QByteArray sha256) const {
    const QString outcome = outcomeFile(QFileInfo(package).path());
    // An outcome left from before would end the wait below at once.
    QFile::remove(outcome);
    const QString program = QCoreApplication::applicationFilePath();
    const QStringList arguments{
        QString::number(QCoreApplication::applicationPid()), package, sha256, keys_, outcome, program};
    const bool isStarted = QProcess::startDetached(QCoreApplication::applicationDirPath() + "/install-update",
                                                   arguments + QCoreApplication::arguments().mid(1));
    if (!isStarted) throw Problem("更新助手无法启动", noHelper);
    QElapsedTimer waited;
    for (waited.start(); !QFile::exists(outcome);) {
        if (waited.hasExpired(20'000)) throw Problem("助手就绪超时", "helper_silent");
        QTimer pause;
        pause.start(50ms);
        co_await pause;
    }
}

bool PackageInstaller::isInstalling(const QString &folder) {
    const int lock = ::open(QFile::encodeName(outcomeFile(folder) + ".lock").constData(), O_RDONLY | O_CLOEXEC);
    if (lock < 0) return false;
    // The lock is only probed: if it is got, closing the descriptor gives it back. The system
    // drops a dead helper's lock, so a leftover lock file alone doesn't count.
    const bool isHeld = ::flock(lock, LOCK_EX | LOCK_NB) != 0;
    ::close(lock);
    return isHeld;
}

QString PackageInstaller::takeOutcome(const QString &folder) {
    QFile file(outcomeFile(folder));
    if (!file.open(QFile::ReadOnly)) return {};
    const QString outcome = QString::fromUtf8(file.readAll()).trimmed();
    const QString said = QString::fromUtf8(readFile(file.fileName() + ".log")).trimmed();
    qInfo().noquote() << "[软件更新] 上次安装:" << outcome << said.right(2000); // by the system
    file.remove();
    QFile::remove(file.fileName() + ".log");
    // Still "waiting" means that the helper ended without writing a result.
    return outcome == "waiting" ? "cut_off" : outcome; // such as by a power failure
}
