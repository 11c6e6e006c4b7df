// gpu_speed PHOTO: what retouching on the graphics chip costs. One line each: area, name, value, unit, goal, and
// whether it was met. The unit tells when no chip drew, but the processor: then only the number of copies says
// something.

#include "gpu_bridge/glowlink.h"
#include "gpu_bridge/graphics_chip.h"
#include "gpu_bridge/retouch_chain.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <unistd.h>

namespace {

using photo_jpeg::Bytes;

constexpr int working_side = 2800;

// The median of five.
template <class Work>
double milliseconds(Work work) {
    // Five runs are sorted and the middle one is returned, so a single run slowed by other work on
    // the machine doesn't move the figure.
    std::array<double, 5> times;
    for (double &time : times) {
        const auto start = std::chrono::steady_clock::now();
        work();
        time = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    }
    std::ranges::sort(times);
    return times[2];
}

// A goal is an upper bound, so a value equal to it still counts as met. Each line is flushed at
// once and stays on the screen even if a later step throws.
void report(const char *name, double value, const std::string &unit, double goal) {
    std::printf("gpu %s %.2f %s %g %s\n", name, value, unit.c_str(), goal, value <= goal ? "met" : "missed");
    std::fflush(stdout);
}

// The corners come from the vertex number alone, so no vertex buffer is needed: 0 to 3 give
// (-1,-1), (1,-1), (-1,1) and (1,1), a strip over the whole target. Number 3, for instance, has
// both bits set, and 1 * 2 - 1 = 1 on each axis. texelFetch reads exactly one pixel without
// filtering, which makes this the cheapest full drawing to compare with.
constexpr shaders::Source copy{
    "#version 310 es\nvoid main() { gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0 - 1.0, 0, 1); }",
    "#version 310 es\nprecision highp float; uniform sampler2D picture; out vec4 colour;\n"
    "void main() { colour = texelFetch(picture, ivec2(gl_FragCoord.xy), 0); }"};

struct Drawing { // how long the chip draws
    double two_faces, all_faces, copy;
};

// Times the chain with all faces found, then with two, then a plain copy at the same size. The
// turn is taken before anything is made on the chip and is released after the chain, program and
// textures are destroyed, since locals go in reverse order.
Drawing drawing_times(const photo_jpeg::Picture &picture, const ChainSettings &settings) {
    std::vector<FaceShape> faces;
    for (const FaceLandmarks &face : largest_faces(
             detect_face_landmarks(picture.pixels.data(), picture.width, picture.height, picture.stride(), 2560)))
        faces.push_back(shape_of(face, picture.width, picture.height));
    if (faces.size() < 2) throw std::runtime_error("the photo needs two faces");
    const GraphicsChip chip;
    const GraphicsChip::Turn turn(chip);
    RetouchChain chain;
    chain.put(picture.pixels.data(), picture.width, picture.height);
    const auto draw = [&] {
        chain.retouch(faces, settings);
        // GL calls may only queue their work. Without waiting here, the clock would stop before
        // the chip has drawn.
        glFinish();
    };
    draw(); // the driver compiles at the first time
    const double all_faces = milliseconds(draw);
    // The lambda holds the faces by reference, so shrinking the list changes what the next runs
    // draw. This has to come after the figure for all faces.
    faces.resize(2);
    const double two_faces = milliseconds(draw);

    const Program program(copy);
    Texture from, to;
    from.resize(picture.width, picture.height);
    to.resize(picture.width, picture.height);
    from.write(picture.pixels.data());
    from.show(program.use(), "picture", 0);
    const auto copy_once = [&] {
        to.draw_into();
        glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
        glFinish();
    };
    // One copy outside the timing, for the same reason as the first draw of the chain.
    copy_once();
    return {two_faces, all_faces, milliseconds(copy_once)};
}

double resident_megabytes() {
    long pages = 0;
    // The first number in statm is the whole address space and the second the resident part, both
    // in pages. Reading twice into one variable keeps the second.
    std::ifstream("/proc/self/statm") >> pages >> pages;
    return double(pages) * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

void measure(const Bytes &photo) {
    char chip[256];
    if (bridge_describe_chip(chip, sizeof chip) != BRIDGE_DONE) throw std::runtime_error("there is no chip");
    // The suffix goes onto the unit: a chain drawn by the processor is reported in
    // "copies_in_software".
    const std::string drawn = std::string(chip).find("llvmpipe") == std::string::npos ? "" : "_in_software";

    // Four rows of five numbers. The chain alone and the whole bridge call get the same ones.
    float colours[20] = {1.05f, 0, 0, 0, 2, 0, 1, 0, 0, 0, 0, 0, 0.95f, 0, 0, 0, 0, 0, 1, 0};
    ChainSettings settings{
        .smooth = 0.5f, .whiten = 0.5f, .bright = 0.5f, .narrower = 0.5f, .eyes = 0.5f, .grain = 0.5f};
    std::ranges::copy(colours, settings.colours.emplace().begin());
    const Drawing drawing = drawing_times(photo_jpeg::decode(photo, {.max_side = working_side}), settings);
    // Dividing by the copy takes the speed of the chip out of the figure: a chain of 15 ms beside
    // a copy of 2 ms is 7.5 copies, which meets the goal of 10.
    report("chain_two_faces", drawing.two_faces / drawing.copy, "copies" + drawn, 10);

    // The full way from JPEG bytes to JPEG bytes. The bridge hands out the result buffer, and it
    // has to go back through bridge_free_buffer on every call, or the memory figure below would
    // grow by a photo each time.
    const auto whole = [&] {
        uint8_t *jpeg = nullptr;
        int32_t length = 0;
        if (bridge_apply_beauty_gpu_v2(photo.data(), int32_t(photo.size()), 0.5f, 0.5f, 0.5f, 0.75f, 0.5f, 0.5f, 0.75f,
                                       -1, 0, colours, 0.5f, working_side, &jpeg, &length) != BRIDGE_DONE)
            throw std::runtime_error("the chip failed");
        bridge_free_buffer(jpeg);
    };
    whole();
    const double all = milliseconds(whole);
    report("photo_24_megapixels", all, "ms" + drawn, 400);
    // What is left after the drawing with all faces is taken away. The drawing was timed on the
    // same photo at the same working side.
    report("around_the_chain", all - drawing.all_faces, "ms", 200);

    // The base is taken after 50 photos, when caches and pools have had time to fill, so the ratio
    // shows growth over the next 450. From 400 MB, up to 420 MB still meets 1.05.
    double early = 0;
    for (int i = 1; i <= 500; ++i) {
        whole();
        if (i == 50) early = resident_megabytes();
    }
    report("memory_after_500_photos", resident_megabytes() / early, "times", 1.05);
}

} // namespace

int main(int count, char **arguments) {
    if (count != 2) return std::fputs("usage: gpu_speed PHOTO\n", stderr), 2;
    // The last 0 leaves a value that is already set in the environment untouched.
    setenv("BOOTH_GPU", "software", 0);
    try {
        std::ifstream file(arguments[1], std::ios::binary);
        measure({std::istreambuf_iterator<char>(file), {}});
        return 0;
    } catch (const std::exception &error) {
        std::fprintf(stderr, "gpu_speed: %s\n", error.what());
        return 1;
    }
}
