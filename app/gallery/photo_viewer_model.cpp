/*
 * Lists photos for a viewer, keeps track of the current one, and prints it or asks for its code.
 * Printing goes from print(), which puts all it needs into an order, to printNow(), which waits
 * for the template check, the choice of printers and the printing. Meanwhile isPrinting_ holds off
 * a second print and changes to the copies.
 */
#include "gallery/photo_viewer_model.h"

#include "ui/thumbnail_provider.h"

#include <QPointer>

enum Role { Photo = Qt::UserRole, Thumbnail, Title };

// Out of range numbers are pulled in, so 0 becomes 1. The signal comes even if nothing changed,
// which lets a control fall back to the valid number.
void PhotoViewerModel::setCopies(int copies) {
    if (isPrinting_) return;
    copies_ = std::clamp(copies, 1, mostCopies);
    emit printChanged();
}

// Without a test from whoever made the viewer, no photo can be styled.
bool PhotoViewerModel::isStyleable() const {
    return isStyleable_ && current_ >= 0 && current_ < count() && isStyleable_(*photos_[size_t(current_)]);
}

// Replaces a print that is already listed, or puts a new one right behind the photo it was made
// of.
void PhotoViewerModel::add(const QString &madeOf, const GalleryItemRef &print) {
    // Gives count() for a path that is not in the list.
    const auto placeOf = [this](const QString &path) {
        const auto found = std::ranges::find(photos_, path, [](const GalleryItemRef &photo) { return photo->path(); });
        return int(found - photos_.begin());
    };
    const int source = placeOf(madeOf);
    int place = placeOf(print->path());
    if (place < count()) { // it was made anew
        photos_[size_t(place)] = print;
        emit dataChanged(index(place), index(place));
    } else {
        // With 5 photos and the source at 2, the print goes to 3; with an unknown source it goes
        // to the end, at 5.
        place = std::min(source + 1, count());
        beginInsertRows({}, place, place);
        photos_.insert(photos_.begin() + place, print);
        // Keeps the same photo on the screen: with an insertion at 3, a current 4 becomes 5.
        if (current_ >= place) ++current_;
        endInsertRows();
    }
    // Whoever still looks at the source is taken to the new print; whoever has moved on stays
    // where they are.
    if (current_ == source) current_ = place;
    emit currentChanged();
}

void PhotoViewerModel::print() {
    if (isPrinting_ || current_ < 0 || current_ >= count()) return;
    const GalleryItem &photo = *photos_[size_t(current_)];
    // Among prints the template may have to be worked out; among a group's photos just those
    // marked as finished prints carry one.
    const QString templateId = content_ == Prints ? printing_.templateIdOf(photo) : photo.templateId;
    // The order holds its own values, so leafing on or adding photos doesn't change what is
    // printed.
    async::detach(this, printNow({photo.path(), photo.eventId, templateId, {}, copies_}),
                  [](const Problem &problem) { qWarning().noquote() << "[Gallery]" << problem.logged(); });
}

void PhotoViewerModel::askForCode() {
    if (current_ < 0 || current_ >= count()) return;
    const GalleryItem &photo = *photos_[size_t(current_)];
    // The code is asked for the photo's batch within its event, not for the single picture.
    emit codeAsked(photo.eventId, photo.batch);
}

QCoro::Task<> PhotoViewerModel::printNow(GalleryPrinting::Order order) {
    const QPointer self = this;
    isPrinting_ = true;
    emit printChanged();
    GalleryPrinting &prints = printing_;
    const NoticeService::Answer answer = prints.desk().notices.answer();
    auto checking = prints.checkedTemplate(order.templateId, order.path);
    const QString bound = co_await checking; // the order keeps the template, whose name is recorded
    auto choosing = prints.choosePrinters(bound, &picker_, "gallery_pick_printer");
    order.printers = co_await choosing;
    // No printers means that nothing is ordered, but the state below is still reset.
    if (!order.printers.isEmpty()) {
        auto printing = prints.print(order, answer);
        prints.tellOrdered(order, co_await printing, answer);
    }
    // The viewer may have been closed during the waits, and then there is no state left to reset.
    if (!self) co_return;
    isPrinting_ = false;
    emit printChanged();
}

QVariant PhotoViewerModel::data(const QModelIndex &index, int role) const {
    if (!index.isValid() || index.row() >= count()) return {};
    const GalleryItem &photo = *photos_[size_t(index.row())];
    switch (role) {
    case Photo:
        return ThumbnailProvider::wholeUrlOf(photo.path(), photo.changed);
    case Thumbnail:
        return ThumbnailProvider::urlOf(photo.path(), photo.changed);
    case Title:
        return photo.title;
    }
    return {};
}

QHash<int, QByteArray> PhotoViewerModel::roleNames() const {
    return {{Photo, "photo"}, {Thumbnail, "thumbnail"}, {Title, "title"}};
}
