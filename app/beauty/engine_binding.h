#pragma once

#include "beauty/engine_params.h"
#include "platform/native_library/native_library.h"

#include <QByteArray>
#include <QImage>
#include <memory>

// The functions of the retouch library, found by name when the program runs.
class EngineBinding {
public:
    // Throws with a message for the log if the library is missing or of another make.
    static std::shared_ptr<const EngineBinding> load();

    QString version() const;
    bool faceDetectionReady() const { return beauty_face_detection_ready && beauty_face_detection_ready() == 1; }

    // Named as in the library.
    decltype(&::beauty_context_create) beauty_context_create = nullptr;
    decltype(&::beauty_context_destroy) beauty_context_destroy = nullptr;
    decltype(&::beauty_free_buffer) beauty_free_buffer = nullptr;
    decltype(&::beauty_context_capture_process) beauty_context_capture_process = nullptr;
    decltype(&::beauty_context_capture_lut_process) beauty_context_capture_lut_process = nullptr;
    decltype(&::beauty_context_preview_jpeg_process) beauty_context_preview_jpeg_process = nullptr;
    decltype(&::beauty_context_set_geometry) beauty_context_set_geometry = nullptr;
    decltype(&::beauty_context_set_skin_details) beauty_context_set_skin_details = nullptr;
    decltype(&::beauty_geometry_capabilities) beauty_geometry_capabilities = nullptr;
    decltype(&::beauty_context_geometry_status) beauty_context_geometry_status = nullptr;
    decltype(&::beauty_context_body_counts) beauty_context_body_counts = nullptr;
    decltype(&::beauty_context_local_subjects) beauty_context_local_subjects = nullptr;
    decltype(&::beauty_get_version) beauty_get_version = nullptr;
    decltype(&::beauty_get_last_error) beauty_get_last_error = nullptr;
    decltype(&::beauty_face_detection_ready) beauty_face_detection_ready = nullptr;

private:
    EngineBinding();

    NativeLibrary library_;
};

// What a run could do for people's bodies.
struct BodyShaping {
    enum Adjustment { Slim = 1, Waist = 2, Legs = 4, Shoulders = 8, Height = 16 };

    bool isSupported = false; // by this engine
    int poses = 0, reliablePoses = 0;
    int shapedPeople = 0;
    int adjustments = 0; // that were made
};

// One engine with its memory of faces. It belongs to one thread.
class EngineContext {
public:
    // `side` is the longest side to work at; `faceReuseLimit` how many live frames may use the faces of an earlier one.
    EngineContext(std::shared_ptr<const EngineBinding> engine, int side, int faceReuseLimit);
    ~EngineContext();
    Q_DISABLE_COPY(EngineContext)

    struct Photo {
        QByteArray jpeg;
        int faces = 0;
        BodyShaping bodies = {};
    };
    struct Frame {
        QImage picture;
        int faces = 0;
    };

    // Both throw with the engine's message.
    Photo retouch(const QByteArray &jpeg, const EngineRunParams &params);
    Frame retouchFrame(const QByteArray &jpeg, const EngineRunParams &params);

private:
    BodyShaping bodyShaping() const;
    void prepare(const QByteArray &jpeg, const EngineRunParams &params);

    std::shared_ptr<const EngineBinding> engine_;
    uint64_t handle_ = 0;
};
