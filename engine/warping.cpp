#include "engine/warping.h"

#include "platform/worker_pool/worker_pool.h"

ImageBuffer copy_rows(const ImageBuffer &image, int top, int bottom) {
    ImageBuffer copy(image.width, image.height);
    parallel_rows(std::max(top, 0), std::min(bottom, image.height), [&](int begin, int end) {
        std::copy_n(image.row(begin), size_t(end - begin) * image.stride(), copy.row(begin));
    });
    return copy;
}
