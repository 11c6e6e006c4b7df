/*
 * Compares, searches and sorts gallery items, and makes the texts derived from them, such as size
 * labels. Searching and sorting rest on numbers taken from titles and print numbers, where -1
 * means none.
 */
#include "gallery/gallery_item.h"

bool GalleryItem::operator==(const GalleryItem &other) const {
    // number and numberInPrint are left out, as they follow from title and printNumber.
    const auto facts = [](const GalleryItem &item) {
        return std::tie(item.folder, item.name, item.title, item.eventId, item.templateId, item.sourceNumber,
                        item.printNumber, item.batch, item.groupFolder, item.time, item.changed, item.size,
                        item.printCount, item.isImported, item.isCopy);
    };
    // Two separate job objects with equal content count as the same; one that is missing on just
    // one side does not.
    const bool haveSameJobs = jobs == other.jobs || (jobs && other.jobs && *jobs == *other.jobs);
    return facts(*this) == facts(other) && haveSameJobs;
}

int digitsIn(const QString &text) {
    qsizetype digits = 0;
    // Runs one step past the end, where a dot is assumed, so that digits ending the text are
    // closed like those before an extension.
    for (qsizetype at = 0; at <= text.size(); ++at) {
        const QChar sign = at < text.size() ? text[at] : '.';
        if (sign >= '0' && sign <= '9') {
            ++digits;
            continue;
        }
        bool isNumber = false;
        // Takes four or more digits before a dot, or a text of digits alone: "D0007.jpg" and "7"
        // both give 7, "D7.jpg" gives -1. A run too large for an int is passed over.
        if (sign == '.' && (digits >= 4 || (digits > 0 && digits == text.size())))
            if (const int number = text.mid(at - digits, digits).toInt(&isNumber); isNumber) return number;
        digits = 0;
    }
    return -1;
}

bool matchesNumber(const GalleryItem &item, const QString &query) {
    bool isNumber = false;
    const int number = query.toInt(&isNumber);
    if (isNumber) return number == (item.printNumber.isEmpty() ? item.number : item.numberInPrint);
    return item.title.contains(query, Qt::CaseInsensitive) || item.sourceNumber.contains(query, Qt::CaseInsensitive);
}

bool comesBefore(const GalleryItem &a, const GalleryItem &b, GalleryOrder order) {
    if (order != GalleryOrder::Newest) {
        if (const int byEvent = a.eventId.compare(b.eventId)) return byEvent < 0;
        const bool byPrint = order == GalleryOrder::PrintAsc;
        const int first = byPrint ? a.numberInPrint : a.number, second = byPrint ? b.numberInPrint : b.number;
        // Decided before the direction, so that items without a number come last in descending
        // order too.
        if ((first < 0) != (second < 0)) return second < 0;
        if (first != second) return order == GalleryOrder::NumberDesc ? first > second : first < second;
    }
    if (a.time != b.time) return a.time > b.time;
    return a.name < b.name; // so that equal ones keep their places
}

QString printRefOf(const QString &path) { return "photo_" + sha256Hex(path); }

QString photoSizeLabel(qint64 bytes) {
    // A negative size shows as "0 B"; 1536 bytes give "1.5 KB".
    if (bytes < 1024) return QString::number(std::max<qint64>(bytes, 0)) + " B";
    const bool isLarge = bytes >= 1024 * 1024;
    return QString::number(double(bytes) / (isLarge ? 1024 * 1024 : 1024), 'f', 1) + (isLarge ? " MB" : " KB");
}
