#pragma once

// Why a print doesn't go on, or a printer gets none. Each page has its own words for it.
enum class Obstacle {
    None,
    NotReady, // the printer is off, unplugged or not known yet
    NoPaper,
    Jam,
    NoInk,
    Open,
    Paused,         // or stopped by an error
    SheetInDoubt,   // nobody knows whether its last job prints
    PanoramaInDoubt // its last sheet may lie half printed
};

// It stays until somebody has looked after the printer.
constexpr bool needsStaff(Obstacle obstacle) { return obstacle > Obstacle::NotReady; }
