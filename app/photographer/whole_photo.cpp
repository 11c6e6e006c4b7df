#include "photographer/whole_photo.h"

#include "base/files.h"
#include "base/problem.h"
#include "pictures/photo_codec.h"

#include <QFile>

void checkWhole(const QByteArray &photo) {
    const Problem incomplete("照片尚未传完或已损坏", incompletePhoto);
    // What hasn't been written yet reads as zeros, which some decoders take for grey. Cameras fill up behind the end of
    // a JPEG as well.
    qsizetype end = photo.size();
    while (end > 0 && photo[end - 1] == 0)
        --end;
    constexpr qsizetype mostZeros = 64;
    if (photo.size() - end > mostZeros && !photo.first(end).endsWith("\xFF\xD9")) throw incomplete;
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
