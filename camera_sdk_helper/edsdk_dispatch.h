#pragma once

#include <chrono>
#include <functional>

// The SDK wants to be called by one thread alone, and some of its calls take long or never return. So all of them are
// made on one worker, task after task, and whoever asked waits only for so long. A task may outlive that: it owns what
// it uses, or the worker does.
namespace edsdk_dispatch {

using std::chrono::milliseconds;

struct Limits {
    milliseconds start; // a task that still waits for its turn is dropped then
    milliseconds run;   // one that still runs then goes on, but nobody hears of it
};
enum class Outcome { Done, NeverStarted, StillRunning };

// The task must not throw.
Outcome call(std::function<void()> task, Limits limits);

// Its turn comes, however long others take; waits for that, but not longer than the limits.
void call_surely(std::function<void()> task, Limits limits);

// Nobody waits for this one, which must be short and must not throw.
void post(std::function<void()> task);

// For tasks. Both throw GivenUp when nobody waits for the task any more: it must not press a shutter then.
struct GivenUp {};
void need_caller();
void pause(milliseconds time);

// Tests let pauses pass faster, and wait less for calls that hang.
inline double pace = 1;
inline milliseconds longest_run{30'000};

} // namespace edsdk_dispatch
