// engine_speed FOLDER: measures the engine with the photos that benchmarks/make_photos makes, and prints one line for
// each figure. Ratios compare with R: one core reads the 24-megapixel photo and writes its 4096-pixel version.

#include "engine/glowcore.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <turbojpeg.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace {

using photo_jpeg::Bytes;

// Odd, so that the median is one measured value with three on either side.
constexpr int rounds = 7;

// The file for 24 megapixels is photo-24.jpg. A missing file reads as no bytes, just like an empty
// one, and both throw.
Bytes read_photo(const std::string &folder, int megapixels) {
    std::ifstream file(folder + "/photo-" + std::to_string(megapixels) + ".jpg", std::ios::binary);
    Bytes photo(std::istreambuf_iterator<char>(file), {});
    if (photo.empty()) throw std::runtime_error("no photos in " + folder);
    return photo;
}

template <class Work>
double milliseconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

double median(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

void report(const char *name, double value, const char *unit, double goal) {
    std::printf("engine %s %.2f %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
    std::fflush(stdout);
}

// Zero is success; any other answer ends the program, since a figure from a failed call would look
// like a fast one.
void check(int32_t answer, const char *what) {
    if (answer == 0) return;
    std::fprintf(stderr, "%s failed\n", what);
    std::exit(1);
}

// Every skin kernel at work.
BeautyParams full_retouch() {
    BeautyParams params{};
    params.face_slim = params.face_narrow = params.lower_face = params.eye_enlarge = params.neck_slim = 0.5f;
    params.brightness = params.contrast = params.saturation = params.warmth = 0.5f;
    params.smoothing = params.whitening = params.brightening = params.rosiness = params.tone_evening = 0.5f;
    params.smoothing_control1 = params.smoothing_control2 = params.shine_reduction = params.skin_detail = 0.5f;
    params.sharpen = 0.6f;
    return params;
}

// Owns one engine context for as long as it lives. Both methods build their parameters anew, so
// calls share nothing here but that context.
class Engine {
public:
    explicit Engine(int face_reuse) {
        const BeautyEngineConfig config{0, 0, 0, 0, face_reuse, nullptr};
        handle_ = beauty_context_create(&config);
        const float details[] = {0.5f, 0.5f, 0.5f, 1};
        // The size is in bytes, not in numbers: four floats make 16.
        check(beauty_context_set_skin_details(handle_, details, sizeof details), "setting skin details");
    }
    ~Engine() { beauty_context_destroy(handle_); }

    // Takes a JPEG and gets one back, so decoding and encoding count as part of the capture. The
    // answer's buffer is the caller's to free, and that falls into the measured time too.
    void capture(const Bytes &photo) const {
        const BeautyParams params = full_retouch();
        uint8_t *jpeg;
        int32_t length;
        BeautyResult result;
        check(beauty_context_capture_process(handle_, photo.data(), int32_t(photo.size()), &jpeg, &length, &params,
                                             &result),
              "the capture");
        beauty_free_buffer(jpeg);
    }

    void live(const Bytes &frame, int side) const {
        BeautyParams params = full_retouch();
        // Set to the longer side that the frame already has. In capture() this field stays 0.
        params.max_side = side;
        uint8_t *pixels;
        int32_t width, height;
        BeautyResult result;
        check(beauty_context_preview_jpeg_process(handle_, frame.data(), int32_t(frame.size()), &pixels, &width,
                                                  &height, &params, &result),
              "the live frame");
        beauty_free_buffer(pixels);
    }

private:
    uint64_t handle_;
};

void apply_film(const Bytes &photo) {
    constexpr int side = 33;
    // Built at the first call and kept, so that just one round pays for it, which the median
    // leaves out. Each cell holds its own position, the first axis running fastest: cell 34 is at
    // 1, 1, 0 and holds 1/32, 1/32, 0. That makes 33³ cells of three floats.
    static const std::vector<float> table = [] {
        std::vector<float> cells;
        for (int i = 0; i < side * side * side; ++i) {
            for (const int at : {i % side, i / side % side, i / side / side})
                cells.push_back(float(at) / (side - 1));
        }
        return cells;
    }();
    const float low[] = {0, 0, 0}, high[] = {1, 1, 1}, film[] = {0.05f, 1, 0.5f, 0.7f, 1, 0.5f, 0.3f, 0, 0.4f};
    uint8_t *jpeg;
    int32_t length;
    check(beauty_apply_film_lut_v2_jpeg(photo.data(), int32_t(photo.size()), table.data(), side, low, high, 0, 1, 1,
                                        nullptr, 0, film, 95, &jpeg, &length),
          "the film look");
    beauty_free_buffer(jpeg);
}

// Gives R in milliseconds. The small picture comes ready from the caller, so R holds reading and
// writing but no shrinking.
double one_core_reference(const Bytes &photo, const photo_jpeg::Picture &small) {
    const photo_jpeg::Info info = photo_jpeg::read_info(photo);
    // Sized by the first photo and then kept, so later calls must not bring a larger one. It is
    // filled with zeros before the clock starts, which keeps the first touch of that memory out of
    // R.
    static std::vector<uint8_t> pixels(size_t(info.stored.width) * size_t(info.stored.height) * 4);
    return milliseconds([&] {
        // Making and destroying the handles counts too, as does the JPEG buffer, which the library
        // allocates because it gets a null pointer.
        const tjhandle decoder = tjInitDecompress(), encoder = tjInitCompress();
        tjDecompress2(decoder, photo.data(), photo.size(), pixels.data(), info.stored.width, 0, info.stored.height,
                      TJPF_BGRA, 0);
        unsigned char *jpeg = nullptr;
        unsigned long length = 0;
        tjCompress2(encoder, small.pixels.data(), small.width, 0, small.height, TJPF_BGRA, &jpeg, &length, TJSAMP_444,
                    95, 0);
        tjFree(jpeg);
        tjDestroy(decoder);
        tjDestroy(encoder);
    });
}

// In a process of its own, as the peak never falls. In bytes a pixel of the working picture, after the photo's share.
double capture_memory(const Bytes &photo, int64_t working_pixels, int64_t photo_pixels) {
    int pipes[2];
    // A value far above the goal of 12, so that a failure shows as missed.
    if (pipe(pipes) != 0) return 1e9;
    if (fork() == 0) {
        // Linux gives the peak in KB; this makes it bytes.
        const auto peak = [] {
            rusage usage;
            getrusage(RUSAGE_SELF, &usage);
            return double(usage.ru_maxrss) * 1024;
        };
        // What this call and the context need is already in the peak taken next, so the difference
        // is what the capture adds on top.
        beauty_face_detection_ready();
        const Engine engine(0);
        const double before = peak();
        engine.capture(photo);
        const double used = peak() - before;
        // Ends the child without running destructors or writing output buffers that it has copied
        // from its parent. The status is 0 if the whole number went into the pipe.
        _exit(write(pipes[1], &used, sizeof used) != sizeof used);
    }
    double used = 1e18;
    if (read(pipes[0], &used, sizeof used) != sizeof used) return 1e9;
    wait(nullptr);
    // Four bytes for each pixel of the photo are taken off first. If a capture of 24 megapixels
    // adds 220 MB, 96 MB go off and the other 124 MB over 11.19 million pixels give 11.1.
    return (used - 4. * double(photo_pixels)) / double(working_pixels);
}

} // namespace

int main(int count, char **arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: engine_speed FOLDER\n");
        return 2;
    }
    const std::string folder = arguments[1];
    const Bytes photo = read_photo(folder, 24);
    // Comes before this process decodes the photo or makes an engine, so the child starts with
    // little more than the photo's file in memory.
    report("capture_memory", capture_memory(photo, 4096 * 2731, 24'000'000), "bytes/pixel", 12);

    const photo_jpeg::Picture small = photo_jpeg::decode(photo, {.max_side = 4096});
    // Two contexts, so that the captures, which run with a face_reuse of 0, leave no state in the
    // one for live frames.
    const Engine engine(0), live_engine(30);
    engine.capture(photo); // loads the model
    std::vector<double> reference, capture, film;
    // The three works take turns, so that a change in the machine's speed touches all of them and
    // the ratios hold.
    for (int i = 0; i < rounds; ++i) {
        reference.push_back(one_core_reference(photo, small));
        capture.push_back(milliseconds([&] { engine.capture(photo); }));
        film.push_back(milliseconds([&] { apply_film(photo); }));
    }
    const double r = median(reference);
    std::fprintf(stderr, "R is %.0f ms\n", r);
    // If R is 400 ms and the median capture 560 ms, this reports 1.40 and the goal is met.
    report("capture_24_megapixels", median(capture) / r, "R", 1.5);
    report("film_look_24_megapixels", median(film) / r, "R", 1.5);

    for (const auto &[side, goal] : {std::pair{480, 8.}, {960, 20.}}) {
        // Shrunk and encoded before the clock starts; the live times hold what the engine does
        // with a frame that has come in.
        const Bytes frame = photo_jpeg::encode(photo_jpeg::decode(photo, {.max_side = side}), {.full_colour = false});
        // Not measured: it takes whatever the engine has to set up when frames of a new size
        // begin.
        live_engine.live(frame, side);
        std::vector<double> times;
        // All 25 calls get the same frame, and the thirteenth of the sorted times is reported.
        for (int i = 0; i < 25; ++i)
            times.push_back(milliseconds([&] { live_engine.live(frame, side); }));
        report(("live_frame_" + std::to_string(side)).c_str(), median(times), "ms", goal);
    }
    for (const int megapixels : {2, 8, 24, 45}) { // the goal follows from that of 24, by the working picture's size
        const Bytes other = read_photo(folder, megapixels);
        std::vector<double> times;
        for (int i = 0; i < rounds; ++i)
            times.push_back(milliseconds([&] { engine.capture(other); }));
        const photo_jpeg::Size size = photo_jpeg::decoded_size(photo_jpeg::read_info(other), {.max_side = 4096});
        // The part of the 24-megapixel photo's working picture that this one has. A size of 2048 ×
        // 1366 gives 0.25, so with an R of 400 ms the goal is 1.5 × 400 × 0.25, rounded up to 151
        // ms. A larger photo that shrinks to the same 4096 × 2731 gets the same goal as that of
        // 24.
        const double share = double(size.width) * size.height / (4096. * 2731);
        report(("capture_of_" + std::to_string(megapixels)).c_str(), median(times), "ms", std::ceil(1.5 * r * share));
    }
    return 0;
}
