#include "engine/kernel_maths.h"
#include "engine/lab_colour.h"
#include "engine/plane_filters.h"
#include "engine/skin_kernels.h"

void whiten_skin(ImageBuffer &image, const BytePlane &mask, float whiten, float brighten, float rosy) {
    if ((whiten < 0.01f && brighten < 0.01f && rosy < 0.01f) || mask.empty()) return;
    each_row(image.height, [&](int y) {
        uint8_t *pixel = image.row(y);
        for (int x = 0; x < image.width; ++x, pixel += 4) {
            if (mask.row(y)[x] < 3) continue;
            Lab lab = to_lab(pixel[2], pixel[1], pixel[0]);
            const float skin = mask.row(y)[x] / 255.f * std::exp(-(lab.a - 14) * (lab.a - 14) / 288) *
                               std::exp(-(lab.b - 18) * (lab.b - 18) / 392);
            const float lips = smoothstep((pixel[2] - pixel[1] - 50) / 14.f);
            const float share =
                (0.35f + 0.65f * smoothstep((lab.l - 20) / 25)) * (1 - lips) * skin * smoothstep((lab.l - 12) / 22);
            const float lift = (8 * brighten * (1 - 0.4f * smoothstep((lab.l - 48) / 36)) + 10 * whiten) * share *
                               (1 - smoothstep((lab.l - 76) / 20));
            lab.l += std::min(lift, 12.f);
            lab.a = lab.a * (1 - 0.03f * whiten * share) + 10 * rosy * skin;
            lab.b *= 1 - 0.07f * whiten * share;
            write_lab(lab, pixel);
        }
    });
}

void reduce_shine(ImageBuffer &image, const BytePlane &mask, float amount) {
    if (amount < 0.01f || mask.empty()) return;
    each_row(image.height, [&](int y) {
        uint8_t *pixel = image.row(y);
        for (int x = 0; x < image.width; ++x, pixel += 4) {
            const float skin = mask.row(y)[x] / 255.f;
            const float over = 0.299f * pixel[2] + 0.587f * pixel[1] + 0.114f * pixel[0] - 185;
            if (skin < 0.05f || over <= 0) continue;
            const float darker = skin * std::min(over * 0.42f, 16.f) * amount * std::min(over / 70, 1.f);
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = to_byte(pixel[channel] - darker);
        }
    });
}
