#pragma once

#include "core/navigator.h"

// For an answer that may come late: `const auto isHere = stillHere(navigator)` before the wait, and isHere() after it
// tells whether people still look at the page where they asked. On another one nothing opens by itself.
inline auto stillHere(const Navigator &navigator) {
    const auto current = [&navigator] { return navigator.pages().isEmpty() ? 0 : navigator.pages().last().id; };
    return [current, page = current()] { return current() == page; };
}
