/*
 * Encodes a video for the booth, in a process of its own. Messages and sound samples come through
 * standard input, pictures lie in shared memory, and a byte on standard output gives a picture's
 * place back. `encode` works through the messages until `End` finishes the file; an exception, or
 * a closed input seen by the watching thread, deletes it.
 */
#include "platform/mp4_encoder/mp4_file.h"
#include "platform/mp4_file_writer/encoder_message.h"

#include <cstdio>
#include <cstdlib>
#include <poll.h>
#include <stdexcept>
#include <sys/mman.h>
#include <thread>
#include <unistd.h>
#include <vector>

extern "C" {
#include <libavutil/log.h>
}

// A pipe may give less than was asked for, so this reads on until `size` is reached. An end or
// error in between counts as failure.
static bool readAll(void *place, size_t size) {
    auto *at = static_cast<char *>(place);
    while (size > 0) {
        const ssize_t got = ::read(STDIN_FILENO, at, size);
        if (got <= 0) return false;
        at += got;
        size -= size_t(got);
    }
    return true;
}

static void encode(const std::string &path, int width, int height, bool hasSound, uint32_t pictures) {
    const size_t pictureSize = size_t(width) * size_t(height) * 4;
    const void *memory = ::mmap(nullptr, pictureSize * pictures, PROT_READ, MAP_SHARED, encoderMemory, 0);
    if (memory == MAP_FAILED) throw std::runtime_error("no shared memory");

    Mp4File file(path, width, height, hasSound);
    std::vector<int16_t> samples;
    EncoderMessage message{};
    while (readAll(&message, sizeof message)) {
        if (message.kind == EncoderMessage::Picture && message.value < pictures) {
            // Picture 2 of 1920 x 1080 begins at 2 * 8,294,400 bytes. Its number is sent back only
            // after `addPicture`, as that place counts as free from then on.
            file.addPicture(static_cast<const uint8_t *>(memory) + pictureSize * message.value, message.time);
            const auto free = uint8_t(message.value);
            if (::write(STDOUT_FILENO, &free, 1) != 1) break;
        } else if (message.kind == EncoderMessage::Sound && message.value <= soundRate && hasSound) {
            // The samples follow their message directly and must be read whole, else the next
            // message would start in the middle of them.
            samples.resize(message.value);
            if (!readAll(samples.data(), samples.size() * sizeof samples[0])) break;
            file.addSound(samples, message.time);
        } else if (message.kind == EncoderMessage::End) {
            return file.finish(message.time);
        } else {
            throw std::runtime_error("unknown message");
        }
    }
    // Reached when the input ends, or an answer can't be written, before `End` has come.
    throw std::runtime_error("the booth has gone");
}

int main(int count, char **arguments) {
    if (count != 6)
        return std::fputs("This program is started by the booth when somebody records a video.\n", stderr), 2;
    const std::string path = arguments[1];
    (void)!::nice(10); // below the booth's own
    av_log_set_level(AV_LOG_ERROR);
    // It ends with the booth, even in the middle of its work, and leaves no half video.
    std::thread([path] {
        // With no events asked for, poll wakes for a hang-up or an error but not for data, which
        // stays for `readAll`. The loop repeats it when a signal interrupts.
        pollfd booth{STDIN_FILENO, 0, 0};
        while (::poll(&booth, 1, -1) < 0) {
        }
        ::unlink(path.c_str());
        ::_exit(1);
    }).detach();
    try {
        encode(path, std::atoi(arguments[2]), std::atoi(arguments[3]), std::atoi(arguments[4]) != 0,
               uint32_t(std::atoi(arguments[5])));
        ::_exit(0); // the booth may close its end at any moment now
    } catch (const std::exception &problem) {
        std::fprintf(stderr, "%s\n", problem.what());
        ::unlink(path.c_str());
        ::_exit(1);
    }
}
