/*
 * Times the retouching kernels one by one on a drawn portrait and reports the time in milliseconds
 * beside a goal. A table pairs a name and a goal with a call that fixes the parameters, and a
 * static initialiser walks the table to register one benchmark per entry. The portrait supplies
 * the picture, the faces and the skin mask, so preparing them is no part of the measured time.
 */
#include "engine/colour_kernels.h"
#include "engine/face_reshape.h"
#include "engine/portrait_geometry.h"
#include "engine/skin_kernels.h"
#include "engine/tests/drawn_portrait.h"

#include <benchmark/benchmark.h>

#include <functional>

// Each kernel on a portrait at the size that finished photos are retouched in. The goals are milliseconds on eight
// cores; together they leave most of a capture's time to decoding, face search and encoding.
namespace {

constexpr int width = 4096, height = 2731;

struct Kernel {
    const char *name;
    // In milliseconds. It is only reported as a counter; a slower run does not fail.
    double goal;
    std::function<void(ImageBuffer &, const Portrait &)> run;
};

const Kernel kernels[]{
    {"engine/build_skin_mask", 6,
     [](auto &image, auto &p) { benchmark::DoNotOptimize(build_skin_mask(image, p.faces)); }},
    {"engine/remove_blemishes", 12,
     [](auto &image, auto &p) { remove_blemishes(image, p.skin, p.faces, true, 0.5f, 6); }},
    {"engine/smooth_skin", 12,
     [](auto &image, auto &p) {
         smooth_skin(image, p.faces, p.skin, {0.5f, 0.5f, 0.5f, 0.5f});
     }},
    {"engine/enhance_skin_detail", 6, [](auto &image, auto &p) { enhance_skin_detail(image, p.skin, 36, 0.5f); }},
    {"engine/even_skin_tone", 6, [](auto &image, auto &p) { even_skin_tone(image, p.skin, p.faces, 0.5f); }},
    {"engine/lift_face_shadows", 6,
     [](auto &image, auto &p) { lift_face_shadows(image, p.skin, p.faces, true, 0.5f, 0.5f); }},
    {"engine/reduce_shine", 2, [](auto &image, auto &p) { reduce_shine(image, p.skin, 0.5f); }},
    {"engine/sharpen_detail", 4, [](auto &image, auto &) { sharpen_detail(image, 0.24f); }},
    {"engine/whiten_skin", 6, [](auto &image, auto &p) { whiten_skin(image, p.skin, 0.36f, 0.5f, 0.1f); }},
    {"engine/shift_tone_q", 3, [](auto &image, auto &) { shift_tone_q(image, 0.1f); }},
    {"engine/adjust_tone", 3,
     [](auto &image, auto &) {
         adjust_tone(image, {0.1f, 0.1f, 0.1f, 0.1f});
     }},
    {"engine/reshape_faces", 30,
     [](auto &image, auto &p) {
         reshape_faces(image, p.faces, {0.05f, 0.2f, 0.05f});
     }},
    {"engine/warp_face_contour", 15, [](auto &image, auto &p) { warp_face_contour(image, p.faces[0], 0.5f); }},
    {"engine/face_geometry", 15,
     [](auto &image, auto &p) {
         apply_portrait_geometry(image, p.faces, {.cheeks = 0.5f, .chin = 0.5f, .nose = 0.5f});
     }},
};

// Initialised after kernels, since objects in one file are set up in the order of their
// definitions. The benchmarks may hold references to entries because the table lives until the
// program ends.
const int registered = [] {
    for (const Kernel &kernel : kernels)
        benchmark::RegisterBenchmark(kernel.name, [&kernel](benchmark::State &state) {
            // Static, so the first benchmark to run draws it and the others share it.
            static const Portrait portrait(width, height);
            ImageBuffer image = portrait.image;
            // The copy above is made once and is not timed, so a pass works on what the pass
            // before it left.
            for (auto _ : state)
                kernel.run(image, portrait);
            state.counters["goal"] = kernel.goal;
        })->Unit(benchmark::kMillisecond);
    return 0;
}();

} // namespace
