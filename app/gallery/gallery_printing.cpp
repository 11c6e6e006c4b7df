/*
 * Turns photos on the disk into print orders. A caller first gets printers from choosePrinters(),
 * either those bound to the template or one that somebody picks, and then hands an order to
 * print() or submit(). submit() reserves a place in the queue, reads the photo in a thread of its
 * own, fits the printers to it and passes the request on; print() wraps it and turns exceptions
 * into notices. Failures that come after the order was accepted are told by follow().
 */
#include "gallery/gallery_printing.h"

#include "base/worker.h"
#include "gallery/offered_template.h"
#include "photos/photo_records.h"
#include "photos/shared_file.h"
#include "printing/printed_photo.h"

using namespace std::chrono_literals;

QString GalleryPrinting::templateIdOf(const GalleryItem &print) const {
    const Template *const design = templateOf(print, services_.templates, services_.events);
    return design ? design->id : QString();
}

QCoro::Task<QString> GalleryPrinting::checkedTemplate(QString templateId, QString print) {
    // An unknown id goes back unchanged, as there is no paper to compare with.
    const Template *const known = services_.templates.findTemplate(templateId);
    if (!known) co_return templateId;
    // The template is copied into the job, so the thread doesn't reach into the service's own
    // list.
    const auto compare = [print, design = *known] { return hasShapeOf(readPhoto(print), design); };
    try {
        // After 2 seconds without a result the id is kept; it is cleared only if the shapes were
        // compared and differ.
        auto comparing = async::withTimeout(async::inOwnThread(compare), 2s);
        const bool isSame = co_await comparing;
        if (!isSame) templateId.clear();
    } catch (const std::exception &) { // nobody waits for a slow disk twice: submit() looks as well
    }
    co_return templateId;
}

QCoro::Task<QList<PrinterProfile>>
GalleryPrinting::choosePrinters(QString templateId, QPointer<PrinterPickerModel> picker, QString question) {
    const NoticeService::Answer answer = services_.desk.notices.answer();
    std::optional<Template> design;
    try {
        co_await services_.templates.ensureLoaded();
        // Copied, because the waits below may outlast the pointer.
        if (const Template *known = services_.templates.findTemplate(templateId)) design = *known;
        auto choosing = printersFor(services_.desk.profiles, services_.desk.service, design, IfGone::Refuse,
                                    IfUnbound::AskSomebody);
        const QList<PrinterProfile> route = co_await choosing;
        // An empty route is no failure here: it means that somebody must choose, which the picker
        // does below.
        if (!route.isEmpty()) co_return route;
    } catch (const std::exception &error) {
        tellFailure(Problem::of(error).text(), answer);
        co_return QList<PrinterProfile>();
    }
    // Checked after the waits, since the picker may have been closed with its page in the
    // meantime.
    if (!picker) co_return QList<PrinterProfile>();
    auto asking = picker->ask(question);
    const std::optional<PrinterProfile> picked = co_await asking;
    // The picked printer is fitted to the template here, and an unanswered question gives an empty
    // list.
    co_return picked ? QList{adaptedTo(*picked, design)} : QList<PrinterProfile>();
}

QCoro::Task<GalleryPrinting::Ordered> GalleryPrinting::print(Order order, NoticeService::Answer answer) {
    QString problem;
    try {
        auto submitting = submit(order, answer);
        co_return co_await submitting;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[Gallery] 打印失败:" << order.path << error.what();
        problem = Problem::of(error).text();
    }
    tellFailure(problem, answer);
    co_return Ordered::No;
}

void GalleryPrinting::tellOrdered(const Order &order, Ordered how, const NoticeService::Answer &answer) const {
    // Nothing to add here: print() has told the reason already.
    if (how == Ordered::No) return;
    const QString what = how == Ordered::Yes       ? "gallery_print_submitted"
                         : how == Ordered::Waiting ? "gallery_print_held"
                                                   : "gallery_print_staff";
    const QVariantMap values{{"copies", order.copies}, {"printer", printerOf(order.printers)}};
    answer.show(desk().text(what, values), how == Ordered::Yes ? NoticeService::Success : NoticeService::Info, 4s);
}

QString GalleryPrinting::printerOf(const QList<PrinterProfile> &printers) const {
    return printers.size() == 1 ? printers.first().displayName : desk().text("gallery_any_printer");
}

void GalleryPrinting::tellFailure(const QString &reason, const NoticeService::Answer &answer) const {
    answer.show(desk().text("gallery_not_printed", {{"reason", reason}}), NoticeService::Problem, 10s);
}

// Whether it never had a template: then it may be cropped as long as a panorama, and is none. The copies of a print
// that lie with its photos don't tell theirs.
static bool isPlainPhoto(const QString &path) {
    // Facts that can't be read give false, so the length of such a photo is checked and not waved
    // through.
    const auto info = readPhotoInfo(path);
    const bool isCopy = info && (info->kind == PhotoKind::Composed || info->kind == PhotoKind::AiComposed);
    return info && info->templateId.isEmpty() && !isCopy;
}

QCoro::Task<GalleryPrinting::Ordered> GalleryPrinting::submit(Order order, NoticeService::Answer answer) {
    PrinterService &service = services_.desk.service;
    // The place is taken before the slow reading, so the order shows in the queue from the start.
    // The guard gives it back however this ends, after an exception as well as after the request
    // was handed over.
    const PrintPlaceRef place = service.reservePlace(order.title, order.copies);
    const auto leave = qScopeGuard([&service, place] { service.releasePlace(place); });
    const QString path = order.path;
    // Runs in another thread and therefore holds its own copy of the path.
    const auto read = [path] { return std::tuple(readPhoto(path), numberOfPrint(path), isPlainPhoto(path)); };
    auto reading = async::withTimeout(async::inOwnThread(read), 30s, "磁盘没有响应");
    PrintRequest request;
    const auto [picture, number, isPlain] = co_await reading;
    // The history must be loaded before firstOrderOf() searches it further down.
    co_await service.history().load();
    request.image = picture;
    request.photo = number;
    request.file = QtFuture::makeReadyFuture(path);
    // Looked up after the waits, during which the event may have been deleted.
    const Event *event = services_.events.find(order.eventId);
    if (services_.events.isDeleted(order.eventId)) throw Problem("活动已删除");

    const Template *const design = services_.templates.findTemplate(order.templateId);
    request.profiles = order.printers;
    // Without a template, or with one whose shape no longer fits the photo, the printers follow
    // the first order of this photo, if the history has one.
    if (!design || !hasShapeOf(request.image, *design)) {
        const PrintJobRef first = firstOrderOf(service.history().history(), order.eventId, path);
        for (PrinterProfile &printer : request.profiles) {
            printer = first ? adaptedTo(printer, *first) : adaptedTo(printer, std::nullopt);
            // A plain photo without a template skips the length check on a printer in an ordinary
            // mode; in a panorama mode it is checked all the same.
            const bool isAnyLength = isPlain && order.templateId.isEmpty() && !isPanoramaMode(printer.printMode);
            if (!isAnyLength) checkLength(printer, request.image);
        }
    }
    // The copies are set on the first profile alone, so the order must come with at least one
    // printer.
    request.profiles.first().copies = order.copies;
    request.templateName = design ? design->name : QString();
    request.templateId = design ? design->id : QString();
    request.sessionRef = order.sessionRef.isEmpty() ? printRefOf(path) : order.sessionRef;
    request.eventId = order.eventId;
    request.eventName = event ? event->name : QString();
    request.place = place;
    auto submitting = services_.desk.service.submitPrint(request);
    const SubmissionReceipt receipt = co_await submitting;
    // Detached, so the caller gets its result as soon as the order is accepted and doesn't wait
    // for the printer.
    async::detach(&services_.desk.notices, follow(receipt.outcome, answer), [](const Problem &) {});
    // Not held up gives Yes; held up gives NeedsStaff if staff is needed and otherwise Waiting.
    co_return !receipt.isHeldUp ? Ordered::Yes : receipt.needsStaff ? Ordered::NeedsStaff : Ordered::Waiting;
}

QCoro::Task<> GalleryPrinting::follow(QFuture<DispatchOutcome> outcome, NoticeService::Answer answer) {
    const DispatchOutcome result = co_await outcome;
    if (!result.error.isEmpty()) tellFailure(result.error, answer);
}
