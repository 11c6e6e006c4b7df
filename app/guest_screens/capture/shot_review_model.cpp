/*
 * Presents one shot to the page, with its picture, its colours and the answers to it. It is either
 * the one the session asks about or a kept one opened by view(). viewed_ tells them apart: when
 * set, it replaces the session's current slot, and keep() and retake() then act on the kept shot.
 * Viewing ends when the session leaves Ready.
 */
#include "guest_screens/capture/shot_review_model.h"

ShotReviewModel::ShotReviewModel(SessionFlow &flow, std::function<bool()> isFree)
    : flow_(flow), isFree_(std::move(isFree)) {
    connect(&flow_, &SessionFlow::changed, this, &ShotReviewModel::update);
}

void ShotReviewModel::update() {
    // This comes first: isDecidable() holds as long as viewed_ is set, and comparing_ would
    // outlive the viewing.
    if (flow_.stage() != SessionFlow::Stage::Ready) viewed_.reset();
    if (!isDecidable()) comparing_ = false;
    if (!isReview()) timed_ = false;
    emit changed();
}

SessionShotPtr ShotReviewModel::shownShot() const {
    return isDecidable() && slot() < total() ? flow_.shots()[slot()] : nullptr;
}

QImage ShotReviewModel::picture() const {
    const SessionShotPtr shot = shownShot();
    // Until the shot can be decided about, a review shows the session's own picture.
    if (!shot) return isReview() ? flow_.picture() : QImage();
    return isComparing() ? shot->plainPicture : shot->picture;
}

// Until the finished photo is there, the shot is shown in nearly its colours: they don't jump before the guest's eyes.
QVariant ShotReviewModel::look() const {
    const ColorMatrix &matrix = flow_.look().matrix;
    if (!isShown() || isComparing() || isRetouched() || !differsFromIdentity(matrix)) return {};
    const SessionShotPtr shot = slot() < total() ? flow_.shots()[slot()] : nullptr;
    // When the retouch has ended and the plain photo is still the best, no other colours will
    // come, so no matrix is given.
    const bool staysPlain =
        shot && shot->retouch.isValid() && shot->retouch.isFinished() && shot->best() == shot->photo;
    return staysPlain ? QVariant() : QVariant(QVariantList(matrix.begin(), matrix.end()));
}

bool ShotReviewModel::isRetouched() const {
    const SessionShotPtr shot = shownShot();
    // Copies of a QImage share their key until one is changed, so no pixels need comparing.
    return shot && shot->picture.cacheKey() != shot->plainPicture.cacheKey();
}

bool ShotReviewModel::isLast() const {
    // With three shots and slot 2, this is true once 0 and 1 are there. A single shot is the last
    // at once.
    for (int other = 0; other < total(); ++other)
        if (other != slot() && !flow_.shots()[other]) return false;
    return true;
}

void ShotReviewModel::compare(bool comparing) {
    if (comparing_ == comparing) return;
    comparing_ = comparing;
    emit changed();
}

void ShotReviewModel::view(int slot) {
    // The range is tested before the list is read; a slot without a photo can't be viewed.
    if (!isFree_() || slot < 0 || slot >= total() || !flow_.shots()[slot]) return;
    viewed_ = slot;
    emit changed();
}

void ShotReviewModel::keep() {
    comparing_ = false;
    if (!viewed_) return flow_.keepShot();
    // Cleared before the session is called, so that whatever this sets off finds the viewing
    // ended.
    viewed_.reset();
    if (!flow_.keepOldShots()) emit changed();
}

void ShotReviewModel::retake() {
    comparing_ = false;
    if (!viewed_) return flow_.retakeShot();
    // Needs the slot in viewed_, so it comes before the reset.
    flow_.shootAgain(*viewed_);
    flow_.shoot();
    viewed_.reset(); // also when it could not begin: the page then says why
    emit changed();
}

void ShotReviewModel::pictureShown() {
    // exchange() sets the flag at the first call, so each review is timed once; outside a review
    // it stays untouched.
    if (!isReview() || std::exchange(timed_, true)) return;
    qInfo("[Timing] file to review on screen %lld ms", flow_.sincePhoto().elapsed());
}
