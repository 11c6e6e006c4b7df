/*
 * Makes a wished name fit for the disk, or checks one that is to be used unchanged.
 */
#include "base/file_names.h"

namespace {

constexpr int mostBytes = 120; // leaves room for numbers and endings within the 255 that file systems allow

bool isForbidden(QChar c) { return c.category() == QChar::Other_Control || QStringLiteral("/\\:*?\"<>|").contains(c); }

QString cutToBytes(QString text, int most) {
    while (text.toUtf8().size() > most)
        text.chop(text.size() > 1 && text.back().isLowSurrogate() ? 2 : 1);
    return text;
}

} // namespace

QString safeFileName(const QString &wish, const QString &fallback) {
    QString name;
    for (QChar c : wish)
        name += isForbidden(c) ? QChar('_') : c;
    name = name.simplified();
    while (name.startsWith('.'))
        name.remove(0, 1);
    const int dot = name.lastIndexOf('.');
    // An ending has at most six characters with its dot: ".jpeg" counts, ".backup" is cut like the
    // rest.
    const QString ending = dot > 0 && name.size() - dot <= 6 ? name.mid(dot) : QString();
    // The ending's bytes are set aside first: 130 letters and ".jpg" become 116 letters and
    // ".jpg", 120 bytes in all.
    name = cutToBytes(name.chopped(ending.size()), mostBytes - int(ending.toUtf8().size())).trimmed() + ending;
    while (name.endsWith('.'))
        name.chop(1);
    return name.isEmpty() ? fallback : name;
}

bool isPlainFileName(const QString &name) {
    return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') && !name.contains(QChar::Null);
}
