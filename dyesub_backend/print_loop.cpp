/*
 * Feeds the panels of a panorama to the printer one at a time and then watches it until the job is
 * over. For each panel wait_for_room repeats has_room, with a pause in between, until send may
 * pass the commands on; wait_for_rest belongs after the last panel. The number of buffers asked
 * for lasts between calls and falls from 2 to 1 with the first send. Printer states that waiting
 * can't cure leave wait_for_room as exceptions, while wait_for_rest reports them and returns. Each
 * pause may also end the operation by throwing Over.
 */
#include "dyesub_backend/print_loop.h"

#include <cstdio>
#include <stdexcept>

namespace dyesub {
namespace {

// Throws what the printer says unless it can take a panel, now or soon.
void refuse_errors(int status) {
    const std::string text = status_text(status);
    // Cooling (500, 510) and standby (900) pass here because has_room deals with them itself.
    switch (status) {
    case 0:
    case 1:
    case 500:
    case 510:
    case 900:
        return;
    case 1000:
    case 1010:
    case 1100:
    case 1200:
    case 1300:
    case 1400:
        throw std::runtime_error("Printer not ready: " + text + ", please correct...");
    case 1500:
        throw std::runtime_error("Paper definition error, aborting job");
    case 1600:
        throw std::runtime_error("Data error, aborting job");
    default:
        throw std::runtime_error("Fatal Printer Error: " + std::to_string(status) + " => " + text + ", halting queue!");
    }
}

// The first test that fits wins, so "02001" gives "No, Low media temp". A place beyond the end of
// a short answer counts as no match.
const char *why_no_panorama(const std::string &answer) {
    const auto is = [&](size_t place, char digit) { return answer.size() > place && answer[place] == digit; };
    return is(4, '0')   ? "Yes"
           : is(0, '1') ? "No, High Head temp"
           : is(1, '2') ? "No, Low media temp"
           : is(2, '1') ? "No, High humidity"
                        : "No, Unknown reason";
}

} // namespace

void PrintLoop::wait_for_room(const Panel &panel) {
    while (!has_room(panel))
        report_.pause();
}

// One look at the printer: true lets the panel go, false asks for another look, an exception means
// that waiting won't help.
bool PrintLoop::has_room(const Panel &panel) {
    const int status = printer_.status();
    refuse_errors(status);
    if (status == 500 || status == 510) {
        std::fprintf(stderr, "INFO: Printer cooling down...\n");
        return false;
    }
    if (status == 900) {
        std::fprintf(stderr, "INFO: Waking printer up from standby...\n");
    } else if (const int free = printer_.free_buffers(); free < buffers_needed_) {
        std::fprintf(stderr, "INFO: Insufficient printer buffers (%d vs %d), retrying...\n", free, buffers_needed_);
        return false;
    }
    constexpr int fewest = 3; // the printer keeps two sheets back while it joins panels
    if (printer_.remaining() < fewest && panel.number > 0)
        throw std::runtime_error("Printer does not have sufficent media for panorama job, aborting job!");
    // Whether a panorama may begin is asked before the first panel only; later ones continue it.
    if (panel.number > 0) return true;
    const std::string answer = printer_.panorama();
    // An answer without a number leaves this empty, which differs from 0 and so counts as not
    // ready.
    const std::optional<int> obstacle = number_in(answer);
    if (obstacle != 0)
        std::fprintf(stderr, "INFO: Printer Not ready for panorama printing, waiting.. (%s = %s)\n", answer.c_str(),
                     why_no_panorama(answer));
    return obstacle == 0;
}

void PrintLoop::send(const Panel &panel) {
    // The printer takes its settings with the first two panels, as long as it isn't in the middle of three.
    if (panel.number == 0 || (panel.number == 1 && panel.is_last)) {
        // Of two panels both carry the settings and the second the MULTICUT as well; of three,
        // only the first carries any.
        printer_.send(command("CNTRL", "QTY", "0000001\r"));
        printer_.send(command("CNTRL", "OVERCOAT", "00000000"));
        if (panel.is_last) printer_.send(command("IMAGE", "MULTICUT", "00000004"));
    }
    for (ByteView rest = panel.data; !rest.empty();)
        printer_.send(take_command(rest).whole);
    buffers_needed_ = 1;
    report_.pause();
}

// It may have finished before we look for the first time: then only its counters can tell.
void PrintLoop::wait_for_rest(const std::function<bool()> &is_cut) {
    std::fprintf(stderr, "INFO: Waiting for job to complete...\n");
    bool has_worked = false;
    // Adds up pauses rather than reading a clock: with the default limits, ten idle rounds of one
    // second end the wait. This matters only while the printer hasn't been seen working and is_cut
    // says no, as otherwise the first idle status returns.
    for (Time rested{0}; rested < report_.limits.idle; rested += report_.limits.pause) {
        const int status = printer_.status();
        if (is_error(status)) {
            report_.error("Printer encountered error: " + std::to_string(status) + " -> " + status_text(status));
            return;
        }
        if (is_idle(status) && (has_worked || is_cut())) return;
        if (!is_idle(status)) {
            has_worked = true;
            rested = Time{0};
        }
        report_.pause();
    }
}

} // namespace dyesub
