/*
 * Takes one picture, from a file or as pixels, through the face search, the beauty pass and the
 * portrait geometry, and returns it with the number of faces. The context supplies the lasting
 * settings and receives the geometry status, so two pictures must not run through one context at
 * the same time.
 */
#include "engine/beauty_pipeline.h"

#include "engine/face_detection.h"
#include "platform/image_codec/image_codec.h"

namespace {

void shape_portrait(BeautyContext &context, ImageBuffer &image, const FaceList &faces, const RunSettings &settings,
                    BodyPoseList bodies) {
    if (!context.geometry.active()) return;
    // The pass has moved the features that the geometry starts from.
    const bool moved = context.geometry.shapes_faces() && settings.reshapes_faces();
    const FaceSearch search = settings.live_preview ? FaceSearch::live : FaceSearch::photo;
    context.status = apply_portrait_geometry(image, moved ? build_face_list(image, search) : faces, context.geometry,
                                             std::move(bodies));
}

} // namespace

Retouched retouch_photo(BeautyContext &context, photo_jpeg::ByteView file, int max_side, const RunSettings &settings) {
    // Cleared first, so that a failed decode or an inactive geometry does not leave the status of
    // an earlier picture.
    context.status = {};
    std::optional<ImageBuffer> image = decode_image(file, max_side);
    if (!image) return {{}, 0, "JPEG decode failed"};
    const FaceList faces = context.find_faces(*image, settings);
    BodyPoseList bodies;
    if (context.geometry.shapes_bodies()) {
        const bool slimming = std::max(context.geometry.body_slim, context.geometry.upper_body) > 0.001f;
        // Bodies are sought before the pass, while the picture still matches the face list.
        bodies = detect_body_subjects(*image, faces, slimming);
    }
    run_beauty_pass(*image, faces, settings, context.details, 1);
    shape_portrait(context, *image, faces, settings, std::move(bodies));
    return {std::move(*image), int(faces.size()), ""};
}

Retouched retouch_capture(BeautyContext &context, photo_jpeg::ByteView file, const RunSettings &settings) {
    // Zero or less in the settings leaves the size to the context.
    return retouch_photo(context, file, settings.max_side > 0 ? settings.max_side : context.capture_max_side(),
                         settings);
}

Retouched retouch_frame(BeautyContext &context, ImageBuffer frame, const RunSettings &settings) {
    constexpr float look_scale = 0.3f;
    context.status = {};
    // Searches each time and, unlike find_faces, leaves the context's remembered faces, frame
    // counts and tracker as they were.
    const FaceList faces = build_face_list(frame, FaceSearch::live);
    BodyPoseList bodies;
    if (context.geometry.shapes_bodies()) {
        bodies = detect_body_poses(frame.bytes.data(), frame.width, frame.height, frame.stride());
    }
    run_beauty_pass(frame, faces, settings, context.details, look_scale);
    shape_portrait(context, frame, faces, settings, std::move(bodies));
    return {std::move(frame), int(faces.size()), ""};
}
