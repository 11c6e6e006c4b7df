#include "printing/deleted_prints.h"

#include "photos/photo_names.h"
#include "photos/place_in_event.h"
#include "printing/printed_photo.h"

namespace {

// The AI may have painted the print in another style since the order.
QString placeOf(const QString &print) {
    const QString place = placeInEvent(print);
    auto name = PhotoName::parse(place.section('/', -1));
    if (!name || name->effect.isEmpty()) return place;
    name->effect = "AI";
    return place.section('/', 0, 0) + "/" + name->text();
}

// The last to print comes first: no other one begins while they are cancelled.
std::vector<PrintJobRef> printsOf(const PrintHistory &history, const DeletedPhotos &photos) {
    QSet<QString> places;
    for (const QString &file : photos.files)
        places << placeOf(file);
    const auto isNamed = [&](const PrintJob &record) {
        const bool isOfEvent = record.eventId == photos.eventId;
        return photos.files.contains(record.photoFile) || (isOfEvent && places.contains(placeOf(record.photoFile)));
    };
    const auto isDeleted = [&](const PrintJob &record) {
        if (!record.photoFile.isEmpty()) return isNamed(record);
        if (record.eventId != photos.eventId) return false;
        const PrintedPhoto photo = photoOf(history, record);
        const auto named = std::find_if(photo.records.begin(), photo.records.end(),
                                        [](const PrintJobRef &other) { return !other->photoFile.isEmpty(); });
        return named == photo.records.end() ? photos.photoIds.contains(photoKey(record)) : isNamed(**named);
    };
    std::vector<PrintJobRef> prints;
    const auto &records = history.records();
    std::copy_if(records.rbegin(), records.rend(), std::back_inserter(prints),
                 [&](const PrintJobRef &record) { return !record->remote && isDeleted(*record); });
    return prints;
}

// Another booth's photo of the event may have the same number: it is still there.
QSet<QString> othersAmong(const std::vector<PrintJobRef> &prints, const DeletedPhotos &photos) {
    QSet<QString> others;
    for (const PrintJobRef &print : prints)
        if (!photos.files.contains(print->photoFile) && QFile::exists(print->photoFile)) others << print->photoFile;
    return others;
}

} // namespace

QCoro::Task<> cancelPrintsOf(PrinterService &service, QString eventId, QDateTime deletedAt) {
    co_await service.history().load();
    QStringList keys; // the last to print comes first
    for (const PrintJobRef &record : service.history().history().of(PrintHistory::Subject::Event, eventId))
        if (!deletedAt.isValid() || record->createdAt <= deletedAt) keys << recordKey(*record);
    auto withdrawing = service.withdraw(keys);
    co_await withdrawing;
}

QCoro::Task<QString> forgetPrintsOf(PrinterService &service, DeletedPhotos photos) {
    co_await service.history().load();
    std::vector<PrintJobRef> prints = printsOf(service.history().history(), photos);
    auto looking = async::inOwnThread([photos, prints] { return othersAmong(prints, photos); });
    const QSet<QString> others = co_await looking;
    std::erase_if(prints, [&](const PrintJobRef &print) { return others.contains(print->photoFile); });
    QString problem;
    QStringList ended;
    for (const PrintJobRef &print : prints) {
        const QString key = recordKey(*print);
        if (service.history().history().byKey(key)->isOver()) {
            ended << key;
            continue;
        }
        try {
            co_await service.cancelJob(key);
        } catch (const std::exception &error) {
            problem = numberText(*print) + " " + Problem::of(error).text();
        }
    }
    // Nobody waits for a sheet that is just coming out.
    async::detach(&service, service.withdraw(ended), [](const Problem &) {});
    auto removing = service.history().removePictures(prints);
    const QStringList left = co_await removing;
    if (problem.isEmpty() && !left.isEmpty()) problem = "打印记录中的照片无法删除：" + left.join("、");
    co_return problem;
}
