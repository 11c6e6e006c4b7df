/*
 * Leads chosen photos to an open preview: it checks the files, lets the operator pick a template
 * where one is needed, and divides the photos into sheets. `check` either opens the preview itself
 * or parks the choice in `asking_`, from where `chooseTemplate` takes it on to `open`. The
 * operator can choose again or leave the page during each wait, so the coroutines look afterwards
 * whether they are still wanted.
 */
#include "gallery/import_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "pictures/photo_codec.h"

#include <QFileInfo>
#include <QPointer>

using namespace std::chrono_literals;

// With 3 slots, 7 photos make batch sheets of 3, 3 and 1, while a collage takes the first 3 and
// leaves the rest. Without slots a collage takes all photos and a batch gives each its own sheet.
// A single print needs at least one photo.
QList<QStringList> sheetsOf(const QStringList &photos, ImportModel::Kind kind, int slotCount) {
    if (kind == ImportModel::Single) return {{photos.first()}};
    if (kind == ImportModel::Collage) return {slotCount > 0 ? photos.mid(0, slotCount) : photos};
    QList<QStringList> sheets;
    const int size = std::max(slotCount, 1);
    for (qsizetype first = 0; first < photos.size(); first += size)
        sheets << photos.mid(first, size);
    return sheets;
}

// A header that ends before the size is no proof of damage, so the exception becomes a plain no
// and the caller decodes the whole photo.
static bool tellsSize(const QByteArray &header) {
    try {
        return photoSize(header).isValid();
    } catch (const Problem &) {
        return false;
    }
}

// By their headers: a card with hundreds of large photos answers in a moment. Marks the others.
static QStringList unreadable(const QStringList &photos, PhotoMarks &marks) {
    // As long as the part that `markOf` needs, so one read serves both the check and the mark.
    constexpr qint64 headerSize = markedSize;
    QStringList found;
    for (const QString &path : photos) {
        try {
            QFile file(path);
            const bool isOpen = file.open(QFile::ReadOnly);
            const QByteArray header = file.read(headerSize);
            if (!isOpen || photoFormat(header).isEmpty()) throw Problem("no photo");
            marks[path] = markOf(header);
            if (photoFormat(header) != "jpeg") {
                // Reading goes on where the header ended, so both parts together are the whole
                // file. The size itself isn't used: a throw is what marks the photo as damaged.
                photoSize(header + file.readAll());
                continue;
            }
            // Looks for the JPEG end marker in the last 256 KiB: a file of 1,000,000 bytes is read
            // from 737,856 on, a smaller one than that from its start.
            file.seek(std::max<qint64>(0, file.size() - headerSize));
            if (tellsSize(header) && file.readAll().contains("\xFF\xD9")) continue;
            // A copy that broke off has no end, but some phones put a film behind it, and some programs write more
            // about a photo than the header holds.
            file.seek(0);
            decodePhoto(file.readAll(), 640);
        } catch (const std::exception &) {
            found << QFileInfo(path).fileName();
        }
    }
    return found;
}

ImportModel::ImportModel(const Services &services, std::function<QString()> chosenEvent)
    : services_(services), chosenEvent_(std::move(chosenEvent)) {
    connect(&services_.preview.import, &PhotoImport::changed, this, &ImportModel::progressChanged);
}

// `check` and `open` both run through here, so what they throw ends in the log and in a notice for
// the operator.
void ImportModel::work(QCoro::Task<> task) {
    async::detach(this, std::move(task), [this, answer = desk().notices.answer()](const Problem &problem) {
        qWarning().noquote() << "[导入]" << problem.logged();
        answer.problem(desk().text("import_failed", {{"reason", problem.text()}}));
    });
}

void ImportModel::choosePhotos(int kind, const QStringList &paths) {
    if (!paths.isEmpty()) work(check({Kind(kind), paths, shownEvent()}));
}

QCoro::Task<> ImportModel::check(Choice choice) {
    const QPointer self = this;
    const NoticeService::Answer answer = desk().notices.answer();
    // Each choice has its number. When a second one starts, `choices_` is 2, and the first, still
    // number 1, stops after its current wait.
    const int number = ++choices_;
    const auto setReading = [self, number](qsizetype photos) {
        // Also called by the guard below, when the model may be gone or a newer choice may have
        // set its own count, which must stay.
        if (!self || number != self->choices_) return;
        self->reading_ = int(photos);
        emit self->changed();
    };
    setReading(choice.photos.size());
    // Resets the count on each way out, by exception too; otherwise `isBusy` would stay true.
    const auto end = qScopeGuard([setReading] { setReading(0); });
    const auto look = [photos = choice.photos] {
        PhotoMarks marks;
        const QStringList damaged = unreadable(photos, marks);
        return std::pair(damaged, marks);
    };
    auto looking = async::inOwnThread(look);
    const auto [damaged, marks] = co_await looking;
    choice.marks = marks;
    if (!self || number != choices_) co_return;
    co_await services_.templates.ensureLoaded();
    if (!self || number != choices_) co_return;
    // One damaged photo turns down the whole choice. The notice names five at most: of seven, five
    // and an ellipsis.
    if (!damaged.isEmpty()) { // left out silently, they would shift all later prints
        const QString names = damaged.mid(0, 5).join("、") + (damaged.size() > 5 ? "…" : "");
        answer.show(desk().text("import_unreadable", {{"photos", names}}), NoticeService::Problem, 15s);
        co_return;
    }
    if (choice.kind == Single) {
        auto opening = open(choice, {});
        co_await opening;
        co_return;
    }
    // Null for an empty id or when the event has gone meanwhile. Its name is read below only if
    // the offer is the event's own.
    const Event *const event = services_.events.find(choice.eventId);
    const TemplateOffer offer = offerTemplates(services_.templates, event);
    templates_ = offer.templates;
    if (templates_.isEmpty()) {
        answer.problem(desk().text("import_no_template"));
        co_return;
    }
    eventName_ = offer.isOfEvent ? event->name : QString();
    // Set before `templateWanted`, so that even an answer given at once finds its photos.
    asking_ = choice;
    emit changed();
    emit templateWanted();
}

void ImportModel::chooseTemplate(const QString &id) {
    const Template *const design = services_.templates.findTemplate(id);
    const Choice choice = std::exchange(asking_, {}); // a second tap finds none
    if (design && !choice.photos.isEmpty()) work(open(choice, *design));
}

// The page may stand open while the next party begins: the photos go where the operator saw them go.
QString ImportModel::shownEvent() const {
    const Event *const chosen = services_.events.find(chosenEvent_());
    const Event *const shown = chosen ? chosen : services_.archive.shownEvent();
    return shown ? shown->id : QString();
}

QCoro::Task<> ImportModel::open(Choice choice, std::optional<Template> design) {
    const QPointer self = this;
    const NoticeService::Answer answer = desk().notices.answer();
    // Composing needs the event's id for the codes, so today's is settled before the sheets are
    // made. Without a design the id stays empty.
    if (design && choice.eventId.isEmpty()) { // whose codes stand on the prints
        auto finding = services_.archive.eventOfToday();
        const EventManifest today = co_await finding;
        choice.eventId = today.eventId;
        if (!self) co_return;
    }
    const QList<QStringList> sheets =
        sheetsOf(choice.photos, choice.kind, design ? photoSlotCount(design->elements) : 1);
    const QString kind = choice.kind == Single ? "single" : choice.kind == Collage ? "collage" : "batch";
    if (design && choice.kind == Collage) answer.info(desk().text("import_composing", {{"name", design->name}}));
    if (design && choice.kind == Batch) answer.info(desk().text("import_composing_many", {{"count", sheets.size()}}));
    preview_ =
        std::make_unique<ImportPreviewModel>(services_.preview, sheets, design, choice.eventId, kind, choice.marks);
    emit changed();
}

void ImportModel::closePreview() {
    if (!preview_) return;
    // Released first, so `preview` already returns null when `changed` is emitted, while the
    // object itself lives until the event loop deletes it.
    preview_.release()->deleteLater(); // it may be the one that asks
    emit changed();
}
