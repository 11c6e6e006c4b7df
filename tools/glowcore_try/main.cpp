// glowcore_try IN.jpg OUT.jpg [name=value …]: retouches a photo and writes it beside the untouched one. The names are
// the fields of BeautyParams, and under_eye, blemishes, smile_lines, keep_moles, geometry1 to geometry11.

#include "engine/glowcore.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <cstdio>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <string>

namespace {

using photo_jpeg::Bytes;

// Sets the controls whose middle is 0.5 to that middle, so that a setting nobody names on the
// command line doesn't push them to one end.
BeautyParams neutral_params() {
    BeautyParams params{};
    for (float *control :
         {&params.face_slim, &params.face_narrow, &params.lower_face, &params.eye_enlarge, &params.sharpen,
          &params.brightness, &params.contrast, &params.saturation, &params.warmth, &params.neck_slim}) {
        *control = 0.5f;
    }
    return params;
}

// Gathers what the command line asks for. The engine takes it in three parts: the parameters, four
// skin details and eleven numbers for the geometry.
struct Settings {
    BeautyParams params = neutral_params();
    float details[4] = {}, geometry[11] = {};
    bool has_details = false;

    // Returns false for a name that it doesn't know, and stores values as they come, without
    // checking their range. The map is built anew in each call, so its pointers belong to this
    // very object even if it was copied.
    bool set(const std::string &name, float value) {
        const std::map<std::string, float *> fields = {
            {"smoothing", &params.smoothing},
            {"smoothing_control1", &params.smoothing_control1},
            {"whitening", &params.whitening},
            {"brightening", &params.brightening},
            {"rosiness", &params.rosiness},
            {"tone_evening", &params.tone_evening},
            {"face_slim", &params.face_slim},
            {"face_narrow", &params.face_narrow},
            {"lower_face", &params.lower_face},
            {"eye_enlarge", &params.eye_enlarge},
            {"smoothing_control2", &params.smoothing_control2},
            {"sharpen", &params.sharpen},
            {"filter_strength", &params.filter_strength},
            {"shine_reduction", &params.shine_reduction},
            {"brightness", &params.brightness},
            {"contrast", &params.contrast},
            {"saturation", &params.saturation},
            {"warmth", &params.warmth},
            {"neck_slim", &params.neck_slim},
            {"skin_detail", &params.skin_detail},
            {"under_eye", &details[0]},
            {"blemishes", &details[1]},
            {"smile_lines", &details[2]},
            {"keep_moles", &details[3]},
        };
        // These two are whole numbers, so they can't be in the map of float pointers. The fraction
        // is cut off: 2.9 becomes 2.
        if (name == "filter_preset" || name == "max_side") {
            (name == "max_side" ? params.max_side : params.filter_preset) = int32_t(value);
        } else if (name.starts_with("geometry")) {
            // The number starts after the 8 letters of "geometry". atoi gives 0 where no digits
            // follow, which the next line turns down. Names count from 1 and the array from 0, so
            // geometry11 goes to the last place, 10.
            const int number = std::atoi(name.c_str() + 8);
            if (number < 1 || number > 11) return false;
            geometry[number - 1] = value;
        } else if (const auto field = fields.find(name); field != fields.end()) {
            *field->second = value;
            // A pointer into the array means that a skin detail was named. That counts even if its
            // value is 0, and stays so for the settings that follow.
            has_details |= field->second >= details && field->second < details + 4;
        } else {
            return false;
        }
        return true;
    }
};

Bytes side_by_side(const Bytes &before, const Bytes &after) {
    const photo_jpeg::Picture right = photo_jpeg::decode(after);
    // The result is decoded first, because its longer side is the limit for the original: the two
    // should come out equally large even if the engine returned a smaller photo.
    const photo_jpeg::Picture left = photo_jpeg::decode(before, {.max_side = std::max(right.width, right.height)});
    photo_jpeg::Picture sheet{left.width + right.width, right.height, right.format, {}};
    sheet.pixels.resize(sheet.stride() * size_t(sheet.height));
    // The heights can still differ by rounding, and the smaller one keeps the copying within both
    // pictures.
    for (size_t y = 0; y < size_t(std::min(left.height, right.height)); ++y) {
        // Each row of the sheet is the left row followed at once by the right one. This needs the
        // same pixel format on both sides and rows without padding, so that the two strides add up
        // to the sheet's.
        std::memcpy(&sheet.pixels[y * sheet.stride()], &left.pixels[y * left.stride()], left.stride());
        std::memcpy(&sheet.pixels[y * sheet.stride() + left.stride()], &right.pixels[y * right.stride()],
                    right.stride());
    }
    return photo_jpeg::encode(sheet);
}

} // namespace

int main(int count, char **arguments) {
    Settings settings;
    // Settings start at the third argument. With fewer arguments the loop does nothing, and the
    // check below prints the usage.
    for (int i = 3; i < count; ++i) {
        const std::string argument = arguments[i];
        const size_t equals = argument.find('=');
        // The search for "=" must come first: without one, equals + 1 would wrap round to 0 and
        // the whole argument would be read as a number.
        if (equals == std::string::npos ||
            !settings.set(argument.substr(0, equals), std::stof(argument.substr(equals + 1)))) {
            std::fprintf(stderr, "what is %s?\n", arguments[i]);
            return 2;
        }
    }
    if (count < 3) {
        std::fprintf(stderr, "usage: glowcore_try IN.jpg OUT.jpg [name=value …]\n");
        return 2;
    }
    std::ifstream file(arguments[1], std::ios::binary);
    const Bytes photo(std::istreambuf_iterator<char>(file), {});

    const BeautyEngineConfig config{};
    const uint64_t context = beauty_context_create(&config);
    // Handed over only if one was named, while the geometry below goes in every time, even when it
    // is all 0. Both sizes are in bytes, and both calls must come before the photo is processed.
    if (settings.has_details) beauty_context_set_skin_details(context, settings.details, sizeof settings.details);
    beauty_context_set_geometry(context, settings.geometry, sizeof settings.geometry);
    uint8_t *jpeg = nullptr;
    int32_t length = 0;
    BeautyResult result;
    // Anything but 0 means failure, and the reason is then in result.
    if (beauty_context_capture_process(context, photo.data(), int32_t(photo.size()), &jpeg, &length, &settings.params,
                                       &result)) {
        std::fprintf(stderr, "%s\n", result.message);
        return 1;
    }
    // The engine's buffer is copied here and the sheet has its own memory, so the buffer can go
    // back to the engine right after, by its own function.
    const Bytes sheet = side_by_side(photo, Bytes(jpeg, jpeg + length));
    beauty_free_buffer(jpeg);
    // The stream lives only for this statement, whose end writes out and closes the file.
    std::ofstream(arguments[2], std::ios::binary)
        .write(reinterpret_cast<const char *>(sheet.data()), std::streamsize(sheet.size()));
    std::printf("%d faces, %d ms\n", result.face_count, int(result.elapsed_ms));
    return 0;
}
