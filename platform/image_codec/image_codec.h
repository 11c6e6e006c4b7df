#pragma once

#include "platform/image_codec/image_buffer.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <optional>

// Reads a JPEG or PNG photo; one with a longer side above `max_side` is shrunk to it, 0 keeps the size. Nothing when it
// is damaged or too large.
std::optional<ImageBuffer> decode_image(photo_jpeg::ByteView file, int max_side,
                                        photo_jpeg::Turn turn = photo_jpeg::Turn::by_tag);

// Full colour. Empty on failure.
photo_jpeg::Bytes encode_jpeg(const ImageBuffer &image, int quality);

// An exact average where it shrinks, bilinear where either side grows. Empty when a side would vanish.
ImageBuffer resize_image(const ImageBuffer &image, int width, int height);

// Brings the longer side to `side`.
ImageBuffer resize_to_fit(const ImageBuffer &image, int side);
