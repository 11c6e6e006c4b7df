#include "photographer/photographer_print.h"

#include "printing/printer_choice.h"

static QString nameOf(const std::optional<Template> &design) { return design ? design->name : "摄影师照片"; }

static PrinterProfile anyPrinter(const QList<PrinterInfo> &printers) {
    const QList<PrinterProfile> chosen = choosePrinters({}, printers);
    PrinterProfile profile;
    profile.scalePercent = 100;
    profile.autoRotate = false;
    if (chosen.isEmpty()) {
        profile.id = "photographer-awaiting-printer";
        profile.displayName = profile.printerName = "待分配打印机";
        profile.printerId = "pending:auto";
    } else {
        profile.id = "photographer-default";
        profile.displayName = "摄影师默认打印";
        profile.printerId = profile.printerName = chosen.first().printerId;
    }
    return profile;
}

QList<PrinterProfile> PhotographerPrint::printersOf(const std::optional<Template> &design) const {
    QList<PrinterProfile> bound;
    const QStringList ids = design ? effectivePrinterProfileIds(*design) : QStringList();
    for (const QString &id : ids)
        if (const auto profile = profiles_.byId(id); profile && profile->hasRealPrinter()) bound << *profile;
    if (!bound.isEmpty()) return bound;
    if (!ids.isEmpty())
        qWarning().noquote() << "[PhotographerPrint] 模板「" + design->name + "」打印配置不可用，改用默认打印机";
    if (const auto profile = design ? profiles_.byTemplateId(design->id) : std::nullopt;
        profile && profile->hasRealPrinter())
        return {*profile};
    return {anyPrinter(printers_.printers().printers())};
}

QCoro::Task<QString> PhotographerPrint::order(Print print, PrintPlaceRef place) {
    co_await profiles_.load();
    PrintRequest request;
    request.image = print.picture;
    request.profiles = printersOf(print.design);
    request.profiles.first().copies = print.job.copies();
    request.templateName = nameOf(print.design);
    request.twoStrips = print.design && print.design->duplexStrip && !isPanorama(print.design->paperSizeEnum);
    request.sessionRef = "pho_" + print.job.id;
    request.sourceRefs = {print.taskId};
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
    job.id = job.recordId = "received-" + print.photoId;
    job.auditVersion = 2;
    job.title = print.design ? print.design->name : "已接收照片";
    job.sessionRef = "pho_" + print.job.id;
    job.templateName = nameOf(print.design);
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
