/*
 * Runs the encoder as a child process and feeds it through a socket, while the pictures themselves
 * lie in memory shared with it. A slot is free until addPicture() sends its index; the child sends
 * that byte back when the slot may be painted again, and nextPicture() collects such answers
 * before it looks for one. Sound travels through the socket, right after its message. Only
 * finish() marks the file as complete; otherwise destroying the writer kills the child and removes
 * the file.
 */
#include "platform/mp4_file_writer/mp4_file_writer.h"

#include "platform/mp4_file_writer/encoder_message.h"

#include <algorithm>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <spawn.h>
#include <stdexcept>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Owns a descriptor. A negative number, which is how the system calls report failure, throws right
// here, so their results need no check of their own.
struct Descriptor {
    explicit Descriptor(int number) : number(number) {
        if (number < 0) throw std::runtime_error("no room for another file");
    }
    ~Descriptor() { ::close(number); }
    Descriptor(const Descriptor &) = delete;
    Descriptor &operator=(const Descriptor &) = delete;
    const int number;
};

struct Unmap {
    size_t size = 0;
    void operator()(uint8_t *memory) const { ::munmap(memory, size); }
};

} // namespace

struct Mp4FileWriter::Encoder {
    explicit Encoder(const Setup &setup);
    ~Encoder();

    // Doesn't wait. A message sent in part counts as failure too, since the encoder would lose its
    // place in the stream. MSG_NOSIGNAL turns a dead encoder into an error instead of SIGPIPE.
    void send(const void *bytes, size_t size) const {
        // It has room for two seconds of sound. An encoder that lags more than that hangs.
        if (::send(line.number, bytes, size, MSG_DONTWAIT | MSG_NOSIGNAL) != ssize_t(size)) fail();
    }

    // The pipe doesn't block, so a silent encoder yields an empty reason instead of a wait. Of
    // what it printed, the first line is thrown.
    [[noreturn]] void fail() const {
        std::string reason(500, 0);
        const ssize_t size = ::read(problems.number, reason.data(), reason.size());
        reason.resize(size_t(std::max<ssize_t>(size, 0)));
        throw std::runtime_error(reason.empty() ? "the encoder doesn't answer" : reason.substr(0, reason.find('\n')));
    }

    const std::string file;
    const size_t pictureSize;
    const Descriptor pictures;
    std::unique_ptr<uint8_t, Unmap> memory;
    Descriptor line, problems;
    pid_t program = 0;
    bool isFinished = false;

private:
    struct Ends {
        int near, far;
    };
    Encoder(const Setup &setup, Ends line, Ends problems);
    static Ends pairOfSockets() {
        int ends[2] = {-1, -1};
        ::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends);
        return {ends[0], ends[1]};
    }
    static Ends pipe() {
        int ends[2] = {-1, -1};
        (void)!::pipe2(ends, O_CLOEXEC | O_NONBLOCK);
        return {ends[0], ends[1]};
    }
};

Mp4FileWriter::Encoder::Encoder(const Setup &setup) : Encoder(setup, pairOfSockets(), pipe()) {}

Mp4FileWriter::Encoder::Encoder(const Setup &setup, Ends line, Ends problems)
    : file(setup.file), pictureSize(size_t(setup.width) * size_t(setup.height) * 4),
      pictures(::memfd_create("pictures", MFD_CLOEXEC)), line(line.near), problems(problems.near) {
    // Closed when this constructor returns. The child then holds the far ends alone, so its exit
    // shows here as the end of the stream, which takeAnswers() and finish() rely on.
    const Descriptor farLine(line.far), farProblems(problems.far);
    const size_t size = pictureSize * std::tuple_size_v<decltype(isFree_)>;
    void *place = ::ftruncate(pictures.number, off_t(size))
                      ? MAP_FAILED
                      : ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, pictures.number, 0);
    if (place == MAP_FAILED) throw std::runtime_error("no memory for the pictures");
    memory = {static_cast<uint8_t *>(place), Unmap{size}};

    const std::string name = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "mp4_encoder";
    std::string words[] = {name,
                           file,
                           std::to_string(setup.width),
                           std::to_string(setup.height),
                           std::to_string(setup.hasSound),
                           std::to_string(size / pictureSize)};
    char *arguments[std::size(words) + 1] = {};
    std::transform(std::begin(words), std::end(words), arguments, [](std::string &word) { return word.data(); });
    // The originals are closed on exec, but their dup2 copies stay open in the child: the socket
    // as input and output, the pipe for errors, the memory as descriptor 3.
    posix_spawn_file_actions_t files;
    ::posix_spawn_file_actions_init(&files);
    ::posix_spawn_file_actions_adddup2(&files, farLine.number, STDIN_FILENO);
    ::posix_spawn_file_actions_adddup2(&files, farLine.number, STDOUT_FILENO);
    ::posix_spawn_file_actions_adddup2(&files, farProblems.number, STDERR_FILENO);
    ::posix_spawn_file_actions_adddup2(&files, pictures.number, encoderMemory);
    const int problem = ::posix_spawn(&program, name.c_str(), &files, nullptr, arguments, environ);
    ::posix_spawn_file_actions_destroy(&files);
    if (problem) {
        program = 0;
        throw std::runtime_error("mp4_encoder can't be started");
    }
}

// Runs only for a child that did start, since a constructor that throws gets no destructor call.
// The child is gone before the file is removed, so it can't write any more.
Mp4FileWriter::Encoder::~Encoder() {
    ::kill(program, SIGKILL);
    ::waitpid(program, nullptr, 0);
    if (!isFinished) ::unlink(file.c_str());
}

Mp4FileWriter::Mp4FileWriter(const Setup &setup) : encoder_(std::make_unique<Encoder>(setup)) {}
Mp4FileWriter::~Mp4FileWriter() = default;

void Mp4FileWriter::takeAnswers() {
    uint8_t freed[8];
    ssize_t count = 0;
    while ((count = ::recv(encoder_->line.number, freed, sizeof freed, MSG_DONTWAIT)) > 0)
        for (ssize_t i = 0; i < count; ++i)
            isFree_.at(freed[i]) = true;
    if (count == 0) encoder_->fail(); // it has gone
}

// With no free slot next_ equals the size, which gives null here and makes addPicture() throw from
// at().
uint8_t *Mp4FileWriter::nextPicture() {
    takeAnswers();
    next_ = size_t(std::find(isFree_.begin(), isFree_.end(), true) - isFree_.begin());
    return next_ < isFree_.size() ? encoder_->memory.get() + encoder_->pictureSize * next_ : nullptr;
}

void Mp4FileWriter::addPicture(Time time) {
    isFree_.at(next_) = false;
    const EncoderMessage message{EncoderMessage::Picture, uint32_t(next_), time.count()};
    encoder_->send(&message, sizeof message);
}

void Mp4FileWriter::addSound(std::span<const int16_t> samples, Time time) {
    while (!samples.empty()) {
        // At most 4,800 samples or 100 ms go into one message. The time then moves on by the
        // part's length, 100,000 µs for a full one.
        const auto part = samples.first(std::min<size_t>(samples.size(), soundRate / 10));
        const EncoderMessage message{EncoderMessage::Sound, uint32_t(part.size()), time.count()};
        encoder_->send(&message, sizeof message);
        encoder_->send(part.data(), part.size_bytes());
        samples = samples.subspan(part.size());
        time += std::chrono::microseconds(part.size() * 1'000'000 / soundRate);
    }
}

void Mp4FileWriter::finish(Time time, std::chrono::milliseconds limit) {
    const EncoderMessage message{EncoderMessage::End, 0, time.count()};
    encoder_->send(&message, sizeof message);
    const auto end = std::chrono::steady_clock::now() + limit;
    siginfo_t how{};
    while (true) { // its answers for the last pictures come before it ends
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - std::chrono::steady_clock::now());
        // Waits for the far end to close; answers that arrive meanwhile don't wake it. A timeout
        // leaves revents at 0, and the loop then fails once no time is left.
        pollfd line{encoder_->line.number, POLLRDHUP, 0};
        if (left.count() <= 0 || ::poll(&line, 1, int(left.count())) < 0) encoder_->fail();
        if (line.revents) break;
    }
    // WNOWAIT leaves the ended child unreaped, so its process number can't pass to another program
    // before the destructor uses it.
    if (::waitid(P_PID, id_t(encoder_->program), &how, WEXITED | WNOWAIT) || how.si_code != CLD_EXITED || how.si_status)
        encoder_->fail();
    encoder_->isFinished = true;
}
