/*
 * Watches how a program calls the scripted SDK, and makes chosen calls fail, hang or crash. A
 * script's lines become either steps, which the constructor of Call uses up, or changes to the
 * scene, which others get as a copy. The mutex guards steps, scene and the two counters, while the
 * cable's count and the thread ids are atomic and read without it. A new script replaces the last
 * one and frees the calls that hang.
 */
#include "camera_sdk_helper/scripted_sdk/judge.h"

#include <atomic>
#include <condition_variable>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <sstream>
#include <thread>
#include <vector>

namespace {

struct Step {
    std::string function, action;
    uint32_t code = 0;
    int skip = 0, times = 1;
};

std::mutex mutex;
std::condition_variable released;
std::vector<Step> steps;
int hanging = 0, scripts = 0;
std::atomic<int> cable = 0;
Scene current_scene;

std::atomic<std::thread::id> sdk_thread, caller;
// Only the thread that holds `caller` touches it, so it needs no lock.
int depth = 0; // event handlers may call the SDK

// As some libraries do, this one waits at the program's end for what it still has to do.
struct AtExit {
    // Declared after the mutex and the condition, so it is destroyed before them, while they can
    // still be used.
    ~AtExit() {
        std::unique_lock lock(mutex);
        released.wait(lock, [] { return hanging == 0; });
    }
} at_exit;

void read_step(const std::string &line) {
    std::istringstream words(line);
    std::string first, second;
    if (!(words >> first >> second)) {
        // Adds 1 only if the cable really moves. At 0 it is in: `plug` leaves 0, `unplug` makes 1,
        // and `plug` then makes 2.
        if (first == "unplug" || first == "plug")
            cable += cable % 2 == (first == "plug");
        else if (!first.empty())
            complain("the script says '%s'", line.c_str());
        return;
    }
    Scene &scene = current_scene;
    const std::string both = first + " " + second;
    if (both == "photo late")
        words >> scene.late;
    else if (both == "photo silent")
        scene.announces = false;
    else if (both == "photo lost")
        scene.announces = scene.stores = false;
    else if (both == "photo raw")
        scene.raw_first = true;
    else if (both == "card holds")
        words >> scene.old_photos;
    else if (both == "no card")
        scene.has_card = false;
    else if (both == "no focus")
        scene.focuses = false;
    else {
        Step step{.function = first};
        // The word is cleared because reading at the end of the line leaves it as it was, and the
        // loop would never end.
        for (std::string word = second; !word.empty(); word.clear(), words >> word) {
            if (word == "skip")
                words >> step.skip;
            else if (word == "times")
                words >> step.times;
            else if (word == "code")
                words >> std::hex >> step.code >> std::dec, step.action = word;
            else if (word == "hang" || word == "crash")
                step.action = word;
            else
                complain("the script says '%s'", line.c_str());
        }
        steps.push_back(step);
    }
}

} // namespace

void complain(const char *format, ...) {
    va_list values;
    va_start(values, format);
    std::fputs("[scripted SDK] ", stderr);
    std::vfprintf(stderr, format, values);
    std::fputs("\n", stderr);
    va_end(values);
    // Doesn't run the destructors of static objects, so a hanging call can't hold up this end.
    std::abort();
}

Scene scene() {
    const std::lock_guard lock(mutex);
    return current_scene;
}
int plugging() { return cable; }

void begin_judging() { sdk_thread = std::this_thread::get_id(); }
void end_judging() { sdk_thread = std::thread::id(); }

Call::Call(const char *function) {
    const auto self = std::this_thread::get_id();
    if (sdk_thread.load() == std::thread::id()) complain("%s before the SDK is initialised", function);
    if (sdk_thread.load() != self) complain("%s on a foreign thread", function);
    std::thread::id nobody;
    // When the exchange fails, `nobody` holds the present caller. If that is this very thread, an
    // event handler is calling back, which is allowed.
    if (!caller.compare_exchange_strong(nobody, self) && nobody != self) complain("%s during another call", function);
    ++depth;

    std::unique_lock lock(mutex);
    for (Step &step : steps) {
        if (step.function != function || step.times == 0) continue;
        // With `skip 3 times 2`, calls 1 to 3 pass this step by, calls 4 and 5 get its code, and
        // from the sixth on it is spent.
        if (step.skip > 0) {
            --step.skip;
            continue;
        }
        --step.times;
        if (step.action == "crash") complain("%s crashes, as the script says", function);
        code = step.code;
        if (step.action != "hang") return;
        ++hanging;
        // The wait lets go of the mutex, so a new script can be played meanwhile. That clears the
        // list, so `step` must not be touched afterwards.
        released.wait(lock, [script = scripts] { return scripts != script; });
        --hanging;
        released.notify_all();
        return;
    }
}

Call::~Call() {
    if (--depth == 0) caller = std::thread::id();
}

void scripted_sdk_play(const char *script) {
    const std::lock_guard lock(mutex);
    steps.clear();
    // The cable's count isn't reset here: after `unplug`, a later script has to say `plug`.
    current_scene = {};
    ++scripts;
    released.notify_all();
    std::string text = script;
    // Comes before comments are cut off, so a comment ends at a semicolon too: in `photo raw #
    // first; unplug` the cable is pulled.
    for (char &letter : text)
        if (letter == ';') letter = '\n';
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);)
        read_step(line.substr(0, line.find('#')));
}
