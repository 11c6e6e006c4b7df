#include "session/shot_photo.h"

#include <QBuffer>
#include <benchmark/benchmark.h>

// The longest part of the way from the camera's file to the review: a photo of 24 megapixels, mirrored for the screen.
static void screenPictureMirrored(benchmark::State &state) {
    QByteArray photo;
    QBuffer buffer(&photo);
    QImage("/usr/share/doc/libdlib19.1/examples/faces/bald_guys.jpg").scaled(6000, 4000).save(&buffer, "JPG", 95);
    for (auto _ : state)
        benchmark::DoNotOptimize(screenPicture(photo, {.mirror = true}, 1920));
    state.counters["goal"] = 250;
}
BENCHMARK(screenPictureMirrored)->Name("session/screen_picture_mirrored")->Unit(benchmark::kMillisecond);
