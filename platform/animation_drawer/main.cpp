#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <unistd.h>
#include <vector>

#include <rlottie.h>
#include <webp/encode.h>
#include <webp/mux.h>

// Draws a Lottie animation once, as a WebP that every picture viewer can play:
//     animation_drawer ANIMATION PICTURE
// A damaged animation may crash or hang the library that draws it. So this is a program of its own, which ends itself.

static constexpr int size = 160, mostSeconds = 10;
static constexpr double mostFrames = 25; // a second

static void require(bool isDone, const char *what) {
    if (isDone) return;
    std::fprintf(stderr, "%s\n", what);
    ::_exit(1);
}

// Lottie's pixels are multiplied by alpha, those of a WebP aren't.
static void divideByAlpha(std::vector<uint32_t> &pixels) {
    for (uint32_t &pixel : pixels) {
        const uint32_t alpha = pixel >> 24;
        if (alpha == 0 || alpha == 255) continue;
        const auto part = [&](int shift) {
            return std::min(255U, ((pixel >> shift & 255) * 255 + alpha / 2) / alpha) << shift;
        };
        pixel = alpha << 24 | part(16) | part(8) | part(0);
    }
}

int main(int count, char **arguments) {
    if (count != 3) return std::fputs("This program is started by the booth for the maker's animations.\n", stderr), 2;
    const std::string file = arguments[1], picture = arguments[2], unfinished = picture + ".part";
    constexpr unsigned patience = 20;
    ::alarm(patience);
    (void)!::nice(10); // below the booth's own

    const auto animation = rlottie::Animation::loadFromFile(file, false);
    require(animation && animation->totalFrame() > 0 && animation->frameRate() > 0, "no animation");
    const double rate = std::min(mostFrames, animation->frameRate());
    const int frames = std::max(1, int(std::min<double>(animation->duration(), mostSeconds) * rate));

    WebPAnimEncoderOptions options;
    WebPConfig config;
    WebPPicture frame;
    require(WebPAnimEncoderOptionsInit(&options) && WebPConfigInit(&config) && WebPConfigLosslessPreset(&config, 1) &&
                WebPPictureInit(&frame),
            "no encoder");
    options.kmax = 1; // each frame is whole, so that any of them is shown at once
    WebPAnimEncoder *const encoder = WebPAnimEncoderNew(size, size, &options);
    frame.use_argb = 1;
    frame.width = frame.height = size;
    std::vector<uint32_t> pixels(size_t(size) * size);
    for (int i = 0; i < frames; ++i) {
        std::fill(pixels.begin(), pixels.end(), 0);
        animation->renderSync(size_t(i * animation->frameRate() / rate),
                              rlottie::Surface(pixels.data(), size, size, size * sizeof pixels[0]));
        divideByAlpha(pixels);
        require(WebPPictureImportBGRA(&frame, reinterpret_cast<const uint8_t *>(pixels.data()), size * 4) &&
                    WebPAnimEncoderAdd(encoder, &frame, int(i * 1000 / rate), &config),
                "no memory");
    }
    WebPData drawn;
    WebPDataInit(&drawn);
    require(WebPAnimEncoderAdd(encoder, nullptr, int(frames * 1000 / rate), nullptr) &&
                WebPAnimEncoderAssemble(encoder, &drawn),
            "no memory");
    FILE *const output = std::fopen(unfinished.c_str(), "wb");
    require(output && std::fwrite(drawn.bytes, 1, drawn.size, output) == drawn.size && std::fclose(output) == 0 &&
                std::rename(unfinished.c_str(), picture.c_str()) == 0,
            "the picture can't be saved");
    ::_exit(0); // whatever the library still does
}
