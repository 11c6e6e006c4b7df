#include "platform/font_registry/font_registry.h"

#include <QFile>
#include <QFontDatabase>
#include <QtEndian>

namespace {

void append(QByteArray &to, std::initializer_list<quint16> numbers) {
    for (const quint16 number : numbers)
        to.append(char(number >> 8)).append(char(number));
}

// A table of names that knows one family with one style.
QByteArray nameTable(const QString &family) {
    constexpr quint16 familyId = 1, styleId = 2, fullNameId = 4;
    constexpr quint16 windows = 3, unicode = 1, english = 0x409, headLength = 6 + 3 * 12;
    QByteArray texts, table;
    append(table, {0, 3, headLength});
    for (const auto &[id, text] :
         {std::pair(familyId, family), {styleId, QStringLiteral("Regular")}, {fullNameId, family}}) {
        append(table, {windows, unicode, english, id, quint16(2 * text.size()), quint16(texts.size())});
        for (const QChar letter : text)
            append(texts, {letter.unicode()});
    }
    return table + texts;
}

// The same font with another name. Empty for what is no single font.
QByteArray renamed(QByteArray font, const QString &family) {
    constexpr qsizetype headLength = 12, entryLength = 16;
    if (font.size() < headLength || font.startsWith("ttcf")) return {};
    const qsizetype tables = qFromBigEndian<quint16>(font.constData() + 4);
    for (qsizetype entry = headLength; entry < headLength + tables * entryLength; entry += entryLength) {
        if (entry + entryLength > font.size()) return {};
        if (font.mid(entry, 4) != "name") continue;
        const QByteArray names = nameTable(family);
        font.append(QByteArray(-font.size() & 3, 0)); // tables begin at whole words
        qToBigEndian(quint32(font.size()), font.data() + entry + 8);
        qToBigEndian(quint32(names.size()), font.data() + entry + 12);
        return font + names;
    }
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
    QFontDatabase::removeApplicationFont(asItIs);
    QFile font(file);
    if (!font.open(QIODevice::ReadOnly)) return false;
    return knows(QFontDatabase::addApplicationFontFromData(renamed(font.readAll(), family)), family);
}
