/*
 * Draws addresses as QR pictures and writes them as PNG files where downloads go. Drawing and
 * writing run in a worker, for a single code as for many. Many codes get a folder of their own and
 * are written in parallel, each under a name that differs from the others. handOutQrPng() adds
 * what the operator sees: a notice with the path and the file revealed, or the reason why it
 * failed.
 */
#include "cloud/codes/qr_export.h"

#include "base/file_names.h"
#include "base/files.h"
#include "base/worker.h"
#include "pictures/qr_code.h"
#include "platform/system_open/system_open.h"

#include <QBuffer>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <numeric>

namespace {

QByteArray renderQrPng(const QString &text) {
    const QImage code = qrCode(text, QrStrength::Screen);
    QByteArray png;
    QBuffer buffer(&png);
    // Scaling without a transformation mode takes the nearest pixel, so the edges of the squares
    // stay hard instead of blurring into grey.
    const bool isDone = !code.isNull() && code.scaled(1024, 1024).save(&buffer, "PNG");
    if (!isDone) throw Problem("二维码渲染失败");
    return png;
}

QString downloadFolder() {
    const QString downloads = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation);
    if (QDir(downloads).exists()) return downloads;
    QTemporaryDir folder(QDir::tempPath() + "/qinglan_qr-XXXXXX");
    // Otherwise the folder would be deleted together with this object on return, before anything
    // is written into it.
    folder.setAutoRemove(false);
    if (!folder.isValid()) throw Problem(folder.errorString());
    return folder.path();
}

// Tables may have the same number, or numbers that differ only in signs that no file name has.
QStringList differentNames(const QList<NamedCode> &codes) {
    QStringList names;
    QSet<QString> taken;
    for (const NamedCode &code : codes) {
        // Names are compared after safeFileName(), since two different ones may become equal only
        // there. Three tables called "5" end as 5.png, 5_2.png and 5_3.png.
        QString name = safeFileName(code.name.trimmed() + ".png", "qr.png");
        for (int n = 2; taken.contains(name); ++n)
            name = safeFileName(QStringLiteral("%1_%2.png").arg(code.name.trimmed().left(25)).arg(n), "qr.png");
        taken << name;
        names << name;
    }
    return names;
}

SavedCodes saveAll(const QString &wishedFolder, const QList<NamedCode> &codes) {
    const QString folder = downloadFolder() + "/" + safeFileName(wishedFolder, "qr");
    if (!QDir().mkpath(folder)) throw Problem("无法创建文件夹 " + folder);
    const QStringList names = differentNames(codes);
    // The map runs over positions rather than codes, so that each call finds both the code and the
    // file name that belongs to it.
    QList<int> places(codes.size());
    std::iota(places.begin(), places.end(), 0);
    const std::function<QString(int)> save = [&](int place) -> QString {
        // A problem becomes this code's result instead of leaving the worker thread, so the other
        // codes are still saved. An empty text stands for success.
        try {
            replaceFile(folder + "/" + names[place], renderQrPng(codes[place].address));
            return {};
        } catch (const Problem &problem) {
            return problem.text();
        }
    };
    const QStringList problems = QtConcurrent::blockingMapped<QStringList>(places, save);
    // Of five codes with one failure, four results are empty, so count is 4. An empty list also
    // gives 0 and throws, with the fallback text since there is no first problem.
    const int count = int(problems.count(QString()));
    if (count == 0) throw Problem(problems.value(0, "没有可下载的二维码"));
    return {folder, count};
}

// Takes name and address by value, as they are used after the caller has returned. Locale and
// notices are only pointed to and must outlive the saving.
QCoro::Task<> handOut(QString name, QString address, const LocaleService *locale, NoticeService *notices) {
    auto saving = saveQrPng(name, address);
    const QString path = co_await saving;
    notices->success(locale->text("album_qr_saved", {{"path", path}}));
    co_await system_open::revealFile(path);
}

} // namespace

QCoro::Task<SavedCodes> saveQrPngs(QString folder, QList<NamedCode> codes) {
    const auto save = [folder, codes] { return saveAll(folder, codes); };
    auto saving = async::inWorker(save);
    co_return co_await saving;
}

QCoro::Task<QString> saveQrPng(QString name, QString address) {
    const auto save = [name, address] {
        const QByteArray png = renderQrPng(address);
        const QString path = downloadFolder() + "/" + safeFileName(name.trimmed() + ".png", "qr.png");
        replaceFile(path, png);
        return path;
    };
    auto saving = async::inWorker(save);
    co_return co_await saving;
}

void handOutQrPng(const QString &name, const QString &address, const LocaleService &locale, NoticeService &notices) {
    async::detach(&notices, handOut(name, address, &locale, &notices), [&locale, &notices](const Problem &problem) {
        notices.show(locale.text("album_qr_not_saved", {{"reason", problem.text()}}), NoticeService::Problem,
                     std::chrono::seconds(2));
    });
}
