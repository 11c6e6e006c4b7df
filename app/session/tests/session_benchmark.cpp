#include "session/session_gif.h"
#include "session/shot_photo.h"

#include <QBuffer>
#include <benchmark/benchmark.h>
#include <ctime>

static QByteArray largePhoto() { // of 24 megapixels
    QByteArray photo;
    QBuffer buffer(&photo);
    QImage("/usr/share/doc/libdlib19.1/examples/faces/bald_guys.jpg").scaled(6000, 4000).save(&buffer, "JPG", 95);
    return photo;
}

// The longest part of the way from the camera's file to the review, mirrored for the screen.
static void screenPictureMirrored(benchmark::State &state) {
    const QByteArray photo = largePhoto();
    for (auto _ : state)
        benchmark::DoNotOptimize(screenPicture(photo, {.mirror = true}, 1920));
    state.counters["goal"] = 250;
}
BENCHMARK(screenPictureMirrored)->Name("session/screen_picture_mirrored")->Unit(benchmark::kMillisecond);

// What it takes of all cores together.
static void gifOfFourPhotos(benchmark::State &state) {
    const QList<QByteArray> photos(4, largePhoto());
    for (auto _ : state) {
        const std::clock_t start = std::clock();
        benchmark::DoNotOptimize(gifOf(photos));
        state.SetIterationTime(double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    state.counters["goal"] = 1000;
}
BENCHMARK(gifOfFourPhotos)
    ->Name("session/gif_of_four_photos")
    ->Unit(benchmark::kMillisecond)
    ->Iterations(5)
    ->UseManualTime();
