/*
 * Tells the progress of an operation as lines of JSON and ends it when it fails, is stopped or
 * runs out of time. These endings meet in end, which writes a last line and throws Over. Signals
 * merely set a flag that pause looks at, together with the cancel file, so a stop takes effect at
 * the next pause. The public counters and flags go into each line, and may_output turns a failure
 * into "uncertain".
 */
#include "dyesub_backend/report.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <poll.h>
#include <thread>
#include <unistd.h>

namespace dyesub {
namespace {

using Clock = std::chrono::steady_clock;

// Shared by the whole process, as a signal handler has no Report to reach; the constructor
// therefore clears it.
std::atomic<bool> terminated;

} // namespace

Report::Report(const Limits &limits, std::string cancel_file) : limits(limits), cancel_file_(std::move(cancel_file)) {
    terminated = false;
    for (const int signal : {SIGTERM, SIGINT})
        std::signal(signal, [](int) { terminated = true; });
    std::signal(SIGPIPE, SIG_IGN); // when the booth dies, the sheet in the printer is finished all the same
}

// Takes back the alarm set by allow, which would otherwise still end the program after the
// operation.
Report::~Report() { ::alarm(0); }

// The texts go in unescaped, so evidence must be finished JSON members, such as "mayPass":true, or
// empty for {}.
void Report::tell(const char *state, const char *message, const std::string &evidence) const {
    const std::string line =
        std::string("{\"state\":\"") + state + "\",\"message\":\"" + message +
        "\",\"completedCopies\":" + std::to_string(completed) + ",\"submittedPanels\":" + std::to_string(submitted) +
        ",\"outputMayHaveStarted\":" + (may_output ? "true" : "false") + ",\"evidence\":{" + evidence + "}}\n";
    // A booth that hangs holds up no print: a line that finds no room in time is dropped.
    pollfd output{.fd = STDOUT_FILENO, .events = POLLOUT, .revents = 0};
    if (::poll(&output, 1, int(limits.pause.count())) != 1) return;
    [[maybe_unused]] const ssize_t written = ::write(STDOUT_FILENO, line.data(), line.size());
}

void Report::fail(const char *message) const {
    end(1, failure_state(), message, may_pass && !may_output ? "\"mayPass\":true" : "");
}

void Report::error(const std::string &text) const {
    std::fprintf(stderr, "ERROR: %s\n", text.c_str());
    pause();
}

void Report::pause() const {
    may_output ? tell("printing", "等待 DS620 完成连续全景") : tell("waiting", "等待 DS620 就绪");
    // Sleeping in tenths, 100 ms each by default, lets a stop be noticed before the pause is over.
    // time_left shortens the last sleep and ends the operation at the deadline.
    constexpr int looks = 10;
    for (int i = 0; i < looks; ++i) {
        if (is_stopped()) end(12, failure_state(), "任务已停止，请核对打印机出纸状态");
        std::this_thread::sleep_for(std::min(limits.pause / looks, time_left()));
    }
}

bool Report::is_stopped() const {
    return terminated || (!cancel_file_.empty() && ::access(cancel_file_.c_str(), F_OK) == 0);
}

bool Report::is_unheard() const {
    // No events are asked for because poll reports POLLERR regardless; on a pipe it means that the
    // reading end is closed.
    pollfd output{.fd = STDOUT_FILENO, .events = 0, .revents = 0};
    return ::poll(&output, 1, 0) == 1 && output.revents & POLLERR;
}

// Replaces the earlier deadline and alarm: a limit of 25 s sets the alarm to 45 s.
void Report::allow(Time limit) {
    deadline_ = Clock::now() + limit;
    // What hangs for good, in the kernel or a library, is ended from outside.
    constexpr Time grace{20'000};
    ::alarm(unsigned((limit + grace).count() / 1'000));
}

Time Report::time_left() const {
    // Rounded up, so that a fraction of a millisecond still counts as time left.
    const auto left = std::chrono::ceil<Time>(deadline_ - Clock::now());
    if (left <= Time::zero())
        end(10, may_output ? "uncertain" : "failed", "USB 通信超时，请核对出纸后处理",
            may_output ? "\"timeout\":true" : "\"timeout\":true,\"mayPass\":true");
    return left;
}

// The cancel file makes a failure "cancelled", a signal alone leaves it "failed", and possible
// output outweighs both.
const char *Report::failure_state() const {
    if (may_output) return "uncertain";
    return !cancel_file_.empty() && ::access(cancel_file_.c_str(), F_OK) == 0 ? "cancelled" : "failed";
}

void Report::end(int exit_status, const char *state, const char *message, const std::string &evidence) const {
    tell(state, message, evidence);
    throw Over{exit_status};
}

} // namespace dyesub
