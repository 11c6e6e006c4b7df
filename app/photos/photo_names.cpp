/*
 * Builds the names of photos and batches, and reads them back with regular expressions. Numbered
 * names go through PhotoName::text() and parse(), and publishedName() extends what parse()
 * accepts; nameWithoutNumber() writes a form that batchInFileName() and originalIndexInFileName()
 * take apart. Writer and reader of a form must change together, or names given before are no
 * longer recognised. The functions share only constant tables and patterns.
 */
#include "photos/photo_names.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QRegularExpression>

namespace {

struct KindNames {
    const char *key, *label;
    int uploadRank;
};

// The enum's value is the index, so the rows must stand in the order of PhotoKind: Gif is 5 and
// finds "gif".
const KindNames &namesOf(PhotoKind kind) {
    static constexpr KindNames names[] = {
        {"original", "原图", 5},  {"beauty", "美颜图", 4}, {"composed", "合成图", 0}, {"aicomposed", "AI合成图", 1},
        {"aistyle", "AI特效", 2}, {"gif", "gif动图", 3},   {"videos", "视频", 9}};
    return names[int(kind)];
}

// A macro, so that it can be pasted between string literals. It is a bare alternation and needs a
// group around it wherever it is used; its inner group captures nothing, which keeps capture 1 the
// whole batch.
#define BATCH_FORMS "\\d{8}_\\d{6}|pho_[a-f0-9]{32}(?:[a-f0-9]{32})?"

QRegularExpression whole(const char *pattern) {
    return QRegularExpression(QRegularExpression::anchoredPattern(QString::fromUtf8(pattern)));
}

} // namespace

QString photoKindKey(PhotoKind kind) { return namesOf(kind).key; }
QString photoKindLabel(PhotoKind kind) { return QString::fromUtf8(namesOf(kind).label); }
int photoUploadRank(PhotoKind kind) { return namesOf(kind).uploadRank; }

std::optional<PhotoKind> photoKindFromKey(const QString &key) {
    for (PhotoKind kind : allPhotoKinds)
        if (key == namesOf(kind).key) return kind;
    return {};
}

BatchId batchIdOf(const QDateTime &start) { return start.toString("yyyyMMdd_HHmmss"); }

// They draw lots for it.
bool isOwnSecond(const BatchId &batch, const StoreBooths &booths) {
    // Hashing batch and machine together deals new lots for each second. Every booth computes the
    // same ones, so of two only the higher wins. With no others the answer is true.
    const auto lotOf = [&batch](const QString &machine) { return sha256Hex(batch + machine); };
    return std::all_of(booths.others.begin(), booths.others.end(), [&, own = lotOf(booths.own)](const QString &other) {
        return other == booths.own || own > lotOf(other);
    });
}

bool isBatchId(const QString &text) {
    static const auto form = whole("[A-Za-z0-9_-]{1,96}");
    return form.match(text).hasMatch();
}

bool isBatchFolderName(const QString &name) {
    static const auto form = whole(BATCH_FORMS);
    return form.match(name).hasMatch();
}

std::optional<QDateTime> batchTime(const BatchId &batch) {
    // QDateTime::fromString() asks for the time zone again and again, and other threads wait meanwhile.
    static const auto form = whole("(\\d{4})(\\d\\d)(\\d\\d)_(\\d\\d)(\\d\\d)(\\d\\d)");
    // Without a match the captures are empty and count as 0, and a date of zeros is invalid, so
    // the result is empty. An impossible day such as 20240230 ends the same way.
    const QRegularExpressionMatch match = form.match(batch);
    const auto part = [&](int index) { return match.capturedView(index).toInt(); };
    const QTime clock(part(4), part(5), part(6)); // QDateTime would take an invalid one for midnight
    const QDateTime time(QDate(part(1), part(2), part(3)), clock);
    return clock.isValid() && time.isValid() ? std::optional(time) : std::nullopt;
}

QString batchLabel(const BatchId &batch) {
    const auto time = batchTime(batch);
    return time ? time->toString("yyyy-MM-dd HH:mm") : batch;
}

QString sha256Hex(const QString &text) {
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex());
}

QString photoIdFor(const QString &key) { return "pho_" + sha256Hex(key).first(32); }

// Sheet 1 is left out, and parse() reads a missing sheet as 1.
QString PhotoName::text() const {
    return number + (sheet >= 2 ? QStringLiteral("-第%1张").arg(sheet) : QString()) +
           (effect.isEmpty() ? QString() : "-效果_" + effect) + extension;
}

std::optional<PhotoName> PhotoName::parse(const QString &fileName) {
    static const auto form = whole("((?:[A-Za-z\\x{4e00}-\\x{9fff}_]{1,8})?\\d{4,})"
                                   "(?:-第(\\d{1,6})张)?(?:-效果_([a-f0-9]{16}))?(\\.[a-zA-Z0-9]+)");
    const QRegularExpressionMatch match = form.match(fileName);
    if (!match.hasMatch()) return {};
    return PhotoName{match.captured(1), match.hasCaptured(2) ? match.captured(2).toInt() : 1, match.captured(3),
                     match.captured(4)};
}

QString publishedName(const QString &fileName) {
    const auto name = PhotoName::parse(fileName);
    if (!name) return fileName;
    // P2713-第2张.jpg becomes P2713-第2张-2.jpg; a name with neither sheet nor effect stays as it is.
    const QString stem = fileName.chopped(name->extension.size());
    return stem + (name->sheet >= 2 ? "-" + QString::number(name->sheet) : QString()) +
           (name->effect.isEmpty() ? QString() : "-" + name->effect) + name->extension;
}

QString effectCode(const QString &variant) { return variant.isEmpty() ? QString() : sha256Hex(variant).first(16); }

QString nameWithoutNumber(const BatchId &batch, PhotoKind kind, int index, const QString &variant,
                          const QString &extension) {
    static const auto plain = whole("[A-Za-z0-9-]{1,32}"); // a variant may hold anything, even slashes
    // A short plain variant stays legible, anything else becomes 16 hex digits. An empty one fails
    // the pattern too, and effectCode() leaves it empty.
    const QString effect = plain.match(variant).hasMatch() ? variant : effectCode(variant);
    return QStringLiteral("%1_%2_%3").arg(batch, photoKindKey(kind)).arg(index, 2, 10, QChar('0')) +
           (effect.isEmpty() ? QString() : "_" + effect) + extension;
}

// The batch may stand first, as in 20240815_101010_original_01.jpg, or last, as in
// 0007_original_01_20240815_101010.jpg; both give 20240815_101010.
std::optional<BatchId> batchInFileName(const QString &fileName) {
    static const QRegularExpression first("^(" BATCH_FORMS ")_");
    static const auto last = whole("[0-9]{4,}_[A-Za-z]+_[0-9]+_([A-Za-z0-9_-]{1,96})");
    const QString stem = QFileInfo(fileName).completeBaseName();
    if (const auto match = first.match(stem); match.hasMatch()) return match.captured(1);
    if (const auto match = last.match(stem); match.hasMatch()) return match.captured(1);
    return {};
}

std::optional<int> originalIndexInFileName(const QString &fileName, const BatchId &batch) {
    // The closing group makes an index of seven digits fail instead of being cut to six. A name
    // that starts with a number, such as 0007_original_03.jpg, gives 3 without its batch being
    // compared.
    const QRegularExpression form("^(?:" + QRegularExpression::escape(batch.toLower()) +
                                  "_|[0-9]{4,}_)original_([0-9]{1,6})(?:_|\\.|$)");
    const auto match = form.match(fileName.toLower());
    return match.hasMatch() ? std::optional(match.captured(1).toInt()) : std::nullopt;
}

bool isPhotoExtension(const QString &extension) {
    static const QStringList known{".jpg", ".jpeg", ".png", ".webp", ".heic", ".bmp", ".tif", ".tiff"};
    return known.contains(extension.toLower());
}
