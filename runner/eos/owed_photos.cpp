/*
 * Keeps the list of photos still to be fetched and ranks them. announce files a notice under the
 * current shot, or under a nameless one dated now if there is none; startShot marks what is still
 * listed as late, and best chooses among the rest. Entries leave through forget, either directly
 * or by way of keep and a repeated refused.
 */
#include "runner/eos/owed_photos.h"

#include <algorithm>

OwedPhotos::Photo *OwedPhotos::find(quint32 handle) {
    const auto found = std::ranges::find(photos_, handle, [](const Photo &photo) { return photo.notice.handle; });
    return found == photos_.end() ? nullptr : &*found;
}

bool OwedPhotos::isKept(const Notice &notice) const {
    return std::ranges::any_of(kept_, [&](const Notice &kept) {
        // A copy has a handle of its own but the same name and size. If the name is empty or the
        // size 0, only the handle can tell.
        const bool isCopy = !kept.fileName.isEmpty() && kept.fileName == notice.fileName && kept.byteCount &&
                            kept.byteCount == notice.byteCount;
        return kept.handle == notice.handle || isCopy;
    });
}

bool OwedPhotos::announce(const Notice &notice) {
    if (isKept(notice)) return false;
    Photo *known = find(notice.handle);
    if (!known) {
        if (shot_ && shot_->given.hasExpired()) shot_.reset();
        photos_ << Photo{.notice = notice, .shot = shot_.value_or(Shot{{}, QDateTime::currentDateTime()})};
        return true;
    }
    // Either of two notices may say that the camera waits for the transfer, and that must survive
    // the other. One without a size does not replace details already known.
    const bool isTransfer = known->notice.isTransfer || notice.isTransfer;
    if (notice.byteCount) known->notice = notice;
    known->notice.isTransfer = isTransfer;
    return true;
}

void OwedPhotos::startShot(const Shot &shot) {
    takeLate();
    kept_.clear();
    shot_ = shot;
}

bool OwedPhotos::isAnnounced() const { return !std::ranges::all_of(photos_, &Photo::isLate); }

bool OwedPhotos::isPhotoAnnounced() const {
    return std::ranges::any_of(photos_, [](const Photo &photo) { return !photo.isLate && photo.notice.mayBeJpeg(); });
}

std::optional<OwedPhotos::Photo> OwedPhotos::best() const {
    const auto rank = [](const Photo &photo) {
        if (photo.isLate) return 0;
        const int content = photo.notice.isJpeg() ? 3 : photo.notice.mayBeJpeg() ? 2 : 1;
        // A JPEG ranks 7 if it is a transfer and 6 if not, a possible JPEG 5 or 4, anything else 3
        // or 2. Content thus outweighs the transfer, and late photos stay at 0.
        return 2 * content + photo.notice.isTransfer; // for which the camera waits
    };
    const auto photo = std::ranges::max_element(photos_, {}, rank); // the first of equal ones
    return photo == photos_.end() || photo->isLate ? std::nullopt : std::optional(*photo);
}

QList<OwedPhotos::Photo> OwedPhotos::takeLate() {
    for (Photo &photo : photos_)
        photo.isLate = true;
    return photos_;
}

bool OwedPhotos::isNeedless(const Photo &photo) const {
    const auto nameOf = [](const Notice &notice) { return notice.fileName.section('.', 0, 0); };
    const bool isBesideOurs = std::ranges::any_of(
        kept_, [&](const Notice &kept) { return kept.mayBeJpeg() && nameOf(kept) == nameOf(photo.notice); });
    // While the shot is open the RAW may be all there is, so it is needless only afterwards:
    // IMG_1.CR3 once IMG_1.JPG is kept, unless its own download has begun.
    const bool isOnlyRaw = !shotIsOpen_ && !photo.notice.mayBeJpeg() && !photo.isWanted;
    return (isOnlyRaw && isBesideOurs) || isKept(photo.notice);
}

void OwedPhotos::want(const Notice &notice) {
    if (Photo *photo = find(notice.handle)) photo->isWanted = true;
}

void OwedPhotos::refused(const Notice &notice) {
    constexpr int patience = 3;
    Photo *photo = find(notice.handle);
    if (photo && ++photo->refusals >= patience) forget(notice);
}

void OwedPhotos::keep(const Notice &notice) {
    kept_ << notice;
    const Photo *photo = find(notice.handle);
    // This must precede forget, which removes the entry that photo points to. A kept RAW, or a
    // photo of an earlier shot, leaves the current shot in place.
    if (photo && shot_ && photo->shot.firedAt == shot_->firedAt && notice.mayBeJpeg()) shot_.reset();
    forget(notice);
}

void OwedPhotos::forget(const Notice &notice) {
    photos_.removeIf([&](const Photo &photo) { return photo.notice.handle == notice.handle; });
}
