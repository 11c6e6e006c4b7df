/*
 * Keeps colour profiles in a folder, each under the SHA-256 of its contents, so that the same
 * profile imported twice is one file. An import checks the header and tag table, then asks the
 * engine, and stores the bytes only after both. Loading starts from the stored name and hashes the
 * contents again before it returns them.
 */
#include "printing/icc/icc_profile_store.h"

#include "base/files.h"
#include "printing/icc/icc_engine.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>
#include <QtEndian>

namespace {

constexpr qint64 largestProfile = 16 * 1024 * 1024;
constexpr qsizetype tagTableAt = 128, tagsAt = 132, tagSize = 12;

QString nameFor(const QByteArray &profile) {
    return QCryptographicHash::hash(profile, QCryptographicHash::Sha256).toHex() + ".icc";
}

QByteArray readProfile(const QString &path, const char *missing, const char *tooLarge) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw Problem(missing);
    if (file.size() > largestProfile) throw Problem(tooLarge);
    return file.readAll();
}

} // namespace

void validateIccHeader(const QByteArray &profile) {
    const qsizetype length = profile.size();
    // The fixed fields read below end at byte 132, so a shorter file must be refused before the
    // first of them.
    if (length < tagsAt || length > largestProfile) throw Problem("ICC 文件不完整或超过 16MB");
    const auto number = [&](qsizetype at) { return qsizetype(qFromBigEndian<quint32>(profile.constData() + at)); };
    const auto word = [&](qsizetype at) { return profile.mid(at, 4); };
    if (number(0) != length || word(36) != "acsp") throw Problem("文件不是完整有效的 ICC/ICM 色彩配置");
    if (word(16) != "RGB " || !QByteArrayList{"prtr", "mntr", "spac"}.contains(word(12)))
        throw Problem("请选择 RGB 打印色彩配置；CMYK、扫描仪和设备链接配置不适用于当前照片打印链路");
    const qsizetype tags = number(tagTableAt);
    // A file of 156 bytes has room for (156 - 132) / 12 = 2 tags, so a count of 3 is refused. This
    // also keeps the loop's reads inside the data.
    if (tags > (length - tagsAt) / tagSize) throw Problem("ICC 标签表已损坏");
    for (qsizetype tag = 0; tag < tags; ++tag) {
        const qsizetype offset = number(tagsAt + tagSize * tag + 4), size = number(tagsAt + tagSize * tag + 8);
        // The offset is compared with the length first, so the difference can't be negative: with
        // 1000 bytes and an offset of 900, a size of 100 passes and 101 doesn't.
        if (offset < tagTableAt || offset > length || length - offset < size) throw Problem("ICC 色彩数据已损坏");
    }
}

QByteArray IccProfileStore::load(const QString &name) const {
    static const QRegularExpression form("^[a-f0-9]{64}\\.icc$");
    // A name with a slash can't match, so the path built from it stays in the folder.
    if (!form.match(name).hasMatch()) throw Problem("未选择有效 ICC 文件，请重新导入");
    const QByteArray profile =
        readProfile(folder_ + "/" + name, "ICC 文件缺失，请重新导入后打印", "ICC 文件已损坏，请重新导入");
    if (nameFor(profile) != name) throw Problem("ICC 文件校验失败，请重新导入；已阻止使用错误色彩打印");
    validateIccHeader(profile);
    return profile;
}

QString IccProfileStore::import(const QString &path) const {
    const QString ending = QFileInfo(path).suffix().toLower();
    if (ending != "icc" && ending != "icm") throw Problem("请选择 .icc 或 .icm 文件");
    const QByteArray profile = readProfile(path, "无法读取 ICC 文件", "ICC 文件超过 16MB");
    validateIccHeader(profile);
    IccEngine::load()->validate(profile);
    const QString name = nameFor(profile), stored = folder_ + "/" + name;
    if (!QDir().mkpath(folder_)) throw Problem("无法保存 ICC 文件");
    QFile known(stored);
    // An equal copy is left untouched; one that is absent, unreadable or different is written
    // anew.
    if (!known.open(QIODevice::ReadOnly) || known.readAll() != profile) replaceFile(stored, profile);
    return name;
}
