#pragma once

#include <cstdint>

// What Mp4FileWriter and the program that encodes for it tell each other. The program is started as
//     mp4_encoder FILE WIDTH HEIGHT HAS_SOUND PICTURES
// with PICTURES pictures of WIDTH × HEIGHT pixels (BGRA) in the shared memory behind its descriptor 3. It reads
// messages and answers a byte for each picture that may be painted again. It ends with 0 when the file is complete.
// Otherwise it has removed the file and printed why.
struct EncoderMessage {
    enum Kind : uint32_t { Picture, Sound, End };
    Kind kind;
    uint32_t value; // which picture; how many samples follow (16 bits, 48 kHz)
    int64_t time;   // in microseconds since the start; when the recording ends
};

constexpr int encoderMemory = 3, soundRate = 48'000;
