#include "gpu_bridge/retouch_chain.h"

#include "gpu_bridge/graphics_chip.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

constexpr int cell = 16;         // pixels; shapes are bent from corner to corner
constexpr int coarse = 4;        // pixels of the photo on one of the blurred skin
constexpr int noise_side = 1024; // three times as large it covers a photo without repeating

void fill(const std::vector<PixelRect> &rects) {
    std::vector<float> corners;
    corners.reserve(12 * rects.size());
    for (const PixelRect &r : rects) {
        const float left = float(r.left), top = float(r.top), right = float(r.right), bottom = float(r.bottom);
        corners.insert(corners.end(), {left, top, right, top, left, bottom, left, bottom, right, top, right, bottom});
    }
    glEnableVertexAttribArray(0);
    glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, 0, corners.data());
    glDrawArrays(GL_TRIANGLES, 0, GLsizei(corners.size() / 2));
    glDisableVertexAttribArray(0);
}

void fill_all() { glDrawArrays(GL_TRIANGLE_STRIP, 0, 4); }

// Faces far away have finer skin: 1 for those of a guest in front of the booth.
float nearness(const std::vector<FaceShape> &faces) {
    float widths = 0;
    for (const FaceShape &face : faces)
        widths += face.width;
    return std::clamp(widths / float(faces.size()) / 600, 0.2f, 1.f);
}

std::vector<uint8_t> make_noise() { // around 128, as three dice fall
    std::mt19937 random(1);
    std::vector<uint8_t> noise(size_t(noise_side) * noise_side);
    for (uint8_t &value : noise) {
        const uint32_t dice = random();
        value = uint8_t(((dice & 255) + (dice >> 8 & 255) + (dice >> 16 & 255)) / 3);
    }
    return noise;
}

// Where faces change the picture. Everything else is only finished.
struct Areas {
    Areas(const std::vector<FaceShape> &faces, int w, int h)
        : width(w), height(h), columns((w + cell - 1) / cell), rows((h + cell - 1) / cell),
          changed(size_t(columns) * size_t(rows)), whole{w, h, 0, 0} {
        for (const FaceShape &face : faces)
            add(face);
    }

    // With a border, for what is sharpened beside them.
    std::vector<PixelRect> cells() const {
        std::vector<PixelRect> found;
        for (int y = 0; y < rows; ++y) {
            for (int x = 0; x < columns; ++x) {
                if (has_near(x, y)) found.push_back(rect(x, y, x + 1));
            }
        }
        return found;
    }

    std::vector<PixelRect> runs(bool of_faces) const {
        std::vector<PixelRect> found;
        for (int y = 0; y < rows; ++y) {
            for (int x = 0, end; x < columns; x = end) {
                for (end = x + 1; end < columns && has(end, y) == has(x, y);)
                    ++end;
                if (has(x, y) == of_faces) found.push_back(rect(x, y, end));
            }
        }
        return found;
    }

    const int width, height, columns, rows;
    std::vector<bool> changed;
    PixelRect whole; // around all cells()

private:
    void add(const FaceShape &face) {
        constexpr float blurred = 40;
        const float side = face.width + blurred, above = 0.9f * face.height + blurred,
                    below = 1.35f * face.height + blurred;
        const float across = std::abs(face.right.x), tilt = std::abs(face.right.y);
        const float x = across * side + tilt * std::max(above, below), up = across * above + tilt * side,
                    down = across * below + tilt * side;
        const int left = std::clamp(int((face.middle.x - x) / cell), 0, columns - 1);
        const int right = std::clamp(int((face.middle.x + x) / cell), left, columns - 1);
        const int top = std::clamp(int((face.middle.y - up) / cell), 0, rows - 1);
        const int bottom = std::clamp(int((face.middle.y + down) / cell), top, rows - 1);
        for (int row = top; row <= bottom; ++row)
            std::fill_n(changed.begin() + row * columns + left, right - left + 1, true);
        whole = {std::min(whole.left, (left - 2) * cell), std::min(whole.top, (top - 2) * cell),
                 std::max(whole.right, (right + 3) * cell), std::max(whole.bottom, (bottom + 3) * cell)};
    }

    bool has(int x, int y) const { return changed[size_t(y * columns + x)]; }
    bool has_near(int x, int y) const {
        for (int row = std::max(y - 1, 0); row <= std::min(y + 1, rows - 1); ++row) {
            for (int column = std::max(x - 1, 0); column <= std::min(x + 1, columns - 1); ++column) {
                if (has(column, row)) return true;
            }
        }
        return false;
    }
    PixelRect rect(int x, int y, int end) const {
        return {x * cell, y * cell, std::min(end * cell, width), std::min((y + 1) * cell, height)};
    }
};

} // namespace

RetouchChain::RetouchChain() {
    noise_.resize(noise_side, noise_side);
    noise_.write(make_noise().data());
    check_drawing();
}

void RetouchChain::put(const uint8_t *pixels, int width, int height) {
    for (Texture *texture : {&photo_, &shaped_, &result_})
        texture->resize(width, height);
    for (Texture *texture : {&small_, &skin_, &blurred_})
        texture->resize((width + coarse - 1) / coarse, (height + coarse - 1) / coarse);
    photo_.swap_red_and_blue();
    photo_.write(pixels);
}

void RetouchChain::retouch(const std::vector<FaceShape> &faces, const ChainSettings &settings) {
    const Areas areas(faces, photo_.width(), photo_.height());
    if (!faces.empty()) {
        const auto [left, top, right, bottom] = areas.whole;
        glEnable(GL_SCISSOR_TEST);
        glScissor(left / coarse, top / coarse, (right - left) / coarse, (bottom - top) / coarse);
        find_skin(faces);
        blur_skin((4 + 10 * settings.smooth) / coarse * nearness(faces));
        glDisable(GL_SCISSOR_TEST);
        draw_faces(faces, settings, areas.cells());
        finish(shaped_, settings, true, areas.runs(true));
    }
    finish(photo_, settings, !faces.empty(), areas.runs(false));
    check_drawing();
}

void RetouchChain::find_skin(const std::vector<FaceShape> &faces) {
    small_.draw_into();
    photo_.show(shrink_.use(), "picture", 0);
    fill_all();

    skin_.draw_into();
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    glEnable(GL_BLEND);
    const auto draw = [&](const Program &program, const FaceShape &face, Place middle, const float(&extent)[4]) {
        program.set("size", float(small_.width() * coarse), float(small_.height() * coarse))
            .set("middle", middle.x, middle.y)
            .set("right", face.right.x, face.right.y)
            .set("extent", extent[0], extent[1], extent[2], extent[3]);
        fill_all();
    };
    small_.show(find_.use(), "picture", 0);
    glBlendEquation(GL_MAX);
    for (const FaceShape &face : faces) {
        find_.set("face", face.width, face.height).set_pairs("cheeks", {&face.skin[0].x, 2 * face.skin.size()});
        draw(find_, face, face.middle, {-face.width, -0.8f * face.height, face.width, 1.4f * face.height});
    }
    small_.show(cut_.use(), "picture", 0);
    glBlendEquation(GL_FUNC_ADD);
    glBlendFunc(GL_ZERO, GL_SRC_COLOR);
    for (const FaceShape &face : faces) {
        const float margin = std::max(0.02f * face.width, 1.f);
        for (const FaceShape::Feature &feature : face.features) {
            const float width = 1.1f * feature.width + margin, height = 1.1f * feature.height + margin;
            cut_.set("face", width, height);
            draw(cut_, face, feature.middle, {-1.5f * width, -1.5f * height, 1.5f * width, 1.5f * height});
        }
    }
    glDisable(GL_BLEND);
}

// `reach` is the standard deviation in pixels of the small picture.
void RetouchChain::blur_skin(float reach) {
    std::array<float, 16> places{}; // two pixels at once, except for the first
    const auto weight = [&](int away) { return std::exp(-0.5f * float(away * away) / (reach * reach)); };
    places[1] = weight(0);
    float sum = places[1];
    int taps = 1;
    for (; taps < 8 && 2 * taps - 1 < 3 * reach; ++taps) {
        const float near = weight(2 * taps - 1), far = weight(2 * taps);
        places[2 * taps] = float(2 * taps - 1) + far / (near + far);
        places[2 * taps + 1] = near + far;
        sum += 2 * (near + far);
    }
    for (size_t i = 1; i < places.size(); i += 2)
        places[i] /= sum;
    blur_.use().set("taps", taps).set_pairs("places", places);
    blurred_.draw_into();
    skin_.show(blur_.set("direction", 1.f, 0.f), "picture", 0);
    fill_all();
    skin_.draw_into();
    blurred_.show(blur_.set("direction", 0.f, 1.f), "picture", 0);
    fill_all();
}

void RetouchChain::draw_faces(const std::vector<FaceShape> &faces, const ChainSettings &s,
                              const std::vector<PixelRect> &cells) {
    std::vector<float> frames, sizes, eyes;
    for (const FaceShape &face : faces) {
        frames.insert(frames.end(), {face.middle.x, face.middle.y, face.right.x, face.right.y});
        sizes.insert(sizes.end(), {face.width, face.height, face.cheeks, face.chin});
        for (const FaceShape::Feature &eye : face.eyes)
            eyes.insert(eyes.end(), {eye.middle.x, eye.middle.y, std::max(eye.width, eye.height), 0});
    }
    // Of a grey, and how much more colour there is.
    const float contrast = 1 + 0.06f * s.whiten, exposure = std::exp2(0.5f * s.bright);
    const float lift = 0.5f - 0.5f * contrast + 0.15f * s.whiten;
    const float colour = s.whiten > 0 ? 0.03f * s.whiten + 0.02f * s.bright : 0;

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
    shaped_.draw_into();
    fill(cells);
}

void RetouchChain::finish(const Texture &picture, const ChainSettings &settings, bool sharpen,
                          const std::vector<PixelRect> &rects) {
    static constexpr std::array<float, 20> unchanged{1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1};
    const std::array<float, 20> &m = settings.colours ? *settings.colours : unchanged;
    finish_.use()
        .set("size", float(photo_.width()), float(photo_.height()))
        .set("sharpness", sharpen ? 0.35f : 0)
        .set("grain", 0.8f * settings.grain)
        .set_matrix("mixing", {m[0], m[1], m[2], m[5], m[6], m[7], m[10], m[11], m[12]})
        .set("offset", m[3] + m[4] / 255, m[8] + m[9] / 255, m[13] + m[14] / 255);
    picture.show(finish_, "picture", 0);
    noise_.show(finish_, "noise", 1);
    result_.draw_into();
    fill(rects);
}
