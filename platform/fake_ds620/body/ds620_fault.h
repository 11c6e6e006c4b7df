#pragma once

#include <string>
#include <vector>

// One thing that goes otherwise than usual with the printer.
struct Ds620Fault {
    enum Action {
        Silent,  // no answer
        Short,   // half an answer
        Garbage, // an answer of anything but digits
        Huge,    // an answer that announces two gigabytes
        Bare,    // an answer without its carriage return
        Answer,  // this number instead of the true one
        Error,   // the printer stops with this status until somebody clears it
        Unplug,  // the cable is pulled, and plugged in again after `value` ms, if that is not 0
        Off,     // the same with the mains: what the printer holds in its memory is gone
    };

    std::string step; // a query, such as "STATUS"; or "byte", "panel", "cut"
    int place = 0;    // which byte or panel of a print, from 1
    Action action = Silent;
    int value = 0;
    int skip = 0; // how often the step goes well before
    int times = 1;
};

// Reads lines such as
//     STATUS skip 3 silent      also: short, garbage, huge, bare
//     PANORAMA_PRINT times 2 answer 1000
//     byte 5000000 unplug 800   while this byte of a print comes in; also: off 800, error 1600
//     panel 2 error 1300        the paper jams when half of the second panel is printed
//     cut error 2300
// with comments behind a #. Throws std::runtime_error that names a line it doesn't understand.
std::vector<Ds620Fault> readDs620Faults(const std::string &text);
