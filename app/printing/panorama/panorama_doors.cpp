/*
 * Asks a printer's driver how many panels it can take, and closes the printer in the dispatcher
 * while the answer is too few. A failed reading counts as a refusal too. Later, askAgain occupies
 * each closed printer that is idle and repeats the question, and open undoes the closing.
 */
#include "printing/panorama/panorama_doors.h"

static QCoro::Task<Obstacle> obstacleTo(int panels, PrintDriver *driver, QString printerId) {
    try {
        const PaperReading reading = co_await driver->readPaper(printerId);
        if (reading.mostPanels >= panels) co_return Obstacle::None;
        co_return reading.obstacle == Obstacle::None ? Obstacle::NoPaper : reading.obstacle;
    } catch (const std::exception &) { // it is off, or somebody else prints on it
        co_return Obstacle::NotReady;
    }
}

QCoro::Task<bool> PanoramaDoors::check(PrintDriver *driver, QString printerId, int panels) {
    const QString printer = printerKey(printerId);
    auto asking = obstacleTo(panels, driver, printerId);
    const Obstacle obstacle = co_await asking;
    if (obstacle == Obstacle::None) {
        open(printer);
        co_return true;
    }
    // The new Door starts with timesBusy at 0, so a fresh refusal renews the patience. A first
    // closing finds the default None here and is told; the same obstacle again is not.
    const Door before = std::exchange(closed_[printer], Door{driver, printerId, panels, obstacle});
    dispatcher_.setTakesWhole(printer, false);
    if (before.obstacle != obstacle) emit changed();
    co_return false;
}

void PanoramaDoors::open(const QString &printer) {
    if (!closed_.remove(printer)) return;
    dispatcher_.setTakesWhole(printer, true);
    emit changed();
}

void PanoramaDoors::askAgain() {
    constexpr int patience = 100;
    // A copy, since open removes entries from closed_ during the loop.
    const QHash<QString, Door> closed = closed_;
    for (auto door = closed.begin(); door != closed.end(); ++door) {
        // The 101st busy call since the last refusal opens the door unasked.
        if (holds_.occupy(door.key()))
            async::detach(this, askIdle(*door), [](const Problem &) {});
        else if (++closed_[door.key()].timesBusy > patience) // a busy evening: the panorama takes its turn, and tries
            open(door.key());
    }
}

QCoro::Task<> PanoramaDoors::askIdle(Door door) {
    // Gives the hold back even if the check throws.
    const auto leave = qScopeGuard([this, door] { holds_.leave(printerKey(door.printerId)); });
    auto checking = check(door.driver, door.printerId, door.panels);
    co_await checking;
}
