/*
 * Applies whitening and shine reduction to the runs of pixels that the mask marks, handing the row
 * functions matching pointers into picture and mask; strengths under 0.01 or an empty mask leave
 * the picture untouched.
 */
#include "engine/rows/pixel_rows.h"
#include "engine/skin_kernels.h"
#include "engine/skin_runs.h"

void whiten_skin(ImageBuffer &image, const BytePlane &mask, float whiten, float brighten, float rosy) {
    if ((whiten < 0.01f && brighten < 0.01f && rosy < 0.01f) || mask.empty()) return;
    each_skin_run(mask, [&](int x, int y, int n) {
        pixel_rows().whiten(image.row(y) + size_t(x) * 4, mask.row(y) + x, whiten, brighten, rosy, n);
    });
}

void reduce_shine(ImageBuffer &image, const BytePlane &mask, float amount) {
    if (amount < 0.01f || mask.empty()) return;
    each_skin_run(mask, [&](int x, int y, int n) {
        pixel_rows().reduce_shine(image.row(y) + size_t(x) * 4, mask.row(y) + x, amount, n);
    });
}
