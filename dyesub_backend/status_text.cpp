/*
 * Puts the printer's status codes into words for logs and error messages. The range of the code
 * picks one of two tables, for the printer or its duplexer, and a search through that table finds
 * the text. Unlisted codes get a general text, so callers receive a valid string in every case; it
 * is a constant that lasts as long as the program and needs no freeing.
 */
#include "dyesub_backend/ds620.h"

#include <algorithm>
#include <iterator>

namespace dyesub {
namespace {

struct Status {
    int code;
    const char *text;
};

// A row here settles only the wording. How print_loop.cpp treats a code is decided in its
// refuse_errors, where a code without a case of its own ends the job: 2300 becomes "Fatal Printer
// Error: 2300 => Cutter Error, halting queue!".
constexpr Status of_printer[] = {
    {0, "Idle"},
    {1, "Printing"},
    {500, "Cooling Print Head"},
    {510, "Cooling Paper Motor"},
    {900, "Standby Mode"},
    {1000, "Cover Open"},
    {1010, "No Scrap Box"},
    {1100, "Paper End"},
    {1200, "Ribbon End"},
    {1300, "Paper Jam"},
    {1400, "Ribbon Error"},
    {1500, "Paper Definition Error"},
    {1600, "Data Error"},
    {2000, "Head Voltage Error"},
    {2010, "USB Power Supply Error"},
    {2100, "Head Position Error"},
    {2200, "Power Supply Fan Error"},
    {2300, "Cutter Error"},
    {2400, "Pinch Roller Error"},
    {2500, "Abnormal Head Temperature"},
    {2600, "Abnormal Media Temperature"},
    {2610, "Abnormal Paper Motor Temperature"},
    {2700, "Ribbon Tension Error"},
    {2800, "RF-ID Module Error"},
    {2900, "RS422 Communiation Error"},
    {3000, "System Error"},
};

// Only codes from 5000 to 5999 are looked up here, so a row outside that range would never be
// found.
constexpr Status of_duplexer[] = {
    {5000, "No Error"},
    {5017, "Paper Jam: Supply Sensor On"},
    {5018, "Paper Jam: Supply Sensor Off"},
    {5019, "Paper Jam: Slot Sensor On"},
    {5020, "Paper Jam: Slot Sensor Off"},
    {5021, "Paper Jam: Pass Sensor On"},
    {5022, "Paper Jam: Pass Sensor Off"},
    {5023, "Paper Jam: Shell Sensor 1 On"},
    {5024, "Paper Jam: Shell Sensor 1 Off"},
    {5025, "Paper Jam: Shell Sensor 2 On"},
    {5026, "Paper Jam: Shell Sensor 2 Off"},
    {5027, "Paper Jam: Eject Sensor On"},
    {5028, "Paper Jam: Eject Sensor Off"},
    {5029, "Paper Jam: Slot FG Sensor"},
    {5030, "Paper Jam: Shell FG Sensor"},
    {5033, "Paper Supply Sensor Off"},
    {5034, "Printer Feed Slot Sensor Off"},
    {5035, "Pinch Pass Sensor Off"},
    {5036, "Shell Pass Sensor 1 Off"},
    {5037, "Shell Pass Sensor 2 Off"},
    {5038, "Eject Sensor Off"},
    {5049, "Capstan Drive Control Error"},
    {5065, "Shell Roller Error"},
    {5081, "Pinch Open Error"},
    {5082, "Pinch Close Error"},
    {5083, "Pinch Init Error"},
    {5084, "Pinch Position Error"},
    {5097, "Pass Guide Supply Error"},
    {5098, "Pass Guide Shell Error"},
    {5099, "Pass Guide Eject Error"},
    {5100, "Pass Guide Init Error"},
    {5101, "Pass Guide Position Error"},
    {5113, "Side Guide Home Error"},
    {5114, "Side Guide Position Error"},
    {5115, "Side Guide Init Error"},
    {5129, "Act Guide Home Error"},
    {5145, "Shell Rotate Home Error"},
    {5146, "Shell Rotate Rev Error"},
    {5161, "Paper Feed Lever Down Error"},
    {5162, "Paper Feed Lever Lock Error"},
    {5163, "Paper Feed Lever Up Error"},
    {5177, "Cutter Home Error"},
    {5178, "Cutter Away Error"},
    {5179, "Cutter Init Error"},
    {5180, "Cutter Position Error"},
    {5193, "Paper Tray Removed"},
    {5209, "Cover Opened"},
    {5241, "System Error"},
    {5500, "Duplex Unit Not Connected"},
};

// Taking the table by reference keeps its length in the type, so a new row needs no count changed
// elsewhere. The search goes from the top and compares codes only: rows may stand in any order,
// but of two with the same code the first wins.
template <size_t count>
const char *text_in(const Status (&table)[count], int code, const char *otherwise) {
    const auto *const found = std::ranges::find(table, code, &Status::code);
    return found == std::end(table) ? otherwise : found->text;
}

} // namespace

// 5017 is found among the duplexer's rows and 5999 gives "Unknown Duplexer Error", while 6000 or a
// negative code goes to the printer's table and comes out as "Unknown Error".
const char *status_text(int status) {
    return status >= 5000 && status < 6000 ? text_in(of_duplexer, status, "Unknown Duplexer Error")
                                           : text_in(of_printer, status, "Unknown Error");
}

} // namespace dyesub
