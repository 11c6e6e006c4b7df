/*
 * Registers a font with Qt under a given family name, if need be through a renamed copy in memory.
 * registerFont() first lets Qt read the file itself and keeps that if the family is already there;
 * otherwise it goes on to registerFontAs(), which always makes the copy. For the copy a new name
 * table is added at the end of the font and the entry in its directory is turned to it. The old
 * names stay in the data, but nothing points to them any more.
 */
#include "platform/font_registry/font_registry.h"

#include <QFile>
#include <QFontDatabase>
#include <QtEndian>

namespace {

// High byte first, as font files store their numbers.
void append(QByteArray &to, std::initializer_list<quint16> numbers) {
    for (const quint16 number : numbers)
        to.append(char(number >> 8)).append(char(number));
}

// A table of names that knows one family with one style.
QByteArray nameTable(const QString &family) {
    constexpr quint16 familyId = 1, styleId = 2, fullNameId = 4;
    // Three numbers of two bytes and three records of six numbers each: 42 bytes, after which the
    // texts begin.
    constexpr quint16 windows = 3, unicode = 1, english = 0x409, headLength = 6 + 3 * 12;
    QByteArray texts, table;
    append(table, {0, 3, headLength});
    for (const auto &[id, text] :
         {std::pair(familyId, family), {styleId, QStringLiteral("Regular")}, {fullNameId, family}}) {
        // Length and place are in bytes, and a letter takes two. For the family "Abc" the records
        // say 6 at 0, 14 at 6 for "Regular", and 6 at 20.
        append(table, {windows, unicode, english, id, quint16(2 * text.size()), quint16(texts.size())});
        for (const QChar letter : text)
            append(texts, {letter.unicode()});
    }
    return table + texts;
}

// The directory has 12 bytes of head and then 16 for each table: its tag, a checksum, its place at
// byte 8 and its length at byte 12.
constexpr qsizetype headLength = 12, entryLength = 16;

qsizetype tableCount(const QByteArray &font) { return qFromBigEndian<quint16>(font.constData() + 4); }

// A single font with all its tables: Qt takes one that lost its end as well, and draws nothing.
bool isWhole(const QByteArray &font) {
    if (font.size() < headLength || font.startsWith("ttcf")) return false;
    // The directory itself has to fit before its entries are read: 10 tables need 172 bytes.
    if (headLength + tableCount(font) * entryLength > font.size()) return false;
    for (qsizetype i = 0; i < tableCount(font); ++i) {
        const char *const entry = font.constData() + headLength + i * entryLength;
        // Added in 64 bits, since two large 32-bit numbers could wrap round to a small sum and
        // pass.
        if (qint64(qFromBigEndian<quint32>(entry + 8)) + qFromBigEndian<quint32>(entry + 12) > font.size())
            return false;
    }
    return true;
}

// The same font with another name. Empty for what is no single font.
QByteArray renamed(QByteArray font, const QString &family) {
    if (!isWhole(font)) return {};
    for (qsizetype entry = headLength; entry < headLength + tableCount(font) * entryLength; entry += entryLength) {
        if (font.mid(entry, 4) != "name") continue;
        const QByteArray names = nameTable(family);
        // 1001 bytes get 3 zeros and become 1004; a size that divides by 4 gets none.
        font.append(QByteArray(-font.size() & 3, 0)); // tables begin at whole words
        // Only after the padding is the size of the font the place where the new table begins.
        qToBigEndian(quint32(font.size()), font.data() + entry + 8);
        qToBigEndian(quint32(names.size()), font.data() + entry + 12);
        return font + names;
    }
    // A font without a name table has no entry to turn round, so it counts as failed.
    return {};
}

bool knows(int font, const QString &family) {
    return font >= 0 && QFontDatabase::applicationFontFamilies(font).contains(family);
}

} // namespace

bool registerFont(const QString &file, const QString &family) {
    const int asItIs = QFontDatabase::addApplicationFont(file); // which Qt reads piece by piece
    if (knows(asItIs, family)) return true;
    if (asItIs < 0) return false;
    // Taken out again, so that the name inside the file doesn't stay registered next to the wanted
    // one.
    QFontDatabase::removeApplicationFont(asItIs);
    return registerFontAs(file, family);
}

bool registerFontAs(const QString &file, const QString &family) {
    QFile font(file);
    if (!font.open(QIODevice::ReadOnly)) return false;
    const QByteArray copy = renamed(font.readAll(), family);
    return !copy.isEmpty() && knows(QFontDatabase::addApplicationFontFromData(copy), family);
}
