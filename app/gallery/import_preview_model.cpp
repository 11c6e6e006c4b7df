/*
 * Holds the sheets of one import while the operator looks at them, and keeps their prints up to
 * date. Each change to layer, retouching, framing or AI frames goes through `makeAnew`, which
 * marks sheets as stale, and a single `work` loop makes them one by one. The order carries
 * everything that the import needs, so it can be handed over as a copy and finished after the page
 * has gone. Coroutines check `self` after each wait before they touch a member.
 */
#include "gallery/import_preview_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "pictures/photo_codec.h"
#include "templates/template_json.h"
#include "ui/thumbnail_provider.h"

#include <QPointer>
#include <numeric>

using namespace std::chrono_literals;

namespace {

enum Role { Print = Qt::UserRole, Ready };

// Which of them can't be shown. Blocking; asked only when something has failed.
QStringList undecodable(const QStringList &photos) {
    QStringList found;
    for (const QString &photo : photos) {
        try {
            decodePhoto(readFile(photo));
        } catch (const std::exception &) {
            found << QFileInfo(photo).fileName();
        }
    }
    return found;
}

// Elements are placed by their centre, rectangles by their corner: x 100 with width 40 starts at
// 80. Hidden elements get no slot.
QList<ImportSlot> slotsOf(const Template &design) {
    QList<ImportSlot> found;
    for (const TemplateElement &element : design.elements) {
        if (!element.visible || element.type != ElementType::Photo) continue;
        ImportSlot slot;
        slot.photo = slotIndexOf(element);
        slot.rect = QRectF(element.x - element.w / 2, element.y - element.h / 2, element.w, element.h);
        found << slot;
    }
    return found;
}

// The scale is limited first, since it decides how far the photo may move. At scale 2 the room is
// 0.5, so an offset of 0.8 becomes 0.5; at scale 1 there is none and both offsets become 0.
PhotoFraming within(PhotoFraming framing) {
    framing.scale = std::clamp(framing.scale, 1.0, 4.0);
    const double room = (framing.scale - 1) / 2;
    framing.offsetX = std::clamp(framing.offsetX, -room, room);
    framing.offsetY = std::clamp(framing.offsetY, -room, room);
    return framing;
}

} // namespace

ImportPreviewModel::ImportPreviewModel(const Services &services, QList<QStringList> groups,
                                       std::optional<Template> design, QString eventId, QString kind, PhotoMarks marks)
    : services_(services), kind_(std::move(kind)), design_(std::move(design)), picker_(services.printing.newPicker()) {
    // QTemporaryDir creates only its own folder, not the ones above it.
    QDir().mkpath(services.temporaryFolder);
    // Shared with the composer and with each copy of the order: the files are deleted only when
    // the last of them lets go.
    order_.folder = std::make_shared<QTemporaryDir>(services.temporaryFolder + "/import-XXXXXX");
    order_.eventId = eventId;
    order_.marks = std::move(marks);
    order_.subject = QFileInfo(groups.first().first()).fileName();
    if (design_) {
        order_.templateId = design_->id;
        order_.design = templateToJson(*design_);
        order_.subject = design_->name;
        slots_ = slotsOf(*design_);
    }
    composer_ = std::make_shared<ImportComposer>(services.composer, design_, eventId, order_.folder);
    for (const QStringList &photos : groups)
        order_.sheets << ImportSheet{photos, design_ ? QString() : photos.first(), {}};
    // Must come after the sheets are added and before `retry`, which counts up a version for each
    // of them.
    versions_.resize(count());
    // Each move starts the pause again, so dragging a photo leads to one new print, 220 ms after
    // the last move, and not to one for each step.
    rest_.setSingleShot(true);
    rest_.setInterval(220ms);
    connect(&rest_, &QTimer::timeout, this, [this] { makeAnew(std::exchange(moved_, {}).values()); });
    if (design_) retry();
}

void ImportPreviewModel::setCurrent(int current) {
    current_ = current;
    emit changed();
}

void ImportPreviewModel::setLayer(int layer) {
    // Kept twice: the composer reads it from the style, the import from the order.
    order_.layer = style_.layer = ImportTemplateLayer(layer);
    retry();
}

void ImportPreviewModel::setBeauty(bool beauty) {
    style_.isRetouched = beauty;
    retry();
}

void ImportPreviewModel::retry() {
    QList<int> all(count());
    std::iota(all.begin(), all.end(), 0);
    makeAnew(all);
}

// Clearing the problem is what lets `work` go on after a failure. An empty list does that too, and
// sheets that are still stale are then tried again.
void ImportPreviewModel::makeAnew(const QList<int> &sheets) {
    problem_.clear();
    for (int sheet : sheets) {
        ++versions_[sheet];
        stale_ << sheet;
        emit dataChanged(index(sheet), index(sheet), {Ready});
    }
    emit changed();
    // A running loop looks at `stale_` before each print and finds the new sheets itself. A second
    // loop would call the composer while it is still at work.
    if (!isWorking_)
        async::detach(this, work(),
                      [](const Problem &problem) { qWarning().noquote() << "[导入]" << problem.logged(); });
}

// The one that the operator looks at comes first.
int ImportPreviewModel::next() const {
    // Needs at least one stale sheet. Of 0, 3 and 5, sheet 3 is next when it is the current one,
    // otherwise 0.
    return stale_.contains(current_) ? current_ : *std::min_element(stale_.begin(), stale_.end());
}

QCoro::Task<> ImportPreviewModel::work() {
    const QPointer self = this;
    // A reference of its own, because the model and its `composer_` may go while a print is being
    // made.
    const std::shared_ptr composer = composer_;
    isWorking_ = true;
    while (!stale_.isEmpty() && problem_.isEmpty()) {
        // Version and sheet are noted before the wait, as the operator may change both during it.
        const int sheet = next(), version = versions_[sheet];
        const ImportSheet wanted = order_.sheets[sheet];
        QString print, reason;
        try {
            auto making = composer->make(wanted, sheet, style_);
            print = co_await making;
        } catch (const std::exception &error) {
            reason = Problem::of(error).text();
        }
        if (!self) co_return;
        if (print.isEmpty()) {
            // Finds the names of the photos to blame. This is one more wait, so `self` has to be
            // checked again.
            auto searching = async::inOwnThread([photos = wanted.photos] { return undecodable(photos); });
            const QStringList damaged = co_await searching;
            if (!self) co_return;
            if (!damaged.isEmpty()) reason += "：" + damaged.join("、");
        }
        // Started at version 4 and moved to 5 meanwhile, the sheet stays stale and the loop makes
        // it once more.
        const bool isWanted = version == versions_[sheet]; // else it was changed meanwhile
        // Taken even when outdated: the composer has removed the file that the sheet named before,
        // so the old path would lead nowhere.
        if (!print.isEmpty()) order_.sheets[sheet].print = print;
        if (!print.isEmpty() && isWanted) stale_.remove(sheet);
        // The failure of an outdated version isn't shown, as the next round may succeed. A shown
        // problem ends the loop and leaves the sheet stale for `retry`.
        if (print.isEmpty() && isWanted)
            problem_ = services_.printing.desk().text("import_not_made", {{"reason", reason}});
        emit dataChanged(index(sheet), index(sheet));
        emit changed();
    }
    isWorking_ = false;
}

bool ImportPreviewModel::isMoved() const {
    return std::any_of(order_.sheets.begin(), order_.sheets.end(),
                       [](const ImportSheet &sheet) { return !sheet.framings.isEmpty(); });
}

void ImportPreviewModel::place(int sheet, int photo, double scale, double x, double y) {
    const PhotoFraming framing = within({scale, x, y});
    // A photo back in its first place is removed and not stored, so `isMoved` turns false again
    // once no sheet has a framing left.
    if (framing == PhotoFraming())
        order_.sheets[sheet].framings.remove(photo);
    else
        order_.sheets[sheet].framings[photo] = framing;
    moved_ << sheet;
    rest_.start();
    emit dataChanged(index(sheet), index(sheet), {Ready});
    emit changed();
}

QVariantList ImportPreviewModel::placeOf(int sheet, int photo) const {
    const PhotoFraming framing = order_.sheets[sheet].framings.value(photo);
    return {framing.scale, framing.offsetX, framing.offsetY};
}

QUrl ImportPreviewModel::photoOf(int sheet, int photo) const {
    // A slot beyond the sheet's photos, as in the last sheet of a batch, gives an empty path and
    // so an empty URL.
    const QString path = order_.sheets[sheet].photos.value(photo);
    return path.isEmpty() ? QUrl() : ThumbnailProvider::wholeUrlOf(path, 0);
}

void ImportPreviewModel::resetPlaces() {
    // Only sheets with a framing are made anew; the others would come out the same.
    QList<int> moved;
    for (int sheet = 0; sheet < count(); ++sheet) {
        if (order_.sheets[sheet].framings.isEmpty()) continue;
        order_.sheets[sheet].framings.clear();
        moved << sheet;
    }
    makeAnew(moved);
}

void ImportPreviewModel::style() {
    if (isBusy() || !problem_.isEmpty() || effect_) return;
    const PrintDesk desk = services_.printing.desk();
    async::detach(this, openEffect(current_), [desk, answer = desk.notices.answer()](const Problem &problem) {
        qWarning().noquote() << "[导入]" << problem.logged();
        answer.show(desk.text("ai_effect_failed", {{"reason", problem.text()}}), NoticeService::Problem, 4s);
    });
}

QCoro::Task<> ImportPreviewModel::openEffect(int sheet) {
    const QPointer self = this;
    const std::shared_ptr composer = composer_;
    const NoticeService::Answer answer = services_.printing.desk().notices.answer();
    // A copy, so that later changes on the page don't reach an import that `keep` may start. For
    // the same reason `keep` captures no `this`: it must work without the page.
    const ImportOrder order = order_;
    auto opening = composer->open(order.sheets[sheet], sheet, style_);
    const StyledPrint print = co_await opening;
    // A second tap during the wait passes the check in `style`, since `effect_` is still empty
    // then. The one that comes later stops here.
    if (!self || effect_) co_return;
    const auto keep = [services = services_, order, sheet, answer](const StyledPrint &styled) {
        return keepBehind(services, order, sheet, styled, answer);
    };
    effect_ = std::make_unique<AiEffectModel>(services_.styles, print, keep);
    connect(effect_.get(), &AiEffectModel::left, this, &ImportPreviewModel::closeEffect);
    connect(effect_.get(), &AiEffectModel::applied, this, [this, sheet] {
        // The frames have to be read before `closeEffect`, which empties `effect_`. They stay with
        // the sheet, so each later print of it is composed with them.
        order_.sheets[sheet].frames = effect_->print().frames;
        closeEffect();
        makeAnew({sheet});
    });
    emit changed();
}

// The operator went back to the camera: all is imported by itself.
QCoro::Task<> ImportPreviewModel::keepBehind(Services services, ImportOrder order, int sheet, StyledPrint styled,
                                             NoticeService::Answer answer) {
    // An unchanged picture leaves the order as it was. A changed one replaces the print of this
    // sheet only, and the import still takes all sheets.
    if (styled.isChanged) {
        const QString path = order.folder->filePath("styled.jpg");
        auto writing = async::inWorker([path, jpeg = styled.jpeg] { writeSynced(path, jpeg); });
        co_await writing;
        order.sheets[sheet].print = path;
        order.sheets[sheet].frames = styled.frames;
        order.doneKey = "ai_effect_imported";
    }
    auto importing = services.import.import(order, answer);
    co_await importing;
}

void ImportPreviewModel::closeEffect() {
    if (!effect_) return;
    effect_.release()->deleteLater(); // it may be the one that asks
    emit changed();
}

void ImportPreviewModel::import(int copies) {
    // The exchange stands last, so a call that is turned down for another reason doesn't set
    // `isOrdered_`. Once it is set, a second tap does nothing.
    if (isBusy() || !problem_.isEmpty() || std::exchange(isOrdered_, true)) return;
    async::detach(this, order(copies),
                  [](const Problem &problem) { qWarning().noquote() << "[导入]" << problem.logged(); });
}

// One printer is asked for, however many prints there are. Without one the operator is back at the preview.
QCoro::Task<> ImportPreviewModel::order(int copies) {
    const QPointer self = this;
    const NoticeService::Answer answer = services_.printing.desk().notices.answer();
    // With 0 copies nobody is asked for a printer and the photos are only imported.
    if (copies > 0) {
        const QString question = design_ ? "import_pick_printer" : "import_pick_printer_for_photo";
        auto choosing = services_.printing.choosePrinters(order_.templateId, &picker_, question);
        const QList<PrinterProfile> printers = co_await choosing;
        if (!self) co_return;
        // Closing the question without a printer takes the order back, so that `import` can be
        // called again.
        isOrdered_ = !printers.isEmpty();
        if (!isOrdered_) co_return;
        order_.printers = printers;
    }
    order_.copies = copies;
    services_.import.start(order_, answer);
    emit started();
}

QVariant ImportPreviewModel::data(const QModelIndex &index, int role) const {
    if (!index.isValid() || index.row() >= count()) return {};
    const ImportSheet &sheet = order_.sheets[index.row()];
    // Empty until the first print of a sheet with a design is made; without a design the photo
    // itself is there from the start.
    if (role == Print) return sheet.print.isEmpty() ? QUrl() : ThumbnailProvider::wholeUrlOf(sheet.print, 0);
    if (role == Ready) return isReady(index.row());
    return {};
}

QHash<int, QByteArray> ImportPreviewModel::roleNames() const { return {{Print, "print"}, {Ready, "ready"}}; }
