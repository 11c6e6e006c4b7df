#pragma once

// The programs of the retouching chain. Places are pixels from the top left; a picture's first row is the top one.
namespace shaders {

struct Source {
    const char *vertex, *fragment;
};

extern const Source shrink; // to a quarter of the size
extern const Source skin;   // what has the colour of a face's skin, on the face and its neck
extern const Source cut;    // eyes, brows and lips, which stay sharp
extern const Source blur;
extern const Source face;   // shape, smoothing and tone, at full size
extern const Source finish; // sharpness, colours and grain, at full size

} // namespace shaders
