/*
 * Retouches one picture through a row of drawing passes on the chip. put() uploads it and sizes
 * the textures, retouch() fills result_, and take() reads that back, so they have to be called in
 * this order and with the context current. Small textures carry the skin and the features to
 * spare; draw_faces() combines them with the photo into shaped_, and finish() writes the result
 * from shaped_ near faces and from the photo elsewhere. Rectangles are in pixels of the photo,
 * even when the target is small.
 */
#include "gpu_bridge/retouch_chain.h"

#include "gpu_bridge/graphics_chip.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

constexpr int coarse = 4; // pixels of the photo on one of the blurred skin
// Has to be a power of two, since make_noise() wraps around the edges with a mask.
constexpr int noise_side = 1024;

void draw(GLenum kind, const std::vector<float> &corners) {
    glEnableVertexAttribArray(0);
    // The corners are read straight from the vector, so no array buffer may be bound and the
    // vector has to live until the draw call returns.
    glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, 0, corners.data());
    glDrawArrays(kind, 0, GLsizei(corners.size() / 2));
    glDisableVertexAttribArray(0);
}

void fill(const std::vector<PixelRect> &rects) {
    std::vector<float> corners;
    corners.reserve(12 * rects.size());
    for (const PixelRect &r : rects) {
        const float left = float(r.left), top = float(r.top), right = float(r.right), bottom = float(r.bottom);
        // Two triangles of three corners, so 12 floats for a rectangle.
        corners.insert(corners.end(), {left, top, right, top, left, bottom, left, bottom, right, top, right, bottom});
    }
    draw(GL_TRIANGLES, corners);
}

// With corners in between, for what a program works out at corners only. One rectangle leads into the next by triangles
// without an area.
void fill_bendable(const std::vector<PixelRect> &rects) {
    constexpr int step = 16;
    std::vector<float> corners;
    for (const PixelRect &r : rects) {
        const float top = float(r.top), bottom = float(r.bottom);
        // The first corner is doubled here and the last one below; these repeats make the
        // triangles without an area.
        corners.insert(corners.end(), {float(r.left), top});
        // Going one step past the edge lets min() put the last column exactly on it: a rectangle
        // from 0 to 40 gets columns at 0, 16, 32 and 40.
        for (int x = r.left; x < r.right + step; x += step) {
            const float at = float(std::min(x, r.right));
            corners.insert(corners.end(), {at, top, at, bottom});
        }
        corners.insert(corners.end(), {float(r.right), bottom});
    }
    draw(GL_TRIANGLE_STRIP, corners);
}

// No corners are passed in, so the program has to place the four itself.
void fill_all() { glDrawArrays(GL_TRIANGLE_STRIP, 0, 4); }

// Faces far away have finer skin: 1 for those of a guest in front of the booth.
float nearness(const std::vector<FaceShape> &faces) {
    float widths = 0;
    for (const FaceShape &face : faces)
        widths += face.width;
    // Needs at least one face, or it would divide by 0. Widths of 300 and 600 average 450 and give
    // 0.75; an average of 90 gives 0.15, raised to 0.2.
    return std::clamp(widths / float(faces.size()) / 600, 0.2f, 1.f);
}

// Around 128, in grains of three pixels. Its edges fit together.
std::vector<uint8_t> make_noise() {
    // The fixed seed makes the same noise on each start.
    std::mt19937 random(1);
    std::vector<uint32_t> dice(size_t(noise_side) * noise_side);
    for (uint32_t &value : dice)
        value = random() & 255;
    // The mask makes row -1 the last row and row 1024 the first, so averages at the edges take in
    // the opposite side.
    const auto row = [&](int y) { return dice.data() + (y & (noise_side - 1)) * noise_side; };
    std::vector<uint8_t> noise(dice.size());
    for (int y = 0; y < noise_side; ++y) {
        const uint32_t *rows[] = {row(y - 1), row(y), row(y + 1)};
        for (int x = 0; x < noise_side; ++x) {
            uint32_t sum = 0;
            for (const uint32_t *values : rows)
                sum += values[(x - 1) & (noise_side - 1)] + values[x] + values[(x + 1) & (noise_side - 1)];
            // Nine values of at most 255 add up to 2295 at most, so the average fits a byte.
            noise[size_t(y * noise_side + x)] = uint8_t(sum / 9);
        }
    }
    return noise;
}

// A rectangle in the frame of a face: left, top, right and bottom, seen from `middle`.
void fill_tilted(const Program &program, const Texture &small, const FaceShape &face, Place middle,
                 const float (&extent)[4]) {
    program.set("size", float(small.width() * coarse), float(small.height() * coarse))
        .set("middle", middle.x, middle.y)
        .set("right", face.right.x, face.right.y)
        .set("extent", extent[0], extent[1], extent[2], extent[3]);
    fill_all();
}

} // namespace

RetouchChain::RetouchChain() {
    noise_.resize(noise_side, noise_side);
    noise_.write(make_noise().data());
    check_drawing();
}

void RetouchChain::put(const uint8_t *pixels, int width, int height) {
    for (Texture *texture : {&photo_, &shaped_, &result_})
        texture->resize(width, height);
    // Rounded up, so that a rest of the photo still gets a pixel: 1001 pixels become 251.
    for (Texture *texture : {&small_, &skin_, &blurred_, &open_})
        texture->resize((width + coarse - 1) / coarse, (height + coarse - 1) / coarse);
    photo_.swap_red_and_blue();
    photo_.write(pixels);
}

void RetouchChain::retouch(const std::vector<FaceShape> &faces, const ChainSettings &settings) {
    const FaceAreas areas(faces, photo_.width(), photo_.height());
    if (!faces.empty()) {
        const std::vector<PixelRect> around = areas.around();
        find_skin(faces, around);
        // In pixels of the photo the reach is 4 to 14, so 1 to 3.5 small ones, less for faces far
        // away.
        blur_skin((4 + 10 * settings.smooth) / coarse * nearness(faces), around);
        find_features(faces);
        draw_faces(faces, settings, around);
        finish(shaped_, settings, true, areas.changed());
    }
    finish(photo_, settings, !faces.empty(), areas.elsewhere());
    check_drawing();
}

void RetouchChain::find_skin(const std::vector<FaceShape> &faces, const std::vector<PixelRect> &around) {
    // The size the small picture covers, which can exceed the photo: 251 small pixels stand for
    // 1004, not 1001. With the photo's own size the small pixels would be slightly off.
    const float width = float(small_.width() * coarse), height = float(small_.height() * coarse);
    small_.draw_into();
    photo_.show(shrink_.use().set("size", width, height), "picture", 0);
    fill(around);

    skin_.clear(0);
    glEnable(GL_BLEND);
    small_.show(find_.use(), "picture", 0);
    // Where faces overlap the higher value stays, so their order doesn't matter.
    glBlendEquation(GL_MAX);
    for (const FaceShape &face : faces) {
        // Hands the six places over as 12 floats in a row, which relies on Place being nothing but
        // x and y.
        find_.set("face", face.width, face.height).set_pairs("cheeks", {&face.skin[0].x, 2 * face.skin.size()});
        fill_tilted(find_, small_, face, face.middle,
                    {-face.width, -0.8f * face.height, face.width, 1.4f * face.height});
    }
    glDisable(GL_BLEND);
}

// `reach` is the standard deviation in pixels of the small picture.
void RetouchChain::blur_skin(float reach, const std::vector<PixelRect> &around) {
    std::array<float, 16> places{}; // two pixels at once, except for the first
    const auto weight = [&](int away) { return std::exp(-0.5f * float(away * away) / (reach * reach)); };
    places[1] = weight(0);
    float sum = places[1];
    int taps = 1;
    // Stops at three deviations, where the weights hardly count. A reach of 1 gives 2 taps, out to
    // 2 pixels; the longest reach, 3.5, gives 6 taps, out to 10.
    for (; taps < 8 && 2 * taps - 1 < 3 * reach; ++taps) {
        const float near = weight(2 * taps - 1), far = weight(2 * taps);
        // One filtered read between two pixels returns both in the right proportion. With a reach
        // of 1 the weights are 0.607 and 0.135, so the read is at 1.18 and counts 0.742.
        places[2 * taps] = float(2 * taps - 1) + far / (near + far);
        places[2 * taps + 1] = near + far;
        sum += 2 * (near + far);
    }
    // The middle counts once and the others on both sides, as in the sum; divided by it they add
    // up to 1 and the blur keeps the brightness.
    for (size_t i = 1; i < places.size(); i += 2)
        places[i] /= sum;
    blur_.use()
        .set("size", float(small_.width() * coarse), float(small_.height() * coarse))
        .set("taps", taps)
        .set_pairs("places", places);
    // A texture can't be read while it is drawn into, so the sideways pass goes to blurred_ and
    // the upright one back to skin_, where draw_faces() expects the result. The clearing matters
    // because the second pass also reads beyond the rectangles.
    blurred_.clear(0);
    skin_.show(blur_.set("direction", 1.f, 0.f), "picture", 0);
    fill(around);
    skin_.draw_into();
    blurred_.show(blur_.set("direction", 0.f, 1.f), "picture", 0);
    fill(around);
}

// Eyes, brows and lips get the light of the skin around them, but stay sharp.
void RetouchChain::find_features(const std::vector<FaceShape> &faces) {
    open_.clear(1);
    small_.show(cut_.use(), "picture", 0);
    glEnable(GL_BLEND);
    // find_skin() left the maximum as the blend equation. Now what is there is multiplied by what
    // is drawn, so the 1 from the clearing is lowered feature by feature, and overlaps add to the
    // effect.
    glBlendEquation(GL_FUNC_ADD);
    glBlendFunc(GL_ZERO, GL_SRC_COLOR);
    for (const FaceShape &face : faces) {
        const float margin = std::max(0.02f * face.width, 1.f);
        for (const FaceShape::Feature &feature : face.features) {
            // For a face 300 wide the margin is 6, so a feature with a half width of 20 gets 28
            // and is drawn out to 42 on either side.
            const float width = 1.1f * feature.width + margin, height = 1.1f * feature.height + margin;
            cut_.set("face", width, height);
            fill_tilted(cut_, small_, face, feature.middle,
                        {-1.5f * width, -1.5f * height, 1.5f * width, 1.5f * height});
        }
    }
    glDisable(GL_BLEND);
}

void RetouchChain::draw_faces(const std::vector<FaceShape> &faces, const ChainSettings &s,
                              const std::vector<PixelRect> &around) {
    std::vector<float> frames, sizes, eyes;
    for (const FaceShape &face : faces) {
        frames.insert(frames.end(), {face.middle.x, face.middle.y, face.right.x, face.right.y});
        sizes.insert(sizes.end(), {face.width, face.height, face.cheeks, face.chin});
        // Two entries for a face, so those of face i are at 2i and 2i + 1. The last number just
        // fills up the four.
        for (const FaceShape::Feature &eye : face.eyes)
            eyes.insert(eyes.end(), {eye.middle.x, eye.middle.y, std::max(eye.width, eye.height), 0});
    }
    // Of a grey, and how much more colour there is.
    const float contrast = 1 + 0.06f * s.whiten, exposure = std::exp2(0.5f * s.bright);
    // The first two terms hold a middle grey in place under the contrast, and the third raises it:
    // at full whitening 0.5 * 1.06 + 0.12 is 0.65.
    const float lift = 0.5f - 0.5f * contrast + 0.15f * s.whiten;
    // Brightening adds colour only together with whitening: alone it gives 0, with half whitening
    // and full brightening 0.035.
    const float colour = s.whiten > 0 ? 0.03f * s.whiten + 0.02f * s.bright : 0;

    // Smoothing starts with a jump, from 0 when it is off to just above 0.1, and ends at 0.6.
    // Contrast and lift are both multiplied by the exposure, which therefore acts after them.
    face_.use()
        .set("size", float(photo_.width()), float(photo_.height()))
        .set("skin_size", float(small_.width() * coarse), float(small_.height() * coarse))
        .set("faces", int(faces.size()))
        .set_quads("frames", frames)
        .set_quads("sizes", sizes)
        .set_quads("eyes", eyes)
        .set("shrinking", 0.03f * s.narrower, 0.02f * s.narrower_chin, 0.02f * s.smaller, 0.05f * s.eyes)
        .set("smoothing", s.smooth > 0 ? 0.1f + 0.5f * s.smooth : 0)
        .set("tone", contrast * exposure, lift * exposure, colour, 0);
    photo_.show(face_, "picture", 0);
    skin_.show(face_, "skin", 1);
    open_.show(face_, "open", 2);
    shaped_.draw_into();
    fill_bendable(around);
}

// Draws nothing outside `rects`, so retouch() calls it again for the rest of the picture.
void RetouchChain::finish(const Texture &picture, const ChainSettings &settings, bool sharpen,
                          const std::vector<PixelRect> &rects) {
    static constexpr std::array<float, 20> unchanged{1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1};
    // The last row of the matrix isn't read below. As photos are opaque, the alpha column counts
    // in full and joins the offset, which is brought from 255 down to 1: an offset of 51 adds 0.2.
    const std::array<float, 20> &m = settings.colours ? *settings.colours : unchanged;
    finish_.use()
        .set("size", float(photo_.width()), float(photo_.height()))
        .set("sharpness", sharpen ? 0.35f : 0)
        .set("grain", 1.3f * settings.grain)
        .set_matrix("mixing", {m[0], m[1], m[2], m[5], m[6], m[7], m[10], m[11], m[12]})
        .set("offset", m[3] + m[4] / 255, m[8] + m[9] / 255, m[13] + m[14] / 255);
    picture.show(finish_, "picture", 0);
    noise_.show(finish_, "noise", 1);
    result_.draw_into();
    fill(rects);
}
