/*
 * Turns the print history into photos, narrows them to the rows of a list and orders copies of a
 * row. load() groups the records in a worker and stores the result in photos_; search() then picks
 * rows from it, or shows the single chosen photo while the query is blank. rows_ holds bare
 * pointers into photos_ or chosen_, so rows must be cleared before the list they point into is
 * replaced.
 */
#include "print_screens/quick_reprint_model.h"

#include "base/worker.h"
#include "print_screens/queue/reprint.h"

#include <QPointer>
#include <QUrl>

using namespace std::chrono_literals;

namespace {

// search() asks searchPhotos() for one more than this: a 51st row shows that there are more and is
// then cut off.
constexpr size_t mostRows = 50;
constexpr int mostCopies = 99;

bool isOfPhoto(const PrintJob &job) { return originOf(job.sessionRef) != PrintOrigin::TestPage; }

void logProblem(const Problem &problem) { qWarning().noquote() << "[Reprint]" << problem.logged(); }

} // namespace

void QuickReprintModel::open() { async::detach(this, load(), logProblem); }

QCoro::Task<> QuickReprintModel::load() {
    const QPointer self = this;
    // Each load takes a new turn and gives up after a wait if a later one has begun. When open()
    // is called twice, the first holds 1 while loading_ is 2, so only the second fills the rows.
    // The QPointer is tested first, since the model may be gone by then.
    const int turn = ++loading_;
    co_await service_.history().load();
    if (!self || turn != loading_) co_return;
    // isHidden_ is asked here, before the worker starts, so that the worker gets only copies and
    // never touches the model.
    QSet<QString> hidden;
    for (const QString &event : service_.history().history().events())
        if (isHidden_(event)) hidden << event;
    const auto group = [records = service_.history().history().records(), event = event_, hidden] {
        std::vector<PrintJobRef> wanted;
        for (const PrintJobRef &record : records) {
            const bool isOfEvent = event.isEmpty() || record->eventId == event;
            if (isOfPhoto(*record) && isOfEvent && !hidden.contains(record->eventId)) wanted.push_back(record);
        }
        return std::make_shared<const Photos>(searchablePhotos(wanted));
    };
    auto grouping = async::inWorker(group);
    const std::shared_ptr<const Photos> photos = co_await grouping;
    if (!self || turn != loading_) co_return;
    // The rows go before photos_ is replaced, as they point into the old list, which may be freed
    // by the assignment. Until search() fills them again the model is validly empty.
    beginResetModel();
    rows_.clear();
    photos_ = photos;
    endResetModel();
    search();
}

void QuickReprintModel::search() {
    beginResetModel();
    // A blank query with a chosen photo shows just that one. Without a chosen photo a blank query
    // goes through the ordinary search.
    if (query_.trimmed().isEmpty() && !chosen_.empty())
        rows_ = {&chosen_.front()};
    else
        rows_ = numbersOnly_ ? photosNumbered(*photos_, query_) : searchPhotos(*photos_, query_, mostRows + 1);
    hasMore_ = rows_.size() > mostRows;
    if (hasMore_) rows_.resize(mostRows);
    // Two booths may have given one number: what can be printed here comes first.
    const QString wanted = query_.trimmed().toLower();
    // Only the leading rows whose number equals the query are reordered. For "12" with rows 12,
    // 12, 120, the two 12s may change places, while 120 stays third. The partition is stable, so
    // rows that are equally printable keep the order of the search.
    const auto others = std::find_if(rows_.begin(), rows_.end(), [&](auto photo) { return photo->number != wanted; });
    std::stable_partition(rows_.begin(), others,
                          [this](auto photo) { return sourceOf(service_.history(), *photo) != nullptr; });
    endResetModel();
    emit changed();
}

void QuickReprintModel::setQuery(const QString &query) {
    if (query == query_) return;
    query_ = query;
    search();
}

void QuickReprintModel::setPhoto(const QString &recordKey) {
    if (recordKey == photo_) return;
    photo_ = recordKey;
    // With a blank query the row may point into chosen_, so it is removed before chosen_ is
    // cleared. With a query the rows point into photos_ and can stay as they are.
    const bool isShown = query_.trimmed().isEmpty();
    if (isShown) {
        beginResetModel();
        rows_.clear();
        endResetModel();
    }
    chosen_.clear();
    const PrintHistory &history = service_.history().history();
    // An unknown key or a test page leaves chosen_ empty.
    if (const PrintJobRef job = history.byKey(recordKey); job && isOfPhoto(*job)) chosen_ = {photoOf(history, *job)};
    if (isShown) search();
}

QString QuickReprintModel::recordOf(int row) const {
    if (row < 0 || row >= count()) return {};
    const PrintedPhoto &photo = *rows_[size_t(row)];
    // Prefers the record that can be printed from here, and falls back to the newest one, so a
    // valid row still gives a key when no picture is stored.
    const PrintJobRef source = sourceOf(service_.history(), photo);
    return recordKey(source ? *source : photo.newest());
}

void QuickReprintModel::setEvent(const QString &eventId) {
    // Stores the new id and compares the old one in a single step. The event is filtered in
    // load(), not in search(), so a change needs the records to be read again.
    if (std::exchange(event_, eventId) == eventId) return;
    emit changed();
    if (!photos_->empty()) open();
}

QuickReprintModel::State QuickReprintModel::stateOf(const PrintedPhoto &photo) const {
    // Asked first, because a photo being ordered usually has its source as well and would
    // otherwise show as Ready.
    if (submitting_.contains(photo.key())) return Submitting;
    if (sourceOf(service_.history(), photo)) return Ready;
    return photo.newest().remote ? Elsewhere : Missing;
}

void QuickReprintModel::setNumbersOnly(bool numbersOnly) {
    numbersOnly_ = numbersOnly;
    search();
}

void QuickReprintModel::setCopies(int copies) {
    // 0 becomes 1 and 150 becomes 99.
    copies_ = std::clamp(copies, 1, mostCopies);
    emit changed();
}

void QuickReprintModel::reprint(int row) {
    if (row < 0 || row >= count()) return;
    // The key and the source are taken out of the row now, since the rows may change while the
    // order is under way. order() enters the key in submitting_ before its first wait, so a second
    // tap on the same photo does nothing.
    const QString photo = rows_[size_t(row)]->key();
    const PrintJobRef source = sourceOf(service_.history(), *rows_[size_t(row)]);
    if (source && !submitting_.contains(photo)) async::detach(this, order(source, photo), logProblem);
}

QCoro::Task<> QuickReprintModel::order(PrintJobRef source, QString photo) {
    const QPointer self = this;
    // The desk, the number and the copies are held locally: the order can outlive the model, and a
    // later change of copies_ must not alter what is told.
    const PrintDesk desk = desk_;
    const NoticeService::Answer answer = desk.notices.answer();
    const QString number = desk.numberOf(*source);
    const int copies = copies_;
    const auto setSubmitting = [self, photo](bool submitting) {
        if (!self) return;
        submitting ? (void)self->submitting_.insert(photo) : (void)self->submitting_.remove(photo);
        // All rows are refreshed, because a search may have moved the photo to another row since
        // the order began. The count is tested as an empty list has no first or last index.
        if (self->count() > 0) emit self->dataChanged(self->index(0), self->index(self->count() - 1), {Readiness});
        emit self->changed();
    };
    setSubmitting(true);
    std::optional<SubmissionReceipt> receipt;
    try {
        auto ordering = desk.service.reprint(recordKey(*source), copies);
        receipt = co_await ordering;
        tellReprintOrdered(desk, *receipt, number, copies, answer);
    } catch (const std::exception &error) {
        answer.problem(desk.text("told_not_quickly_reprinted", {{"reason", Problem::of(error).text()}}));
    }
    // The photo is free for another order once the receipt or an error has come; the dispatch
    // outcome is awaited afterwards and can only add a problem message.
    setSubmitting(false);
    if (!receipt) co_return;
    const DispatchOutcome outcome = co_await receipt->outcome;
    if (!outcome.error.isEmpty())
        answer.problem(desk.text("told_reprint_refused", {{"number", number}, {"reason", outcome.error}}));
}

bool QuickReprintModel::isReady(int row) const {
    return row >= 0 && row < count() && sourceOf(service_.history(), *rows_[size_t(row)]) != nullptr;
}

QVariant QuickReprintModel::data(const QModelIndex &index, int role) const {
    if (!index.isValid() || index.row() >= count()) return {};
    const PrintedPhoto &photo = *rows_[size_t(index.row())];
    const PrintJob &newest = photo.newest();
    switch (role) {
    case Photo:
        return photo.key();
    case Number:
        return desk_.numberOf(newest);
    case EventName:
        return desk_.eventNameOf(newest);
    case TemplateName:
        return newest.templateName;
    case Label: {
        QStringList label{desk_.numberOf(newest), desk_.eventNameOf(newest), newest.templateName};
        label.removeAll(QString()); // a photo without a template
        // Relies on the order of State: Missing and Elsewhere come after Ready and Submitting, so
        // only photos without a stored picture get the extra words.
        if (const State state = stateOf(photo); state >= Missing)
            label << desk_.text(state == Missing ? "reprint_missing" : "reprint_elsewhere");
        return label.join(" · ");
    }
    case Printer:
        return desk_.printerOf(newest);
    case Total:
        return photo.copies();
    case Thumbnail:
        // Takes the first record that still has a thumbnail file, as the newest one may have none.
        for (const PrintJobRef &record : photo.records)
            if (const QString path = service_.history().thumbnailPath(record->previewAsset); !path.isEmpty())
                return QUrl::fromLocalFile(path);
        return QUrl();
    case Readiness:
        return stateOf(photo);
    }
    return {};
}

QHash<int, QByteArray> QuickReprintModel::roleNames() const {
    return {{Photo, "photo"},         {Number, "number"},       {EventName, "eventName"},
            {TemplateName, "design"}, {Label, "label"},         {Printer, "printer"},
            {Total, "total"},         {Thumbnail, "thumbnail"}, {Readiness, "readiness"}};
}
