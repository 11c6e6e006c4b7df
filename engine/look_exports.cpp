/*
 * Applies a colour table, with or without film effects, to JPEG photos and hands the result back
 * as a newly encoded JPEG. Three exports gather their arguments in a LookCall, which checks them,
 * decodes, and ends in apply_look. The fourth retouches a capture first, under the engine's lock,
 * and takes its look from one packed array that Descriptor must accept before its table or film is
 * read. JpegOutput carries the caller's two result pointers through both paths and stays cleared
 * unless encoding and copying succeed.
 */
#include "engine/beauty_pipeline.h"
#include "engine/engine_table.h"
#include "platform/film_look/film_look.h"
#include "platform/image_codec/image_codec.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Sides are checked against these before sizes are computed: 65 gives 65 × 65 × 65 × 3 = 823875
// floats.
constexpr int smallest_table = 2, largest_table = 65, longest_shaper = 65536;

// Results of the three whole-photo exports. The capture export turns every failure into -1 with a
// message.
enum Code : int32_t {
    done = 0,
    bad_arguments = -1,
    bad_domain = -2,
    not_decodable = -3,
    empty_image = -4,
    not_encodable = -5,
    no_memory = -6,
    bad_film = -7,
    unexpected = -8,
};

bool within(float value, float low, float high) { // false for NaN
    return value >= low && value <= high;
}

size_t cells_of(int side) { return size_t(side) * size_t(side) * size_t(side) * 3; }

// A channel whose ends are equal is refused as well, since its span would be zero.
bool is_domain(const std::array<float, 3> &low, const std::array<float, 3> &high) {
    for (size_t c = 0; c < 3; ++c) {
        if (!std::isfinite(low[c]) || !std::isfinite(high[c]) || !(low[c] < high[c])) return false;
    }
    return true;
}

// Eight controls, or nine with the vignette.
std::optional<FilmLook> read_film(const float *controls, int count) {
    // An empty result means unusable controls, not a look without effects.
    if (!controls) return {};
    // Limits in the order of the controls below. The arrays hold nine, so count must not exceed
    // that.
    constexpr float low[] = {0, 0.25f, 0, 0.1f, 0, 0, 0, 0, 0}, high[] = {0.15f, 4, 2, 1, 1, 1, 1, 1, 1};
    for (int i = 0; i < count; ++i) {
        if (!within(controls[i], low[i], high[i])) return {};
    }
    return FilmLook{
        .grain_amount = controls[0],
        .grain_size = controls[1],
        .glow_strength = controls[2],
        .glow_threshold = controls[3],
        .glow_color = {controls[4], controls[5], controls[6]},
        .monochrome = controls[7] > 0.5f,
        .vignette = count > 8 ? controls[8] : 0,
    };
}

// The caller's result pointers. clear accepts null ones, but write dereferences both, so present
// must have been true first.
struct JpegOutput {
    uint8_t **jpeg;
    int32_t *length;

    bool present() const { return jpeg && length; }
    void clear() const {
        if (jpeg) *jpeg = nullptr;
        if (length) *length = 0;
    }
    Code write(const photo_jpeg::Bytes &bytes) const {
        if (bytes.empty()) return not_encodable;
        *jpeg = copy_for_caller(bytes.data(), bytes.size());
        // The length is stored only after the copy exists, so a failure here leaves the zero that
        // clear put there.
        if (!*jpeg) return no_memory;
        *length = int32_t(bytes.size());
        return done;
    }
};

// Changes the image in place before encoding it. Quality is clamped here, so the whole-photo
// exports accept any number, while Descriptor refuses one outside 1 to 100.
Code apply_look(ImageBuffer &image, const ColorTableView &table, const std::optional<FilmLook> &film, int quality,
                const JpegOutput &output) {
    apply_film_look(image.bytes.data(), image.width, image.height, size_t(image.stride()), table, film);
    return output.write(encode_jpeg(image, std::clamp(quality, 1, 100)));
}

// What the three exports for whole photos share.
struct LookCall {
    const uint8_t *jpeg;
    int32_t jpeg_length;
    const float *cells;
    int32_t side;
    const float *domain_min, *domain_max;
    float shaper_min, shaper_max, strength;
    const float *shaper;
    int32_t shaper_length, quality;
    JpegOutput output;

    // An empty film applies the colour table alone.
    int32_t run(const std::optional<FilmLook> &film = {}) const {
        // A null shaper is fine as long as its length is 0. Until these checks pass, the caller's
        // outputs are left untouched.
        if (!cells || !is_file(jpeg, jpeg_length) || side < smallest_table || side > largest_table ||
            shaper_length < 0 || shaper_length > longest_shaper || (shaper_length > 0 && !shaper) || !domain_min ||
            !domain_max || !std::isfinite(shaper_min) || !std::isfinite(shaper_max) || !(shaper_min < shaper_max) ||
            !within(strength, 0, 1) || !output.present()) {
            return bad_arguments;
        }
        output.clear();
        // shaper_length counts entries of three floats, hence the factor for the shaper's size.
        ColorTableView table{.cells = {cells, cells_of(side)},
                             .side = side,
                             .shaper = {shaper, size_t(shaper_length) * 3},
                             .shaper_min = shaper_min,
                             .shaper_max = shaper_max,
                             .strength = strength};
        std::copy_n(domain_min, 3, table.domain_min.begin());
        std::copy_n(domain_max, 3, table.domain_max.begin());
        if (!is_domain(table.domain_min, table.domain_max)) return bad_domain;
        // Whatever decoding, the look or encoding throws ends here as a code, so that no exception
        // leaves through the export.
        try {
            std::optional<ImageBuffer> image = decode_image({jpeg, size_t(jpeg_length)}, 0);
            if (!image) return not_decodable;
            if (image->empty()) return empty_image;
            return apply_look(*image, table, film, quality, output);
        } catch (...) {
            return unexpected;
        }
    }

    // The film is read before run checks anything, so bad controls are reported even when other
    // arguments are bad too. As run is then not reached, the outputs have to be cleared here.
    int32_t run_film(const float *controls, int count) const {
        const std::optional<FilmLook> film = read_film(controls, count);
        if (film) return run(film);
        output.clear();
        return bad_film;
    }
};

// The packed look of a capture: twenty numbers, then the table, then the shaper.
class Descriptor {
public:
    // Keeps only the pointer, so the numbers must outlive this object.
    Descriptor(const float *values, uint32_t count) : v_(values), count_(count) {}

    // Null when it can be used.
    const char *problem(int32_t quality) const {
        // The largest legal look has 20 + 823875 + 65536 × 3 = 1020503 numbers, just under this
        // cap.
        constexpr uint32_t header = 20, longest = 1'021'000;
        if (!v_ || count_ < header || count_ > longest) return "Invalid capture LUT size";
        // Must come before side() and shaper_values(), whose conversions to integers need finite
        // numbers.
        if (!std::all_of(v_, v_ + count_, [](float x) { return std::isfinite(x); })) return "Non-finite capture LUT";
        const bool whole = v_[0] == std::floor(v_[0]) && v_[1] == std::floor(v_[1]);
        // Zero means no shaper. A single entry is refused, as it spans no range.
        if (!whole || !within(v_[0], smallest_table, largest_table) || !within(v_[1], 0, longest_shaper) ||
            v_[1] == 1) {
            return "Invalid capture LUT size";
        }
        // The count must match exactly: a table of side 2 without a shaper needs 20 + 24 = 44
        // numbers.
        if (count_ != header + cells_of(side()) + shaper_values() || !within(v_[2], 0, 1) || quality < 1 ||
            quality > 100 || !(v_[3] < v_[4])) {
            return "Invalid capture LUT layout";
        }
        if (!is_domain({v_[5], v_[6], v_[7]}, {v_[8], v_[9], v_[10]})) return "Invalid capture LUT domain";
        // The first four film controls get a message of their own; read_film then checks all nine,
        // so its message is left for the colour, monochrome and vignette values.
        if (!within(v_[11], 0, 0.15f) || !within(v_[12], 0.25f, 4) || !within(v_[13], 0, 2) ||
            !within(v_[14], 0.1f, 1)) {
            return "Invalid capture film controls";
        }
        if (!read_film(v_ + 11, 9)) return "Invalid capture film control";
        return nullptr;
    }

    // Call this only after problem has returned null: the offsets and sizes are taken from the
    // numbers themselves. The shaper begins right where the cells end.
    ColorTableView table() const {
        return {.cells = {v_ + 20, cells_of(side())},
                .side = side(),
                .domain_min = {v_[5], v_[6], v_[7]},
                .domain_max = {v_[8], v_[9], v_[10]},
                .shaper = {v_ + 20 + cells_of(side()), shaper_values()},
                .shaper_min = v_[3],
                .shaper_max = v_[4],
                .strength = v_[2]};
    }
    // The nine controls fill places 11 to 19, the end of the header.
    std::optional<FilmLook> film() const { return read_film(v_ + 11, 9); }

private:
    int side() const { return int(v_[0]); }
    size_t shaper_values() const { return size_t(v_[1]) * 3; }

    const float *v_;
    uint32_t count_;
};

} // namespace

// Their parameters, which have the same names in all three.
#define LOOK_CALL                                                                                                      \
    LookCall {                                                                                                         \
        .jpeg = jpeg, .jpeg_length = jpeg_length, .cells = table, .side = table_side, .domain_min = domain_min,        \
        .domain_max = domain_max, .shaper_min = shaper_min, .shaper_max = shaper_max, .strength = strength,            \
        .shaper = shaper, .shaper_length = shaper_length, .quality = quality, .output = {                              \
            out_jpeg,                                                                                                  \
            out_length                                                                                                 \
        }                                                                                                              \
    }

int32_t beauty_apply_color_lut_jpeg(const uint8_t *jpeg, int32_t jpeg_length, const float *table, int32_t table_side,
                                    const float *domain_min, const float *domain_max, float shaper_min,
                                    float shaper_max, float strength, const float *shaper, int32_t shaper_length,
                                    int32_t quality, uint8_t **out_jpeg, int32_t *out_length) {
    return LOOK_CALL.run();
}

// Takes eight controls, so the vignette stays 0.
int32_t beauty_apply_film_lut_jpeg(const uint8_t *jpeg, int32_t jpeg_length, const float *table, int32_t table_side,
                                   const float *domain_min, const float *domain_max, float shaper_min, float shaper_max,
                                   float strength, const float *shaper, int32_t shaper_length,
                                   const float *film_controls, int32_t quality, uint8_t **out_jpeg,
                                   int32_t *out_length) {
    return LOOK_CALL.run_film(film_controls, 8);
}

// Reads a ninth control, the vignette; an array of eight would be too short.
int32_t beauty_apply_film_lut_v2_jpeg(const uint8_t *jpeg, int32_t jpeg_length, const float *table, int32_t table_side,
                                      const float *domain_min, const float *domain_max, float shaper_min,
                                      float shaper_max, float strength, const float *shaper, int32_t shaper_length,
                                      const float *film_controls, int32_t quality, uint8_t **out_jpeg,
                                      int32_t *out_length) {
    return LOOK_CALL.run_film(film_controls, 9);
}

// Retouches a capture and applies its look with a single decode and a single encode in this
// function's own path. Returns 0, or -1 with a message in the last error and, if there is one, in
// the result.
int32_t beauty_context_capture_lut_process(uint64_t handle, const uint8_t *jpeg, int32_t jpeg_length,
                                           uint8_t **out_jpeg, int32_t *out_length, const BeautyParams *params,
                                           BeautyResult *result, const float *descriptor, uint32_t count,
                                           int32_t quality) {
    const auto start = std::chrono::steady_clock::now();
    const JpegOutput output{out_jpeg, out_length};
    // Comes before every check, so that each failure leaves a null pointer and a zero length
    // behind.
    output.clear();
    if (result) *result = {};
    // Sets only ok and the message, so a face count or time stored earlier survives a later
    // failure.
    const auto fail = [&](const char *message) {
        set_last_error(message);
        if (result) {
            result->ok = 0;
            write_message(*result, message);
        }
        return -1;
    };
    if (!output.present() || !result || !is_file(jpeg, jpeg_length) || !params)
        return fail("Invalid fused capture arguments");
    const std::optional<RunSettings> settings = read_params(params);
    if (!settings) return fail("Invalid capture LUT size");
    const Descriptor look(descriptor, count);
    // A bad look is refused before the lock is taken and before any retouching is done.
    if (const char *problem = look.problem(quality)) return fail(problem);

    Retouched retouched;
    try {
        // Held from the look-up until the retouching ends, as the context is used throughout. The
        // early return releases it too.
        const std::scoped_lock turn(engine_table().lock);
        BeautyContext *const context = engine_table().find(handle);
        if (!context) return fail("Invalid capture context");
        retouched = retouch_capture(*context, {jpeg, size_t(jpeg_length)}, *settings);
    } catch (const std::exception &error) {
        return fail(error.what());
    } catch (...) {
        return fail("Unexpected fused capture failure");
    }
    // Stored before the image is checked, so that a failed capture still reports its faces and
    // time.
    result->face_count = retouched.face_count;
    result->elapsed_ms = milliseconds_since(start);
    if (retouched.image.empty()) return fail("Capture pixel processing failed");

    // Outside the engine's lock: the next photo may begin meanwhile.
    try {
        // The separate codes of apply_look all become one message here.
        if (apply_look(retouched.image, look.table(), look.film(), quality, output) != done) {
            return fail("Fused capture LUT processing failed");
        }
    } catch (...) {
        return fail("Fused capture LUT processing failed");
    }
    // Set last, so ok is 1 only when the JPEG has been delivered. The time is taken again to
    // include the look and the encoding.
    result->ok = 1;
    result->elapsed_ms = milliseconds_since(start);
    return 0;
}
