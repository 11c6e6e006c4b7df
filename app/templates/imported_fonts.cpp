/*
 * Keeps the operator's fonts as numbered files in one folder, next to a catalog.json that
 * describes them. load() should run before the first add(), because it raises next_ above the
 * numbers in use. The entries aren't kept here: the caller passes the current ones to add() and
 * remove(), which write the list anew and leave it to the caller to update its own.
 */
#include "templates/imported_fonts.h"

#include "base/files.h"
#include "base/json.h"
#include "base/problem.h"
#include "platform/file_digest/file_digest.h"
#include "platform/font_registry/font_registry.h"

#include <QDateTime>
#include <QDir>
#include <QJsonDocument>
#include <QRegularExpression>
#include <algorithm>

namespace {

// Listed entries with a lower number are dropped by isUsable(), and a folder without numbered
// files counts as 999, so the first number given is 1000.
constexpr int firstNumber = 1000;

QString nowText() { return QDateTime::currentDateTime().toString(Qt::ISODateWithMs); }

// `others` are the entries accepted so far, so the first of two with the same number wins. The
// file name may have no slash or backslash, which keeps pathOf() within the folder.
bool isUsable(const FontEntry &font, const QList<FontEntry> &others) {
    static const QRegularExpression fontFile(R"(^[^/\\]+\.(ttf|otf)$)");
    return font.isImported && font.number >= firstNumber && fontFile.match(font.fileName).hasMatch() &&
           std::none_of(others.begin(), others.end(), [&](const FontEntry &o) { return o.number == font.number; });
}

} // namespace

QString fontFileStem(const QString &name) {
    static const QRegularExpression forbidden(R"([\\/:*?"<>|\x00-\x1F\x7F])"), blanks(R"(\s+)"), end("[._]+$");
    const QString stem = name.trimmed().replace(forbidden, "_").replace(blanks, "_").remove(end).left(60);
    return stem.isEmpty() ? "font" : stem;
}

int ImportedFonts::highestOnDisk() const {
    static const QRegularExpression numbered(R"(^(\d{4,9})\.)");
    int highest = firstNumber - 1;
    // "1004.Song.ttf" counts as 1004. A name that doesn't match captures nothing, which toInt()
    // makes 0, and nine digits still fit an int.
    for (const QString &file : QDir(folder_).entryList(QDir::Files))
        highest = std::max(highest, numbered.match(file).captured(1).toInt());
    return highest;
}

QList<FontEntry> ImportedFonts::load(QStringList &log) {
    QList<FontEntry> fonts;
    // Done before the list is looked at, so the numbers of existing files stay taken even if the
    // list is missing or broken.
    next_ = std::max(next_, highestOnDisk() + 1);
    const QString path = folder_ + "/catalog.json";
    if (!QFile::exists(path)) return fonts;
    try {
        const std::optional<QJsonObject> list = json::parseObject(readFile(path));
        if (!list) throw Problem("no JSON object");
        for (const QJsonValue &entry : json::array(*list, u"fonts"))
            if (const FontEntry font = fontFromJson(entry.toObject()); isUsable(font, fonts)) fonts << font;
        for (FontEntry &font : fonts) {
            next_ = std::max(next_, font.number + 1);
            if (font.digest.isEmpty()) font.digest = sha256OfFile(pathOf(font)); // lists of old versions lack it
        }
        // Covers numbers that neither a file nor an entry shows any more: after 1002 was imported
        // and deleted, nextId is still 1003.
        next_ = std::max(next_, int(json::integer(*list, u"nextId")));
    } catch (const std::exception &error) {
        // Entries read before the error go as well, but next_ keeps what it has gained.
        fonts.clear();
        log << QString("读取导入字体清单失败: ") + error.what() + "，原文件已保留为 " + setFileAside(path);
    }
    return fonts;
}

void ImportedFonts::save(const QList<FontEntry> &imported) const {
    QJsonArray fonts;
    for (const FontEntry &font : imported)
        fonts << fontToJson(font);
    const QJsonObject list{{"schemaVersion", 1},
                           {"nextId", next_},
                           {"updatedAt", nowText()},
                           {"notice", "用户自行导入字体清单；版权责任由导入者承担。"},
                           {"fonts", fonts}};
    replaceFile(folder_ + "/catalog.json", QJsonDocument(list).toJson(QJsonDocument::Indented));
}

FontEntry ImportedFonts::add(const QList<FontEntry> &imported, const QString &file) {
    constexpr qint64 mostBytes = 100'000'000;
    const QFileInfo info(file);
    const QString ending = "." + info.suffix().toLower();
    if (ending != ".ttf" && ending != ".otf") throw Problem("仅支持 .ttf / .otf 字体文件");
    // A file above the limit isn't read at all and ends in the same message as an empty one.
    const QByteArray bytes = info.size() <= mostBytes ? readFile(file) : QByteArray();
    if (bytes.isEmpty()) throw Problem("无法读取文件内容");

    FontEntry font;
    // Spent even if a later step throws, so the next import gets another number.
    font.number = next_++;
    font.family = QString("imported_%1").arg(font.number);
    // Number 1003 and "Song Bold.TTF" give "1003.Song_Bold.ttf". The last two go into one arg()
    // call, so a "%3" within the name isn't taken for a placeholder.
    font.fileName = QString("%1.%2%3").arg(font.number).arg(fontFileStem(info.completeBaseName()), ending);
    font.licenseStatus = "用户自行导入，版权由用户负责";
    font.isImported = true;
    font.importedAt = nowText();
    font.originalNames = QStringList{info.completeBaseName()};
    QDir().mkpath(folder_);
    replaceFile(pathOf(font), bytes);
    font.digest = sha256OfFile(pathOf(font));
    // The copy is already in the folder, so a font that can't be registered or listed has to take
    // it away again before the error goes on to the caller.
    try {
        if (!registerFontAs(pathOf(font), font.family)) throw Problem("不是有效的字体文件或加载失败");
        save(imported + QList{font});
    } catch (...) {
        QFile::remove(pathOf(font));
        throw;
    }
    return font;
}

void ImportedFonts::remove(const QList<FontEntry> &imported, int number) {
    QList<FontEntry> rest = imported;
    rest.removeIf([&](const FontEntry &font) { return font.number == number; });
    // Saved before the file is deleted: if this throws, the old list and the file it names are
    // both still there.
    save(rest);
    for (const FontEntry &font : imported)
        if (font.number == number) QFile::remove(pathOf(font));
}
