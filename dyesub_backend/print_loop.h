#pragma once

#include "dyesub_backend/ds620.h"
#include "dyesub_backend/job_parser.h"

#include <functional>

namespace dyesub {

// Hands the panels of panoramas to the printer, one after the other. Throws std::runtime_error with the printer's own
// word when it can't go on.
class PrintLoop {
public:
    PrintLoop(Ds620 &printer, const Report &report) : printer_(printer), report_(report) {}

    void wait_for_room(const Panel &panel);
    void send(const Panel &panel);
    void wait_for_rest(const std::function<bool()> &is_cut); // after the last one

private:
    bool has_room(const Panel &panel);

    Ds620 &printer_;
    const Report &report_;
    int buffers_needed_ = 2; // at first the printer prepares its surface as well
};

} // namespace dyesub
