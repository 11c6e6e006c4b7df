/*
 * Fetches a release package into a folder of its own, proves it by size and SHA-256, and later
 * gives it to the package installer. Bytes arrive in a file ending in .part, which gets its final
 * name only once it is proven. The state is then Ready, and install() goes on only from there and
 * for that same release. State, remark and progress are told through changed().
 */
#include "cloud/core/update_installer.h"

#include "base/files.h"
#include "base/worker.h"
#include "platform/file_digest/file_digest.h"

#include <sys/statvfs.h>

namespace {

constexpr qint64 sparedForPhotos = 2LL << 30;

QString fileName(const Release &release) { return release.sha256 + "-" + release.path.section('/', -1); }

// Makes it as well.
void emptyFolder(const QString &folder) {
    QDir().mkpath(folder);
    for (const QString &name : QDir(folder).entryList(QDir::Files))
        QFile::remove(folder + "/" + name);
}

} // namespace

UpdateInstaller::UpdateInstaller(VendorApi &api, InstallGuard &guard, PackageInstaller packages, QString folder,
                                 std::function<void()> quit)
    : api_(api), guard_(guard), packages_(std::move(packages)), folder_(std::move(folder)), quit_(std::move(quit)) {}

// A whole package stays: the next download finds it. Unless photos need its place.
QCoro::Task<QString> UpdateInstaller::tidy() {
    const auto work = [folder = folder_, isShort = !hasRoomFor(0)] {
        if (PackageInstaller::isInstalling(folder)) return QString(); // the next start tells
        const QString outcome = PackageInstaller::takeOutcome(folder);
        // A name ending in .deb.part doesn't end in .deb, so the rest of a broken download goes in
        // any case.
        for (const QString &name : QDir(folder).entryList(QDir::Files))
            if (isShort || outcome == "installed" || !name.endsWith(".deb")) QFile::remove(folder + "/" + name);
        return outcome;
    };
    auto tidying = async::inWorker(work);
    co_return co_await tidying;
}

void UpdateInstaller::set(State state, const Remark &remark) {
    state_ = state;
    remark_ = remark;
    emit changed();
}

bool UpdateInstaller::hasRoomFor(qint64 bytes) const {
    const QString place = QFile::exists(folder_) ? folder_ : QFileInfo(folder_).path();
    struct statvfs disk;
    if (::statvfs(QFile::encodeName(place).constData(), &disk) != 0) return true; // writing will tell
    // Signed numbers let the difference fall below zero instead of wrapping. With 3 GiB free, a
    // package of 1.5 GiB is refused and one of 0.5 GiB passes.
    return qint64(disk.f_bavail) * qint64(disk.f_frsize) - bytes >= sparedForPhotos;
}

QCoro::Task<> UpdateInstaller::download(Release release) {
    // A fetch would replace package_ and could empty the folder while the installer still needs
    // the file.
    if (state_ == Installing) co_return;
    auto fetching = downloading_.run([this, release] { return fetch(release); });
    co_await fetching;
}

void UpdateInstaller::cancel() { stop_.request_stop(); }

QCoro::Task<> UpdateInstaller::fetch(Release release) {
    // A stop can't be taken back, so each fetch needs a fresh source.
    stop_ = {};
    const std::stop_token stop = stop_.get_token();
    const QString package = folder_ + "/" + fileName(release), part = package + ".part";
    release_ = release;
    package_ = package;
    received_ = 0;
    isDiskShort_ = false;
    set(Downloading);
    try {
        if (!isInstallable(release)) throw Problem("安装包地址或校验信息无效，请重新检查更新", "no_package");
        auto looking = isProven(package, release);
        const bool isThere = co_await looking;
        if (!isThere) {
            // Old packages go before the disk is asked, so their space counts as free.
            auto tidying = async::inWorker([folder = folder_] { emptyFolder(folder); });
            co_await tidying;
            if (!hasRoomFor(release.bytes)) throw Problem("磁盘空间不足", "disk");
            const auto progress = [this, left = release.bytes](qint64 received) {
                received_ = received;
                // Asks with 0 because what is written so far is already missing from the free
                // space. The flag is set before the stop, so the catch below can tell a short disk
                // from the operator's cancel.
                isDiskShort_ = !hasRoomFor(0);
                if (isDiskShort_) stop_.request_stop();
                emit changed();
            };
            auto receiving = api_.download(release.path, part, release.bytes, progress, stop);
            co_await receiving;
            set(Verifying);
            auto proving = isProven(part, release);
            const bool isWhole = co_await proving;
            if (!isWhole) throw Problem("安装包校验失败", "changed");
            auto keeping = async::inWorker([part, package] { moveSynced(part, package); });
            co_await keeping;
        }
        // A stop during the proof or the move ends here. The package has its final name by then
        // and stays for the next download.
        if (stop.stop_requested()) throw Problem("已停止", HttpClient::stopped);
        received_ = release.bytes;
        set(Ready);
    } catch (const Problem &problem) {
        QFile::remove(part);
        const bool isCancelled = stop.stop_requested() && !isDiskShort_;
        if (!isCancelled) qWarning().noquote() << "[软件更新] 下载失败:" << problem.logged();
        isCancelled ? set(Idle) : set(Failed, {"update_download_failed"});
    }
}

QCoro::Task<bool> UpdateInstaller::isProven(QString file, Release release) const {
    const auto prove = [file, release] {
        return QFileInfo(file).size() == release.bytes && sha256OfFile(file) == release.sha256.toLatin1();
    };
    auto proving = async::inWorker(prove);
    co_return co_await proving;
}

QCoro::Task<> UpdateInstaller::install(Release release) {
    if (!isReadyFor(release)) co_return;
    if (const QString reason = guard_.busyReason(); !reason.isEmpty()) {
        set(Ready, {"update_busy_kept", reason});
        co_return;
    }
    set(Installing);
    QString step = "update_step_verify";
    try {
        // Proven once more, since the file has lain on the disk since the download.
        auto proving = isProven(package_, release);
        const bool isWhole = co_await proving;
        auto checking = packages_.isSigned(package_);
        const bool isSigned = co_await checking;
        if (!isWhole || !isSigned) throw Problem("安装包已改变或签名无效", "changed");
        // No co_await lies between this question and claim(), so nothing else on this thread can
        // start in between.
        if (const QString reason = guard_.busyReason(); !reason.isEmpty()) { // begun meanwhile
            set(Ready, {"update_busy", reason});
            co_return;
        }
        step = "update_step_tasks";
        if (!guard_.claim()) throw Problem("拍摄或处理任务尚未完成", "busy");
        step = "update_step_assistant";
        auto handingOver = packages_.handOver(package_, release.sha256.toLatin1());
        co_await handingOver;
        quit_();
    } catch (const Problem &problem) {
        guard_.release();
        // After Failed, install() does nothing until a download has made the release Ready again,
        // which is quick if the package is still whole.
        if (problem.code() == PackageInstaller::noHelper) step = "update_step_prepare";
        qWarning().noquote() << "[软件更新]" << step << "失败:" << problem.logged();
        set(Failed, {"update_step_failed", step});
    }
}
