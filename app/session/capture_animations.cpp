/*
 * Fetches the animations for waiting and celebrating that the server names in its capture
 * settings, and keeps them as local files. load() runs once and catches what goes wrong; fetch()
 * asks the server and sends one role after the other through pictureFor(), which downloads a file
 * if need be, has drawn ones turned into WebP by animation_drawer and checks that the picture can
 * be read. What comes out is a file URL, or an empty string where there is nothing to show. The
 * files stay in folder_, so a later start can do without the download.
 */
#include "session/capture_animations.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"

#include <QCoreApplication>
#include <QCoroProcess>
#include <QDir>
#include <QImageReader>

using namespace std::chrono_literals;

static void log(const QString &line) { qInfo().noquote() << "[CaptureAnim]" << line; }

// What the server calls a name becomes one of a file.
std::optional<AnimationWish> readAnimationWish(const QJsonObject &wish) {
    const auto word = [&wish](QStringView key, const QString &fallback = {}) {
        return json::text(wish, key, fallback).trimmed();
    };
    const bool isDrawn = word(u"type", "image") == "lottie";
    QString extension = word(u"ext").toLower();
    // With an address given, the id a1 of type lottie and no extension becomes a1.json, and
    // without a type a1.gif.
    if (extension.isEmpty()) extension = isDrawn ? "json" : "gif";
    // Both parts go into a path, so dots and slashes are refused and an id like ../x gives no
    // wish. \A and \z bind the whole text, where $ would let a final line break pass.
    static const QRegularExpression safe("\\A[A-Za-z0-9_-]+\\z");
    const QString id = word(u"id"), address = word(u"url");
    if (!safe.match(id).hasMatch() || !safe.match(extension).hasMatch() || address.isEmpty()) return {};
    return AnimationWish{id + '.' + extension, address, isDrawn};
}

QCoro::Task<> CaptureAnimations::load() {
    // The flag is set before the first co_await, so a second call returns at once, even while the
    // first is still running.
    if (std::exchange(isAsked_, true)) co_return;
    try {
        co_await fetch();
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        if (const int status = VendorApi::refusalStatus(problem))
            log("后台返回 " + QString::number(status));
        else if (problem.code() != VendorGate::away)
            log("拉取失败: " + problem.logged());
    }
}

QCoro::Task<> CaptureAnimations::fetch() {
    VendorCall call{.path = "/api/machine/capture-settings"};
    if (!api_.storeId().isEmpty()) call.query.addQueryItem("storeId", api_.storeId());
    auto asking = api_.askAsMachine(call);
    const QJsonObject answer = co_await asking;
    auto finding = pictureFor("wait", json::object(answer, u"wait"));
    wait_ = co_await finding;
    // Told after each picture, so the first can be used while the second is still being fetched.
    emit changed();
    auto findingNext = pictureFor("celebrate", json::object(answer, u"celebrate"));
    celebrate_ = co_await findingNext;
    emit changed();
}

// The parameters are taken by value because they have to outlive the co_awaits below.
QCoro::Task<QString> CaptureAnimations::pictureFor(QString role, QJsonObject wish) {
    const auto animation = readAnimationWish(wish);
    if (!animation || !QDir().mkpath(folder_)) co_return QString();
    const QString file = folder_ + '/' + animation->file;
    // size() is 0 for a missing file as well as for an empty one, and both are downloaded. A file
    // with content is used as it is, so new content needs a new id or extension.
    if (QFileInfo(file).size() == 0) {
        auto downloading = download(animation->address, file);
        const bool isThere = co_await downloading;
        if (!isThere) {
            log("下载失败 " + role + " <- " + animation->address);
            co_return QString();
        }
    }
    const QString picture = animation->isDrawn ? file + ".webp" : file;
    if (animation->isDrawn && QFileInfo(picture).size() == 0) { // a power cut leaves an empty one
        QProcess drawer;
        drawer.start(QCoreApplication::applicationDirPath() + "/animation_drawer", {file, picture});
        auto drawing = qCoro(drawer).waitForFinished(30s); // it ends itself earlier
        // Neither the exit code nor a timeout is looked at: canRead() below judges the picture,
        // however the drawing went.
        co_await drawing;
    }
    if (!QImageReader(picture).canRead()) {
        log("动画无法显示 " + role + " <- " + picture);
        QFile::remove(file); // such as a hotel's login page: the next start asks again
        QFile::remove(picture);
        co_return QString();
    }
    co_return QUrl::fromLocalFile(picture).toString();
}

// It may lie anywhere, so our name and keys don't go along.
QCoro::Task<bool> CaptureAnimations::download(QString address, QString file) {
    // The server may give a path or a whole address: /a.gif is put onto api_.base(), while an
    // absolute address stays as it is.
    const HttpRequest request{.address = QUrl(api_.base()).resolved(QUrl(address)), .limit = 12s};
    const QString scheme = request.address.scheme();
    // An absolute address brings its own scheme through resolved(), so file: and others are
    // stopped here.
    if (scheme != "https" && scheme != "http") co_return false;
    auto fetching = http_.send(request);
    const HttpAnswer answer = co_await fetching;
    // Status 200 doesn't prove a picture: a page of text gets through here and is found out in
    // pictureFor().
    if (answer.status != 200 || answer.body.isEmpty()) co_return false;
    // The disk is written in a worker, and the lambda holds its own copies of the body and the
    // path.
    auto saving = async::inWorker([body = answer.body, file] { replaceFile(file, body); });
    co_await saving;
    co_return true;
}
