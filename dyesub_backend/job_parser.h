#pragma once

#include "dyesub_backend/dnp_command.h"
#include "dyesub_backend/seam_table.h"

namespace dyesub {

// A panorama is printed as two or three panels of ordinary length, which overlap by two inches. Rows are dots.
constexpr int panel_rows = 2436, panel_advance = 1800;
constexpr int panorama_rows(int panels) { return panel_rows + (panels - 1) * panel_advance; }

struct Panel {
    int number = 0; // from 0
    bool is_last = false;
    Bytes data; // as the printer takes it
};

// Cuts the print job of a whole panorama into its panels, and lets them fade into each other where they overlap. Throws
// std::runtime_error if the job is damaged.
std::vector<Panel> split_panorama(ByteView job, const SeamTable &seams);

// Whether the printer would take it for what it is: nothing but a panel with three dyes, told once whether it is the
// last.
bool is_sound(const Panel &panel);

} // namespace dyesub
