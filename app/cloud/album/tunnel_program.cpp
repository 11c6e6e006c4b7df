#include "cloud/album/tunnel_program.h"

#include "base/files.h"
#include "base/worker.h"
#include "platform/file_digest/file_digest.h"
#include "platform/http_client/http_client.h"

#include <QDir>
#include <QStandardPaths>

using namespace std::chrono_literals;

namespace {

const QString programName = QStringLiteral("cloudflared");

QString nameOf(const TunnelRelease &release) { return programName + "-" + release.version; }

} // namespace

QString findTunnelProgram(const QString &folder, const TunnelRelease &release) {
    if (const QString own = QStandardPaths::findExecutable(programName, {folder}); !own.isEmpty()) return own;
    if (const QString system = QStandardPaths::findExecutable(programName); !system.isEmpty()) return system;
    return QStandardPaths::findExecutable(nameOf(release), {folder});
}

QCoro::Task<QString> fetchTunnelProgram(TunnelRelease release, QString folder, std::function<void(int)> progress) {
    const QString path = folder + "/" + nameOf(release), part = path + ".part";
    QDir().mkpath(folder);
    HttpClient http;
    HttpRequest request;
    request.address = release.address;
    request.limit = 0s;
    request.silence = 20s;
    request.mostBytes = release.bytes;
    const auto received = [progress, bytes = release.bytes](qint64 count) { progress(int(count * 100 / bytes)); };
    // Redirects lead to wherever the maker keeps its files: the digest tells which one is right.
    for (int redirects = 0;; ++redirects) {
        auto receiving = http.download(request, part, received);
        const HttpAnswer answer = co_await receiving;
        if (answer.isGood()) break;
        const QByteArray next = answer.header("Location");
        if (next.isEmpty() || redirects == 5) throw Problem("下载失败 HTTP " + QString::number(answer.status));
        request.address = request.address.resolved(QUrl::fromEncoded(next));
    }
    const auto install = [part, path, sha256 = release.sha256] {
        if (sha256OfFile(part) != sha256) {
            QFile::remove(part);
            throw Problem("云通道组件校验失败", "changed");
        }
        QFile::setPermissions(part, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        moveSynced(part, path);
    };
    auto installing = async::inWorker(install);
    co_await installing;
    co_return QString(path);
}
