/*
 * Keeps the print count, the print reference, the import mark and the batch of a photo in small
 * files beside it. A count takes two steps: the addition is first noted in the preferences as
 * owed, then added to the photo's file in the chain of its folder, and struck off the list only
 * when that write has worked. What stays on the list is tried again by countOwed(). The other
 * files are read and written directly, in the caller's thread.
 */
#include "photos/gallery_sidecars.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "photos/place_in_event.h"

#include <QFileInfo>

namespace {

const QString owedKey = "kio_owed_print_counts";

// Text that holds no number gives 0, as toLongLong() does, so the first addition starts from
// there.
qint64 readCount(const QString &photo) {
    return QString::fromUtf8(readFile(photo + ".printed")).trimmed().toLongLong();
}

// A count of 0 or less is kept as no file at all. Failure comes back as false instead of an
// exception, so that count() can leave the addition owed.
bool writeCount(const QString &photo, qint64 count) {
    try {
        if (count > 0)
            replaceFile(photo + ".printed", QByteArray::number(count));
        else if (QFile file(photo + ".printed"); file.exists() && !file.remove())
            throw Problem(file.errorString());
        return true;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[GalleryService] ⚠️ 写 printed sidecar 失败:" << error.what();
    }
    return false;
}

QJsonValue orNull(const QString &text) { return text.isEmpty() ? QJsonValue() : QJsonValue(text); }

} // namespace

QCoro::Task<> GallerySidecars::addPrintedCount(QString photo, qint64 copies) {
    // One line holds the whole addition: 2 copies of /a/b.jpg become "2 /a/b.jpg". It is noted
    // before the photo's disk is touched, so a disk that refuses leaves it on the list.
    const QString owed = QString::number(copies) + " " + photo;
    auto noting = changeOwed([owed](QStringList &all) { all << owed; });
    co_await noting;
    auto counting = count(owed, {});
    co_await counting;
}

QCoro::Task<> GallerySidecars::countOwed(QStringList places) {
    // An edit that changes nothing. It makes sure that owed_ is filled before it is read below.
    auto asking = changeOwed([](QStringList &) {});
    co_await asking;
    std::vector<QCoro::Task<>> countings; // one disk doesn't wait for another
    const QStringList earlier = *owed_;   // it gets shorter meanwhile
    for (const QString &owed : earlier)
        countings.push_back(count(owed, places));
    // The tasks have been running since they were made; this only waits for their ends.
    for (auto &counting : countings)
        co_await counting;
}

QCoro::Task<> GallerySidecars::count(QString owed, QStringList places) {
    // From the second field to the end, so a path with spaces in it stays whole.
    QString photo = owed.section(' ', 1);
    if (!places.isEmpty()) {
        auto looking = async::inOwnThread([photo, places] { return whereItLies(photo, places); });
        photo = co_await looking;
    }
    const auto add = [photo, copies = owed.section(' ', 0, 0).toLongLong()] {
        return writeCount(photo, readCount(photo) + copies);
    };
    // Reading, adding and writing are one step in the folder's chain. Side by side, two additions
    // of 1 could both read 3 and both write 4.
    auto adding = counts_.run(QFileInfo(photo).path(), [add] { return async::inOwnThread(add); });
    const bool isCounted = co_await adding;
    if (!isCounted) co_return;
    emit countChanged(photo);
    // Two equal additions are two equal lines, and each may strike off only one.
    auto forgetting = changeOwed([owed](QStringList &all) { all.removeOne(owed); });
    co_await forgetting;
}

QCoro::Task<> GallerySidecars::changeOwed(std::function<void(QStringList &)> edit) {
    co_await preferences_.load();
    // Looked at after the wait, since another call may have filled the list meanwhile. Reading it
    // again would drop what that call has changed.
    if (!owed_) owed_ = preferences_.readTextList(owedKey).value_or(QStringList());
    const QStringList before = *owed_;
    edit(*owed_);
    if (*owed_ == before) co_return;
    auto saving = preferences_.writeTextList(owedKey, *owed_);
    co_await saving;
}

QCoro::Task<bool> GallerySidecars::setPrintedCount(QString photo, qint64 count) {
    const auto set = [photo, count] { return writeCount(photo, count); };
    auto setting = counts_.run(QFileInfo(photo).path(), [set] { return async::inOwnThread(set); });
    const bool isSet = co_await setting;
    if (isSet) emit countChanged(photo);
    co_return isSet;
}

std::optional<PrintReference> GallerySidecars::readPrintReference(const QString &photo) {
    const auto object = json::parseObject(readFile(photo + ".printref"));
    if (!object) return {};
    PrintReference reference{json::text(*object, u"eventId"),
                             json::text(*object, u"sessionRef"),
                             {},
                             json::text(*object, u"sourceNumber"),
                             json::text(*object, u"photoNumber")};
    if ((*object)["photoId"].isString()) reference.photoId = json::text(*object, u"photoId");
    // A photoId that is a string counts as known even if it is empty. Without it and without a
    // sessionRef the file points to no job, so it gives nothing.
    const bool namesJobs = reference.photoId || !reference.sessionRef.isEmpty();
    return namesJobs ? std::optional(reference) : std::nullopt;
}

void GallerySidecars::writePrintReference(const QString &photo, const PrintReference &reference) {
    const QJsonObject object{{"eventId", orNull(reference.eventId)},
                             {"sessionRef", reference.sessionRef},
                             {"photoId", reference.photoId.value_or(QString(""))},
                             {"sourceNumber", orNull(reference.sourceNumber)},
                             {"photoNumber", orNull(reference.photoNumber)}};
    replaceFile(photo + ".printref", json::compact(object));
}

void GallerySidecars::markImported(const QString &photo) {
    replaceFile(photo + ".imported", QDateTime::currentDateTime().toString(Qt::ISODateWithMs).toUtf8());
}

std::optional<GroupReference> GallerySidecars::readGroupReference(const QString &photo) {
    const QStringList lines = QString::fromUtf8(readFile(photo + ".groupdir")).trimmed().split('\n');
    // The folder is on the first line and the batch on the second; one without the other gives
    // nothing.
    if (lines.size() < 2) return {};
    return GroupReference{lines[0].trimmed(), lines[1].trimmed()};
}

void GallerySidecars::writeGroupReference(const QString &photo, const GroupReference &reference) {
    const QString batch = reference.batch.isEmpty() ? QString() : "\n" + reference.batch;
    replaceFile(photo + ".groupdir", (reference.folder + batch).toUtf8());
}
