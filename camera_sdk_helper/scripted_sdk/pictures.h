#pragma once

#include "platform/photo_jpeg/photo_jpeg.h"

#include <string>

// What a scripted camera sees: the photos of the folder in BOOTH_CAMERA_PHOTOS, or pictures of its own, which end with
// the number of their shot.
class Pictures {
public:
    Pictures();
    photo_jpeg::Bytes photo(int shot) const;
    const photo_jpeg::Bytes &frame(int number); // a line moves through the live picture

private:
    std::vector<std::string> files_;
    photo_jpeg::Bytes painted_;
    std::vector<photo_jpeg::Bytes> frames_;
};
