#include "gallery/import_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "pictures/photo_codec.h"

#include <QFileInfo>
#include <QPointer>

using namespace std::chrono_literals;

QList<QStringList> sheetsOf(const QStringList &photos, ImportModel::Kind kind, int slotCount) {
    if (kind == ImportModel::Single) return {{photos.first()}};
    if (kind == ImportModel::Collage) return {slotCount > 0 ? photos.mid(0, slotCount) : photos};
    QList<QStringList> sheets;
    const int size = std::max(slotCount, 1);
    for (qsizetype first = 0; first < photos.size(); first += size)
        sheets << photos.mid(first, size);
    return sheets;
}

// By their headers: a card with hundreds of large photos answers in a moment.
static QStringList unreadable(const QStringList &photos) {
    constexpr qint64 headerSize = 256 * 1024;
    QStringList found;
    for (const QString &path : photos) {
        try {
            QFile file(path);
            const bool isOpen = file.open(QFile::ReadOnly);
            const QByteArray header = file.read(headerSize);
            if (!isOpen || photoFormat(header).isEmpty()) throw Problem("no photo");
            if (photoFormat(header) != "jpeg") {
                photoSize(header + file.readAll());
                continue;
            }
            photoSize(header);
            file.seek(std::max<qint64>(0, file.size() - headerSize));
            if (file.readAll().contains("\xFF\xD9")) continue;
            file.seek(0); // a copy that broke off has no end, but some phones put a film behind it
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

void ImportModel::work(QCoro::Task<> task) {
    async::detach(this, std::move(task), [this](const Problem &problem) {
        qWarning().noquote() << "[导入]" << problem.logged();
        desk().notices.problem(desk().text("import_failed", {{"reason", problem.text()}}));
    });
}

void ImportModel::choosePhotos(int kind, const QStringList &paths) {
    if (paths.isEmpty()) return;
    kind_ = Kind(kind);
    work(check(paths));
}

QCoro::Task<> ImportModel::check(QStringList paths) {
    const QPointer self = this;
    auto checking = async::inOwnThread([paths] { return unreadable(paths); });
    const QStringList damaged = co_await checking;
    if (!self) co_return;
    if (!damaged.isEmpty()) { // left out silently, they would shift all later prints
        const QString names = damaged.mid(0, 5).join("、") + (damaged.size() > 5 ? "…" : "");
        desk().notices.show(desk().text("import_unreadable", {{"photos", names}}), NoticeService::Problem, 15s);
        co_return;
    }
    photos_ = paths;
    if (kind_ == Single) {
        auto opening = open({});
        co_await opening;
        co_return;
    }
    co_await services_.templates.ensureLoaded();
    if (!self) co_return;
    const Event *const chosen = services_.events.find(chosenEvent_());
    const Event *const event = chosen ? chosen : services_.events.activeEvent();
    const TemplateOffer offer = offerTemplates(services_.templates, event);
    templates_ = offer.templates;
    if (templates_.isEmpty()) {
        desk().notices.problem(desk().text("import_no_template"));
        co_return;
    }
    eventName_ = offer.isOfEvent ? event->name : QString();
    emit changed();
    emit templateWanted();
}

void ImportModel::chooseTemplate(const QString &id) {
    const Template *const design = services_.templates.findTemplate(id);
    if (design) work(open(*design));
}

QCoro::Task<QString> ImportModel::eventOfToday(EventService &events) {
    const QString name = QDate::currentDate().toString("yyyy-MM-dd") + " 活动";
    QString id;
    for (const Event &event : events.events())
        if (event.name == name) id = event.id;
    if (id.isEmpty()) {
        Event wish;
        wish.name = name;
        auto creating = events.create(wish);
        const Event created = co_await creating;
        id = created.id;
    }
    co_await events.activate(id);
    co_return id;
}

QCoro::Task<> ImportModel::open(std::optional<Template> design) {
    const QPointer self = this;
    const Event *const chosen = services_.events.find(chosenEvent_());
    const Event *const event = chosen ? chosen : services_.events.activeEvent();
    QString eventId = event ? event->id : QString();
    if (eventId.isEmpty()) {
        auto finding = eventOfToday(services_.events);
        eventId = co_await finding;
    }
    if (!self) co_return;
    const QList<QStringList> sheets = sheetsOf(photos_, kind_, design ? photoSlotCount(design->elements) : 1);
    const QString kind = kind_ == Single ? "single" : kind_ == Collage ? "collage" : "batch";
    if (design && kind_ == Collage) desk().notices.info(desk().text("import_composing", {{"name", design->name}}));
    if (design && kind_ == Batch) desk().notices.info(desk().text("import_composing_many", {{"count", sheets.size()}}));
    preview_ = std::make_unique<ImportPreviewModel>(services_.preview, sheets, design, eventId, kind);
    emit changed();
}

void ImportModel::closePreview() {
    if (!preview_) return;
    preview_.release()->deleteLater(); // it may be the one that asks
    emit changed();
}
