// Shows a GreyView to dlib as one of its images. Included after dlib's own headers.

inline long num_rows(const GreyView &view) { return view.height; }
inline long num_columns(const GreyView &view) { return view.width; }
inline const void *image_data(const GreyView &view) { return view.pixels; }
inline long width_step(const GreyView &view) { return view.stride; }

namespace dlib {
template <>
struct image_traits<GreyView> {
    typedef unsigned char pixel_type;
};
template <>
struct image_traits<const GreyView> {
    typedef unsigned char pixel_type;
};
} // namespace dlib
