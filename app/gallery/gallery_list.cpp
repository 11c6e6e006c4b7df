/*
 * Keeps the gallery's prints as filtered and sorted rows for a view. A changed filter or a reset
 * gallery rebuilds them through sortAnew(), while a single changed print goes through apply(),
 * which updates, moves, adds or drops one row. A new print that would push down the top row of the
 * view goes to waiting_ until setFirstSeen() reports where the view stands now. Changes of events
 * and templates refresh the names alone, unless a deleted event takes the chosen filter or some
 * rows with it.
 */
#include "gallery/gallery_list.h"

#include "gallery/offered_template.h"
#include "ui/thumbnail_provider.h"

GalleryList::GalleryList(GalleryService &gallery, EventService &events, TemplateService &templates)
    : gallery_(gallery), events_(events), templates_(templates) {
    connect(&gallery_, &GalleryService::reset, this, &GalleryList::sortAnew);
    connect(&gallery_, &GalleryService::changed, this, &GalleryList::apply);
    // Names may be others, and the prints of a deleted event go.
    connect(&events_, &EventService::changed, this, [this] {
        const auto isGone = [this](const GalleryItemRef &print) { return !gallery_.isListed(*print); };
        // Going back to all events rebuilds the rows by itself, so the checks below aren't needed
        // then.
        if (!event_.isEmpty() && !events_.find(event_)) return setEvent({});
        if (std::any_of(rows_.begin(), rows_.end(), isGone)) return sortAnew();
        // Without rows the last index would be -1, hence the check.
        if (count() > 0) emit dataChanged(index(0), index(count() - 1), {EventName});
    });
    connect(&templates_, &TemplateService::changed, this, [this] {
        if (count() > 0) emit dataChanged(index(0), index(count() - 1), {TemplateName});
    });
    sortAnew();
}

template <class T>
void GalleryList::set(T &field, const T &value) {
    // An equal value must not reset the model, which would cost the view its place.
    if (field == value) return;
    field = value;
    // The rows are rebuilt before the signal, so whoever hears filterChanged already finds the new
    // ones.
    sortAnew();
    emit filterChanged();
}

void GalleryList::setEvent(const QString &eventId) { set(event_, eventId); }
void GalleryList::setPrinted(Printed printed) { set(printed_, printed); }
void GalleryList::setFavouritesOnly(bool only) { set(favouritesOnly_, only); }
void GalleryList::setImportedOnly(bool only) { set(importedOnly_, only); }
void GalleryList::setQuery(const QString &query) { set(query_, query.trimmed()); }
void GalleryList::setOrder(Order order) { set(order_, order); }

bool GalleryList::isOfEvent(const GalleryItem &print) const {
    return (event_.isEmpty() || print.eventId == event_) && gallery_.isListed(print);
}

// Leaves out the other filters, so the number stays the same while the operator searches or
// narrows to favourites.
int GalleryList::importedCount() const {
    return int(std::ranges::count_if(
        gallery_.prints(), [this](const GalleryItemRef &print) { return print->isImported && isOfEvent(*print); }));
}

int GalleryList::printedCount() const {
    return int(std::ranges::count_if(gallery_.prints(), [this](const GalleryItemRef &print) {
        return gallery_.printCount(*print) > 0 && isOfEvent(*print);
    }));
}

bool GalleryList::passes(const GalleryItem &print) const {
    if (!isOfEvent(print)) return false;
    if (importedOnly_ && !print.isImported) return false;
    if (!query_.isEmpty() && !matchesNumber(print, query_)) return false;
    if (favouritesOnly_ && !gallery_.isFavourite(print)) return false;
    // Both sides are yes or no: a print with 2 copies under UnprintedOnly gives true != false and
    // is refused, one with 0 copies gives false != false and passes.
    if (printed_ != All && (gallery_.printCount(print) > 0) != (printed_ == PrintedOnly)) return false;
    return true;
}

bool GalleryList::precedes(const GalleryItemRef &a, const GalleryItemRef &b) const {
    return comesBefore(*a, *b, GalleryOrder(order_));
}

void GalleryList::sortAnew() {
    beginResetModel();
    rows_.clear();
    // The loop below takes the waiting prints from the gallery again, so keeping them here would
    // bring them twice.
    waiting_.clear();
    for (const GalleryItemRef &print : gallery_.prints())
        if (passes(*print)) rows_.push_back(print);
    std::sort(rows_.begin(), rows_.end(), [this](const auto &a, const auto &b) { return precedes(a, b); });
    endResetModel();
    emit countChanged();
}

// Without before the print is new, without now it is gone. If neither version precedes the other,
// the row is overwritten where it stands; otherwise the old one is removed first, as insert()
// would drop the new one if it met the same path at its place.
void GalleryList::apply(const GalleryItemRef &before, const GalleryItemRef &now) {
    const bool staysInPlace = before && now && passes(*now) && !precedes(before, now) && !precedes(now, before);
    const auto row = std::find(rows_.begin(), rows_.end(), before);
    if (staysInPlace && row != rows_.end()) {
        *row = now;
        const QModelIndex changed = index(int(row - rows_.begin()));
        emit dataChanged(changed, changed);
        return emit countChanged();
    }
    if (before) remove(before);
    if (now && passes(*now)) insert(now);
    emit countChanged();
}

void GalleryList::remove(const GalleryItemRef &print) {
    // No view knows of the waiting prints, so this needs no model signals.
    std::erase(waiting_, print);
    const auto row = std::find(rows_.begin(), rows_.end(), print);
    if (row == rows_.end()) return;
    const int place = int(row - rows_.begin());
    beginRemoveRows({}, place, place);
    rows_.erase(row);
    endRemoveRows();
}

// Needs rows_ sorted by precedes(), as the place is found by halving. With firstSeen_ 10, a print
// for row 4 or 10 waits and one for row 11 goes in at once; with firstSeen_ 0 nothing waits.
void GalleryList::insert(const GalleryItemRef &print) {
    const auto place = std::lower_bound(rows_.begin(), rows_.end(), print,
                                        [this](const auto &a, const auto &b) { return precedes(a, b); });
    const int row = int(place - rows_.begin());
    if (place != rows_.end() && (*place)->path() == print->path()) return; // it came by two ways
    if (firstSeen_ > 0 && row <= firstSeen_) return waiting_.push_back(print);
    beginInsertRows({}, row, row);
    rows_.insert(place, print);
    endInsertRows();
}

void GalleryList::setFirstSeen(int row) {
    firstSeen_ = row;
    if (waiting_.empty()) return;
    // The list is emptied before the loop because insert() may put a print back into it, if that
    // still belongs above the new top row.
    for (const GalleryItemRef &print : std::exchange(waiting_, {}))
        insert(print);
    emit countChanged();
}

QVariant GalleryList::data(const QModelIndex &index, int role) const {
    if (!index.isValid() || index.row() >= count()) return {};
    const GalleryItem &print = *rows_[size_t(index.row())];
    switch (role) {
    case Path:
        return print.path();
    case Title:
        return print.title;
    case EventName:
        if (const Event *event = events_.find(print.eventId)) return event->name;
        return QString();
    case TemplateName:
        if (const Template *design = templateOf(print, templates_, events_)) return design->name;
        return QString();
    case Size:
        return photoSizeLabel(print.size);
    case Time:
        return QDateTime::fromMSecsSinceEpoch(print.time).toString("yyyy-MM-dd HH:mm");
    case Thumbnail:
        return ThumbnailProvider::urlOf(print.path(), print.changed);
    case PrintCount:
        return gallery_.printCount(print);
    case Favourite:
        return gallery_.isFavourite(print);
    case Imported:
        return print.isImported;
    }
    return {};
}

// Pages bind to these texts, so a renamed one breaks them without a compiler error. Two differ
// from their roles: "design" is the template's name and "prints" the number of copies.
QHash<int, QByteArray> GalleryList::roleNames() const {
    return {{Path, "path"},           {Title, "title"},      {EventName, "eventName"}, {TemplateName, "design"},
            {Size, "size"},           {Time, "time"},        {Thumbnail, "thumbnail"}, {PrintCount, "prints"},
            {Favourite, "favourite"}, {Imported, "imported"}};
}
