#include "photographer/whole_photo.h"

#include "base/files.h"
#include "base/problem.h"
#include "pictures/photo_codec.h"

#include <QFile>
#include <QtEndian>

// Phones put a film behind the picture, which can be read long before the film has come. Its parts tell their sizes.
static bool endsWithinFilm(const QByteArray &photo) {
    static const QList<QByteArray> parts{"ftyp", "free", "skip", "wide", "moov", "mdat", "uuid", "meta", "mpvd"};
    qsizetype part = photo.indexOf("ftyp");
    while (part >= 0 && !(part > 3 && photo.sliced(part - 4, 3) == QByteArray(3, '\0'))) // else it's any other bytes
        part = photo.indexOf("ftyp", part + 1);
    for (part -= 4; part >= 0 && photo.size() - part >= 8 && parts.contains(photo.sliced(part + 4, 4));) {
        const auto size = qFromBigEndian<quint32>(photo.constData() + part);
        if (size < 8) return false; // up to the end, or too large for a phone's film
        if (size > photo.size() - part) return true;
        part += size;
    }
    return false;
}

void checkWhole(const QByteArray &photo) {
    const Problem incomplete("照片尚未传完或已损坏", incompletePhoto);
    // What hasn't been written yet reads as zeros, which some decoders take for grey. Cameras fill up behind the end of
    // a JPEG as well.
    qsizetype end = photo.size();
    while (end > 0 && photo[end - 1] == 0)
        --end;
    constexpr qsizetype mostZeros = 64;
    if (photo.size() - end > mostZeros && !photo.first(end).endsWith("\xFF\xD9")) throw incomplete;
    if (endsWithinFilm(photo)) throw incomplete;
    constexpr int smallSide = 800; // reading it so takes a fraction of the time, and still every byte
    try {
        decodePhoto(photo, smallSide);
    } catch (const Problem &problem) {
        throw Problem(incomplete.text(), incompletePhoto, problem.logged());
    }
}

void checkExported(const QByteArray &photo) {
    try {
        checkWhole(photo);
    } catch (const Problem &problem) {
        throw Problem("图片尚未完整写入或格式不支持，请输出 JPEG、PNG 或 WebP", problem.code(), problem.logged());
    }
}

QByteArray readWholePhoto(const QString &path) {
    if (!QFile::exists(path)) throw Problem("入片原图不存在，请重新上传", "no_photo");
    const QByteArray photo = readFile(path);
    if (photo.isEmpty()) throw Problem("照片内容为空", incompletePhoto);
    checkWhole(photo);
    return photo;
}

QByteArray readableEverywhere(const QByteArray &photo) { return photoFormat(photo) == "png" ? photo : asJpeg(photo); }
