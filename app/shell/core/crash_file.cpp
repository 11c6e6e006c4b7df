/*
 * Keeps a file that receives a last report when the program dies by a fatal signal or an uncaught
 * exception. open() readies the file and puts its handlers in place of those before; close() puts
 * the old ones back. In between append() writes to the same descriptor, which is -1 while nothing
 * is open.
 */
#include "shell/core/crash_file.h"

#include <QByteArray>
#include <array>
#include <csignal>
#include <cstring>
#include <exception>
#include <execinfo.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

int file = -1;
constexpr std::array fatalSignals = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
std::array<struct sigaction, fatalSignals.size()> handlersBefore;
std::terminate_handler terminateBefore = nullptr;

// Called from a signal handler: only what is safe there.
void writeText(const char *text) { [[maybe_unused]] const auto written = ::write(file, text, std::strlen(text)); }

void writeCallStack() {
    // Deeper stacks are cut at 64 frames. backtrace_symbols_fd writes straight to the descriptor,
    // while backtrace_symbols would allocate memory.
    std::array<void *, 64> frames;
    ::backtrace_symbols_fd(frames.data(), ::backtrace(frames.data(), frames.size()), file);
}

void onFatalSignal(int signal) {
    writeText("[Crash][UncaughtAsync] signal ");
    // Two digits made by hand, as formatting functions are not allowed in a signal handler: 11
    // gives "11", 6 gives "06".
    const char digits[] = {char('0' + signal / 10), char('0' + signal % 10), '\n', 0};
    writeText(digits);
    writeCallStack();
    // The old handlers must be back before raise(), or this one would be called again. The signal
    // is blocked while its handler runs, so the raised one arrives on return.
    for (size_t i = 0; i < fatalSignals.size(); ++i)
        ::sigaction(fatalSignals[i], &handlersBefore[i], nullptr);
    ::raise(signal); // the system's own report still comes
}

[[noreturn]] void onTerminate() {
    writeText("[Crash][UncaughtAsync] ");
    // Rethrowing is the way to learn the type of the current exception; the catch blocks keep it
    // from leaving this function.
    try {
        if (std::current_exception()) std::rethrow_exception(std::current_exception());
    } catch (const std::exception &error) {
        writeText(error.what());
    } catch (...) {
        writeText("an exception of unknown type");
    }
    writeText("\n");
    terminateBefore();
    // Reached only if the earlier handler returns, which a terminate handler must not do.
    std::abort();
}

void limitSize() {
    // 262144 bytes; a file of just that size is kept, one byte more empties it whole. Thanks to
    // O_APPEND the next write then starts at the beginning.
    constexpr off_t fullFile = 256 * 1024;
    struct stat status;
    const bool isFull = ::fstat(file, &status) == 0 && status.st_size > fullFile;
    [[maybe_unused]] const bool emptied = isFull && ::ftruncate(file, 0) == 0;
}

} // namespace

void crash_file::open(const QString &path) {
    // Without this a second open() would save our own handlers as the earlier ones, and leak the
    // descriptor.
    close();
    file = ::open(path.toUtf8().constData(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0) return;
    limitSize();

    std::array<void *, 1> first;
    ::backtrace(first.data(), first.size()); // loads its library now, not in the signal handler
    terminateBefore = std::set_terminate(onTerminate);
    struct sigaction action = {};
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
    // Handlers go before the descriptor, so that no crash in between writes to a closed one.
    for (size_t i = 0; i < fatalSignals.size(); ++i)
        ::sigaction(fatalSignals[i], &handlersBefore[i], nullptr);
    std::set_terminate(terminateBefore);
    ::close(std::exchange(file, -1));
}
