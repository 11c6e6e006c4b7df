#pragma once

#include <chrono>
#include <string>

namespace dyesub {

using Time = std::chrono::milliseconds;

// How long everything may take. Tests are in more of a hurry than a printer.
struct Limits {
    Time pause{1'000};      // between two looks at the printer
    Time transfer{15'000};  // one piece over USB
    Time status{25'000};    // a status query
    Time preparing{90'000}; // until the first panel is sent, for each copy
    Time sending{480'000};  // a copy, from its first panel to its cut
    Time cut{90'000};       // from the end of the last panel until the printer's counters prove the cut
    Time idle{10'000};      // a printer that rests this long after the last panel has done its work
};

// Thrown when the last line is written. Everything on the way cleans up behind it.
struct Over {
    int exit_status;
};

// What the booth hears of an operation, a line of JSON at a time on standard output, and how it stops one: with a file
// whose mere existence counts. Once paper may have moved, no failure is a plain one any more.
class Report {
public:
    Report(const Limits &limits, std::string cancel_file);
    ~Report();

    void tell(const char *state, const char *message, const std::string &evidence = {}) const;
    [[noreturn]] void fail(const char *message) const;
    void error(const std::string &text) const; // for the log; a pause follows

    // Tells that the program lives, and ends the operation if it was stopped or has no time left.
    void pause() const;
    bool is_stopped() const;
    bool is_unheard() const; // whoever started the program has gone

    void allow(Time limit); // from now on
    Time time_left() const; // ends the operation when there is none

    const Limits limits;
    int completed = 0;       // copies whose cut is confirmed
    int submitted = 0;       // panels handed to the printer
    bool may_output = false; // from just before the first byte of the first panel
    bool may_pass = false;   // what fails now is the printer's state, and another time it may go well

private:
    const char *failure_state() const;
    [[noreturn]] void end(int exit_status, const char *state, const char *message,
                          const std::string &evidence = {}) const;

    const std::string cancel_file_;
    std::chrono::steady_clock::time_point deadline_ = std::chrono::steady_clock::time_point::max();
};

} // namespace dyesub
