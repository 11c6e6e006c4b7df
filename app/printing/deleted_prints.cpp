#include "printing/deleted_prints.h"

#include "photos/photo_names.h"
#include "printing/printed_photo.h"

namespace {

// The event's folder may have moved since the order, and the AI may have painted the print in another style since.
QString placeInEvent(const QString &file) {
    auto name = PhotoName::parse(file.section('/', -1));
    if (!name || name->effect.isEmpty()) return file.section('/', -2);
    name->effect = "AI";
    return file.section('/', -2, -2) + "/" + name->text();
}

// The last to print comes first: no other one begins while they are cancelled.
std::vector<PrintJobRef> printsOf(const PrintHistory &history, const DeletedPhotos &photos) {
    QSet<QString> places;
    for (const QString &file : photos.files)
        places << placeInEvent(file);
    const auto isNamed = [&](const PrintJob &record) {
        const bool isOfEvent = record.eventId == photos.eventId;
        return photos.files.contains(record.photoFile) ||
               (isOfEvent && places.contains(placeInEvent(record.photoFile)));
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
    const std::vector<PrintJobRef> prints = printsOf(service.history().history(), photos);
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
