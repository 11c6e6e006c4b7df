#pragma once

#include "dyesub_backend/ds620.h"

namespace dyesub {

// The program: `arguments` are the operation (status, print or selftest) and its options. The exit status is 0 when it
// succeeded, 1 when it failed, 10 when its time ran out and 12 when it was stopped.
int run_tool(std::span<const char *const> arguments, const Limits &limits);

// Whether a panorama of so many panels may begin.
enum class Readiness { ready, soon, no };
Readiness readiness(const Readings &now, int panels);

// What the printer's counters tell of a panorama since before its first panel was sent.
enum class Cut { open, confirmed, wrong };
Cut cut_since(const Readings &before, const Readings &now, int panels);

} // namespace dyesub
