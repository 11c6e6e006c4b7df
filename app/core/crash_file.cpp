/*
 * Writes the last words of a dying program straight to an open descriptor. open() prepares what a
 * signal handler may not do, such as asking for the offset from UTC, and puts its own handlers in
 * place of those it keeps. A fatal signal then leaves time, number and call stack and goes on to
 * the kept handler; an uncaught exception leaves its message first. append() shares the file and
 * its size limit, and close() puts the former handlers back.
 */
#include "core/crash_file.h"

#include <QByteArray>
#include <array>
#include <chrono>
#include <csignal>
#include <cstring>
#include <ctime>
#include <exception>
#include <execinfo.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// It is -1 while closed; append() and close() then do nothing.
int file = -1;
constexpr std::array fatalSignals = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
std::array<struct sigaction, fatalSignals.size()> handlersBefore;
std::terminate_handler terminateBefore = nullptr;
std::chrono::seconds fromUtc{};
std::array<char, 64 * 1024> ownStack; // when the program's own has overflowed

// Called from a signal handler: only what is safe there.
void writeText(const char *text) { [[maybe_unused]] const auto written = ::write(file, text, std::strlen(text)); }

// By hand, since localtime() may wait for a lock that the dying program holds.
void writeTime() {
    using namespace std::chrono;
    const auto now = system_clock::now() + fromUtc;
    const auto today = floor<days>(now);
    const year_month_day date(today);
    const hh_mm_ss time(floor<milliseconds>(now - today));
    char text[] = "[yyyy-mm-ddThh:mm:ss.zzz] ";
    // Fills from the right, with leading zeros: put(21, 3, 7) writes 007 before the bracket.
    const auto put = [&text](int at, int digits, long number) {
        for (; digits > 0; number /= 10)
            text[at + --digits] = char('0' + number % 10);
    };
    put(1, 4, int(date.year()));
    put(6, 2, unsigned(date.month()));
    put(9, 2, unsigned(date.day()));
    put(12, 2, time.hours().count());
    put(15, 2, time.minutes().count());
    put(18, 2, time.seconds().count());
    put(21, 3, time.subseconds().count());
    writeText(text);
}

void writeCallStack() {
    std::array<void *, 64> frames;
    ::backtrace_symbols_fd(frames.data(), ::backtrace(frames.data(), frames.size()), file);
}

void onFatalSignal(int signal) {
    writeTime();
    writeText("[Crash][UncaughtAsync] signal ");
    const char digits[] = {char('0' + signal / 10), char('0' + signal % 10), '\n', 0};
    writeText(digits);
    writeCallStack();
    // The signal is blocked while its handler runs, so the one raised below waits until this
    // returns and then meets the handler restored here.
    for (size_t i = 0; i < fatalSignals.size(); ++i)
        ::sigaction(fatalSignals[i], &handlersBefore[i], nullptr);
    ::raise(signal); // the system's own report still comes
}

[[noreturn]] void onTerminate() {
    writeTime();
    writeText("[Crash][UncaughtAsync] ");
    try {
        // terminate() can also come without an exception; the message then stays empty.
        if (std::current_exception()) std::rethrow_exception(std::current_exception());
    } catch (const std::exception &error) {
        writeText(error.what());
    } catch (...) {
        writeText("an exception of unknown type");
    }
    writeText("\n");
    // No call stack is written here: abort() raises SIGABRT, and onFatalSignal() adds it.
    terminateBefore();
    std::abort();
}

void limitSize() {
    constexpr off_t fullFile = 256 * 1024;
    struct stat status;
    const bool isFull = ::fstat(file, &status) == 0 && status.st_size > fullFile;
    [[maybe_unused]] const bool emptied = isFull && ::ftruncate(file, 0) == 0;
}

} // namespace

void crash_file::open(const QString &path) {
    // Otherwise a second open() would keep onFatalSignal() as the former handler, and a raised
    // signal would come back to it.
    close();
    // With O_APPEND, writing begins at 0 again after limitSize() has emptied the file.
    file = ::open(path.toUtf8().constData(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0) return;
    limitSize();

    std::array<void *, 1> first;
    ::backtrace(first.data(), first.size()); // loads its library now, not in the signal handler
    const std::time_t now = std::time(nullptr);
    fromUtc = std::chrono::seconds(std::localtime(&now)->tm_gmtoff);
    terminateBefore = std::set_terminate(onTerminate);
    const stack_t stack = {.ss_sp = ownStack.data(), .ss_size = ownStack.size()};
    ::sigaltstack(&stack, nullptr);
    struct sigaction action = {};
    // After a stack overflow the handler has room only on the other stack.
    action.sa_flags = SA_ONSTACK;
    action.sa_handler = onFatalSignal;
    for (size_t i = 0; i < fatalSignals.size(); ++i)
        ::sigaction(fatalSignals[i], &action, &handlersBefore[i]);
}

void crash_file::append(const QString &text) {
    if (file < 0) return;
    limitSize(); // a page that complains all day must not fill the disk
    writeText(text.toUtf8().constData());
}

void crash_file::close() {
    if (file < 0) return;
    // The handlers go first, so that none of them writes to a closed descriptor.
    for (size_t i = 0; i < fatalSignals.size(); ++i)
        ::sigaction(fatalSignals[i], &handlersBefore[i], nullptr);
    std::set_terminate(terminateBefore);
    ::close(std::exchange(file, -1));
}
