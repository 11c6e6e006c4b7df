/*
 * Each hold is entered three times: as a reason in `holds_`, as a count at the gate and as a block
 * at the dispatcher, and release() takes it back from all three.
 */
#include "printing/printer_holds.h"

void PrinterHolds::hold(const QString &printer, Obstacle reason) {
    holds_[printer] << reason;
    gate_.hold(printer);
    dispatcher_.block(printer);
    emit changed();
}

void PrinterHolds::release(const QString &printer, Obstacle reason) {
    // Removes one entry only: a reason that was held twice still blocks the dispatcher until its
    // second release.
    holds_[printer].removeOne(reason);
    gate_.release(printer);
    if (of(printer) == Obstacle::None) dispatcher_.unblock(printer);
    emit changed();
}

Obstacle PrinterHolds::of(const PrinterInfo &printer) const {
    if (const Obstacle held = of(printerKey(printer.id)); held != Obstacle::None) return held;
    if (!printer.canPrint()) return printer.obstacle();
    const bool isAwaited = !reviewsKnown_ && isDs620Printer(printer.id, printer.name);
    return isAwaited ? Obstacle::NotReady : Obstacle::None;
}

void PrinterHolds::holdForReview(const QString &printer, const QString &reason) {
    // Without this, a second review would add a hold that the single release in endReview() never
    // takes back.
    endReview(printer); // an earlier one
    reviews_[printer] = reason;
    hold(printer, Obstacle::PanoramaInDoubt);
    emit reviewNeeded(printer, reason);
}

void PrinterHolds::endReview(const QString &printer) {
    if (!reviews_.remove(printer)) return;
    release(printer, Obstacle::PanoramaInDoubt);
    emit reviewNeeded(printer, {});
}

void PrinterHolds::setReviewsKnown(bool known) {
    reviewsKnown_ = known;
    emit changed();
}
