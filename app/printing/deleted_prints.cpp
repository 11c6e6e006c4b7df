/*
 * Ends the open prints of a deleted event, or those of single deleted photos, whose records then
 * lose their pictures too. Both ways wait for the history to load, choose records of the event and
 * pass them to one loop that cancels them in turn. Its problem text reaches the caller as an
 * exception in the first case and as the returned string in the second.
 */
#include "printing/deleted_prints.h"

#include "photos/place_in_event.h"

namespace {

// Each by itself, the last to print first, so that no other one begins meanwhile. Says why one may still come out.
QCoro::Task<QString> cancelEach(PrinterService &service, std::vector<PrintJobRef> prints) {
    // A failure doesn't end the loop; if two prints fail, the text of the later one replaces the
    // first.
    QString problem;
    for (const PrintJobRef &print : prints) {
        const QString key = recordKey(*print);
        // Looked up afresh by its key, as a print may have ended while an earlier cancellation was
        // awaited.
        if (print->remote || service.history().history().byKey(key)->isOver()) continue;
        try {
            co_await service.cancelJob(key);
        } catch (const std::exception &error) {
            problem = numberText(*print) + " " + Problem::of(error).text();
        }
    }
    co_return problem;
}

} // namespace

QCoro::Task<> cancelPrintsOf(PrinterService &service, QString eventId) {
    co_await service.history().load();
    auto cancelling = cancelEach(service, service.history().history().of(PrintHistory::Subject::Event, eventId));
    const QString problem = co_await cancelling;
    if (!problem.isEmpty()) throw Problem(problem);
}

QCoro::Task<QString> forgetPrintsOf(PrinterService &service, DeletedPhotos photos) {
    co_await service.history().load();
    QSet<QString> places;
    for (const QString &file : photos.files)
        places << placeInEvent(file);
    std::vector<PrintJobRef> prints = service.history().history().of(PrintHistory::Subject::Event, photos.eventId);
    // A record that names a file is judged by its place alone, even if its photo's id is listed.
    std::erase_if(prints, [&](const PrintJobRef &print) {
        return print->remote || !(print->photoFile.isEmpty() ? photos.photoIds.contains(photoKey(*print))
                                                             : places.contains(placeInEvent(print->photoFile)));
    });
    auto cancelling = cancelEach(service, prints);
    QString problem = co_await cancelling;
    // Runs even if a cancellation failed; that problem is then returned in preference to pictures
    // that are left.
    auto removing = service.history().removePictures(prints);
    const QStringList left = co_await removing;
    if (problem.isEmpty() && !left.isEmpty()) problem = "打印记录中的照片无法删除：" + left.join("、");
    co_return problem;
}
