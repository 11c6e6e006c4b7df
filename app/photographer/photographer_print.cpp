/*
 * Turns a photographer's photo either into an order for the printers or into an entry in the print
 * history that has no print yet. Both ways take the same Print by value and tie it to the session
 * "pho_" plus the job's id. An order awaits the printer profiles first and returns the job id from
 * the receipt. A record loads the history, stores the picture and its thumbnail, and adds the
 * entry last, so that it names assets that exist.
 */
#include "photographer/photographer_print.h"

#include "printing/printer_choice.h"

static QString nameOf(const std::optional<Template> &design) { return design ? design->name : "摄影师照片"; }

QCoro::Task<QString> PhotographerPrint::order(Print print, PrintPlaceRef place) {
    auto choosing = printersFor(profiles_, printers_, print.design, IfGone::Skip, IfUnbound::Wait);
    PrintRequest request;
    request.profiles = co_await choosing;
    request.image = print.picture;
    // Only the first profile is given the number of copies, so the list must not be empty here.
    request.profiles.first().copies = print.job.copies();
    request.templateName = nameOf(print.design);
    if (print.design) request.templateId = print.design->id;
    request.sessionRef = "pho_" + print.job.id;
    request.sourceRefs = {print.taskId};
    if (!print.photoNumber.isEmpty()) request.photo = PhotoNumber{print.photoId, print.photoNumber, print.eventId};
    request.eventId = print.eventId;
    request.eventName = print.eventName;
    request.place = place;
    auto submitting = printers_.submitPrint(request);
    const SubmissionReceipt receipt = co_await submitting;
    co_return receipt.jobId;
}

QCoro::Task<> PhotographerPrint::record(Print print) {
    PrintHistoryStore &history = printers_.history();
    co_await history.load();
    PrintJob job;
    job.photoId = print.photoId;
    job.photoNumber = print.photoNumber;
    // Made from the photo's id, so the same photo gets the same id again: photo 12 becomes
    // "received-12".
    job.id = job.recordId = "received-" + print.photoId;
    job.auditVersion = 2;
    job.title = print.design ? print.design->name : "已接收照片";
    job.sessionRef = "pho_" + print.job.id;
    job.templateName = nameOf(print.design);
    if (print.design) job.templateId = print.design->id;
    job.copies = 0;
    job.status = PrintJobStatus::Unprinted;
    job.createdAt = print.job.receivedAt;
    job.eventId = print.eventId;
    job.eventName = print.eventName;
    job.outputMessage = "照片已接收 · 打印 0 张，可从这里加印";
    auto saving = history.saveSource(job.id + "-source", print.picture);
    job.srcAsset = job.inputAsset = co_await saving;
    auto shrinking = history.saveThumbnail(job.id, print.picture);
    job.previewAsset = co_await shrinking;
    auto adding = history.add(job);
    co_await adding;
}
