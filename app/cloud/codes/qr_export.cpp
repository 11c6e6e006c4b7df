#include "cloud/codes/qr_export.h"

#include "base/file_names.h"
#include "base/files.h"
#include "base/worker.h"
#include "pictures/qr_code.h"

#include <QBuffer>
#include <QStandardPaths>
#include <QTemporaryDir>

namespace {

QByteArray renderQrPng(const QString &text) {
    const QImage code = qrCode(text, QrStrength::Screen);
    QByteArray png;
    QBuffer buffer(&png);
    const bool isDone = !code.isNull() && code.scaled(1024, 1024).save(&buffer, "PNG");
    if (!isDone) throw Problem("二维码渲染失败");
    return png;
}

QString downloadFolder() {
    const QString downloads = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation);
    if (QDir(downloads).exists()) return downloads;
    QTemporaryDir folder(QDir::tempPath() + "/qinglan_qr-XXXXXX");
    folder.setAutoRemove(false);
    if (!folder.isValid()) throw Problem(folder.errorString());
    return folder.path();
}

} // namespace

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
