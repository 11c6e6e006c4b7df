#pragma once

#include "gpu_bridge/drawing.h"
#include "gpu_bridge/face_areas.h"

#include <optional>

// What one run does. 0 leaves each as it is.
struct ChainSettings {
    float smooth = 0, whiten = 0, bright = 0;                     // to 1
    float narrower = 0, narrower_chin = 0, smaller = 0, eyes = 0; // -1 to 1
    std::optional<std::array<float, 20>> colours;                 // four rows of five, offsets of 0 to 255
    float grain = 0;
};

// Retouches pictures on the chip, of which it keeps those it draws into. First, at a quarter of the size, skin is found
// and blurred; then one pass shapes, smooths and brightens the faces, and one more finishes the whole picture.
class RetouchChain {
public:
    RetouchChain();

    // Blue, green, red, alpha.
    void put(const uint8_t *pixels, int width, int height);
    void retouch(const std::vector<FaceShape> &faces, const ChainSettings &settings);
    void take(uint8_t *pixels) const { result_.read(pixels); }

private:
    void find_skin(const std::vector<FaceShape> &faces, const std::vector<PixelRect> &around);
    void blur_skin(float reach, const std::vector<PixelRect> &around);
    void find_features(const std::vector<FaceShape> &faces);
    void draw_faces(const std::vector<FaceShape> &faces, const ChainSettings &settings,
                    const std::vector<PixelRect> &around);
    void finish(const Texture &picture, const ChainSettings &settings, bool sharpen,
                const std::vector<PixelRect> &rects);

    const Program shrink_{shaders::shrink}, find_{shaders::skin}, cut_{shaders::cut}, blur_{shaders::blur},
        face_{shaders::face}, finish_{shaders::finish};
    Texture photo_, shaped_, result_, small_, skin_, blurred_, open_;
    Texture noise_{Texture::grey};
};
