/*
 * Takes in a picture chosen from disk in two stages: its size and decoding are checked first, then
 * its bytes are stored in a data folder, converted to JPEG where needed. The stored file is named
 * by the hash of its bytes.
 */
#include "events/welcome_pictures.h"

#include "base/files.h"
#include "base/problem.h"
#include "pictures/photo_codec.h"

#include <QCryptographicHash>
#include <QDir>

namespace {
constexpr qint64 largest = 25 << 20;
} // namespace

WelcomePicture readWelcomePicture(const QString &path) {
    const QFileInfo file(path);
    if (!file.isFile()) throw Problem("背景图已不存在，请重新选择");
    const auto isAllowed = [](qint64 size) { return size > 0 && size <= largest; };
    WelcomePicture picture;
    // Checked before reading, so that an oversized file is never loaded, and again on the bytes
    // read, as the file may have changed meanwhile. A skipped read leaves them empty, which the
    // second check refuses.
    if (isAllowed(file.size())) picture.content = readFile(path);
    if (!isAllowed(picture.content.size())) throw Problem("请选择非空且不超过 25 MB 的图片");
    try {
        const bool isShown = !decodePhoto(picture.content, 64).isNull(); // to its last byte: half a picture is none
        if (isShown) picture.size = photoSize(picture.content);
    } catch (const std::exception &) {
    }
    if (picture.size.isEmpty()) throw Problem("无法识别这张图片，请使用 PNG、JPG 或 WebP");
    return picture;
}

QString keepWelcomeBackground(const QString &path, const QString &dataFolder) {
    const QByteArray chosen = readWelcomePicture(path).content;
    const bool isShownEverywhere = QList<QByteArray>{"jpeg", "png", "webp"}.contains(photoFormat(chosen));
    const QByteArray content =
        isShownEverywhere ? chosen : asJpeg(chosen); // phones call their HEIC photos .JPG at times
    const QString folder = dataFolder + "/welcome_backgrounds";
    const QString name = QCryptographicHash::hash(content, QCryptographicHash::Sha256).toHex() + ".img";
    QDir().mkpath(folder);
    // The name is the content's hash, so a file already there needs no second write.
    if (!QFile::exists(folder + "/" + name)) replaceFile(folder + "/" + name, content);
    return folder + "/" + name;
}
