/*
 * Opens the retouch library at run time, checks that it fits the structures this program was built
 * with, and runs photos and live frames through it. A binding holds the library and its functions.
 * Contexts share that binding, and so do pictures that still show the engine's memory, so the
 * library can't go while they need it. A run first sets the body and skin values, then passes the
 * JPEG on, and ends in a photo or frame or in an exception.
 */
#include "beauty/engine_binding.h"

#include "base/problem.h"

#include <QDebug>
#include <stdexcept>

namespace {

// 64 MiB is 67,108,864 bytes and fits an int32_t, so the casts of the JPEG's size after prepare()
// can't overflow.
constexpr qsizetype mostInput = 64 << 20;
constexpr int mostOutput = 256 << 20;
constexpr int mostFrameSide = 2048;
constexpr int tableQuality = 95; // of photos with a colour table, as the engine has it for the others

void require(bool right, const QString &problem) {
    if (!right) throw std::runtime_error(problem.toStdString());
}

// The length is capped by the field's size, so a message that fills it without a closing zero
// isn't read past its end.
QString messageOf(const BeautyResult &result) {
    const QString message = QString::fromUtf8(result.message, qstrnlen(result.message, sizeof result.message));
    return message.isEmpty() ? QStringLiteral("处理失败") : message;
}

} // namespace

EngineBinding::EngineBinding() : library_(openGlowcore()) {
    require(library_.isOpen(), QString::fromStdString(library_.problem()));
    decltype(&::beauty_abi_version) abi = nullptr;
    decltype(&::beauty_params_size) paramsSize = nullptr;
    decltype(&::beauty_result_size) resultSize = nullptr;
    library_.find(abi, "beauty_abi_version");
    library_.find(paramsSize, "beauty_params_size");
    library_.find(resultSize, "beauty_result_size");
    // The null checks come first, so that a missing function counts as a mismatch instead of being
    // called. The sizes are compared because the structures are filled on one side and read on the
    // other, and both must agree on the layout.
    const bool matches = abi && paramsSize && resultSize && abi() == 1 && paramsSize() == sizeof(BeautyParams) &&
                         resultSize() == sizeof(BeautyResult);
    require(matches, "美颜引擎 ABI 不匹配，请同步更新 native 库");

    const auto bind = [this](auto &function, const char *name) {
        library_.find(function, name);
        require(function, QStringLiteral("缺少 %1").arg(name));
    };
    bind(beauty_context_create, "beauty_context_create");
    bind(beauty_context_destroy, "beauty_context_destroy");
    bind(beauty_free_buffer, "beauty_free_buffer");
    bind(beauty_context_capture_process, "beauty_context_capture_process");
    bind(beauty_context_capture_lut_process, "beauty_context_capture_lut_process");
    bind(beauty_context_preview_jpeg_process, "beauty_context_preview_jpeg_process");
    bind(beauty_context_set_geometry, "beauty_context_set_geometry");
    bind(beauty_context_set_skin_details, "beauty_context_set_skin_details");
    bind(beauty_get_version, "beauty_get_version");
    bind(beauty_get_last_error, "beauty_get_last_error");
    // From here on a function may be missing without stopping the load, so callers must look for
    // null first, as bodyShaping() and faceDetectionReady() do.
    library_.find(beauty_geometry_capabilities, "beauty_geometry_capabilities");
    library_.find(beauty_context_geometry_status, "beauty_context_geometry_status");
    library_.find(beauty_context_body_counts, "beauty_context_body_counts");
    library_.find(beauty_context_local_subjects, "beauty_context_local_subjects");
    library_.find(beauty_face_detection_ready, "beauty_face_detection_ready");
    qInfo().noquote() << "[Glowcore] 加载成功:" << QString::fromStdString(library_.path()) << version();
}

std::shared_ptr<const EngineBinding> EngineBinding::load() {
    try {
        // The constructor is private, which std::make_shared couldn't reach.
        return std::shared_ptr<const EngineBinding>(new EngineBinding);
    } catch (const std::exception &error) {
        throw Problem(QString("美颜引擎加载失败: ") + error.what());
    }
}

QString EngineBinding::version() const { return QString::fromUtf8(beauty_get_version()); }

EngineContext::EngineContext(std::shared_ptr<const EngineBinding> engine, int side, int faceReuseLimit)
    : engine_(std::move(engine)) {
    const BeautyEngineConfig config{.preview_max_side = mostFrameSide,
                                    .capture_max_side = side,
                                    .flags = 1,
                                    .reserved = 1,
                                    .face_reuse_limit = faceReuseLimit,
                                    .resource_dir = nullptr};
    handle_ = engine_->beauty_context_create(&config);
    // If this throws, the destructor doesn't run for the half-built object, so a handle of 0 is
    // never given to beauty_context_destroy.
    require(handle_ != 0, QString::fromUtf8(engine_->beauty_get_last_error()));
}

// engine_ is released only after this body, so the library is still held during the call.
EngineContext::~EngineContext() { engine_->beauty_context_destroy(handle_); }

// Both kinds of run call this first, since these values are set on the context and aren't part of
// the parameter block. The sizes are in bytes: 11 floats make 44, and 4 make 16.
void EngineContext::prepare(const QByteArray &jpeg, const EngineRunParams &params) {
    require(!jpeg.isEmpty() && jpeg.size() <= mostInput, "JPEG 输入为空或过大");
    require(engine_->beauty_context_set_geometry(handle_, params.geometry.data(), sizeof params.geometry) == 0,
            "人体与面部参数设置失败");
    require(engine_->beauty_context_set_skin_details(handle_, params.skinDetails.data(), sizeof params.skinDetails) ==
                0,
            "独立皮肤参数无效或设置失败");
}

EngineContext::Photo EngineContext::retouch(const QByteArray &jpeg, const EngineRunParams &params) {
    prepare(jpeg, params);
    // Zeroed, so ok stays 0 and the run counts as failed if the engine writes nothing into it.
    BeautyResult result{};
    uint8_t *output = nullptr;
    int32_t length = 0;
    const auto *input = reinterpret_cast<const uint8_t *>(jpeg.constData());
    const int32_t inputLength = int32_t(jpeg.size());
    if (params.colorTable.isEmpty())
        engine_->beauty_context_capture_process(handle_, input, inputLength, &output, &length, &params.block, &result);
    else
        engine_->beauty_context_capture_lut_process(handle_, input, inputLength, &output, &length, &params.block,
                                                    &result, params.colorTable.constData(),
                                                    uint32_t(params.colorTable.size()), tableQuality);
    // Takes the buffer before the check below, so that it is freed when that throws too. On
    // success the QByteArray copies the bytes before the buffer goes.
    const std::unique_ptr<uint8_t, decltype(engine_->beauty_free_buffer)> owner(output, engine_->beauty_free_buffer);
    require(result.ok == 1 && output && length > 0 && length <= mostOutput, messageOf(result));
    return {QByteArray(reinterpret_cast<const char *>(output), length), result.face_count, bodyShaping()};
}

EngineContext::Frame EngineContext::retouchFrame(const QByteArray &jpeg, const EngineRunParams &params) {
    prepare(jpeg, params);
    BeautyResult result{};
    uint8_t *output = nullptr;
    int32_t width = 0, height = 0;
    const int status = engine_->beauty_context_preview_jpeg_process(
        handle_, reinterpret_cast<const uint8_t *>(jpeg.constData()), int32_t(jpeg.size()), &output, &width, &height,
        &params.block, &result);
    const auto isSide = [](int side) { return side >= 1 && side <= mostFrameSide; };
    if (status != 0 || result.ok != 1 || !output || !isSide(width) || !isSide(height)) {
        engine_->beauty_free_buffer(output);
        throw std::runtime_error(messageOf(result).toStdString());
    }
    // The picture shows the engine's own memory and gives it back when nobody looks at it any more.
    struct Owner {
        std::shared_ptr<const EngineBinding> engine;
        uint8_t *pixels;
    };
    const auto giveBack = [](void *owner) {
        // Deleted at the end of the function, after the buffer is freed: it may hold the last
        // reference to the library that contains the freeing function.
        const std::unique_ptr<Owner> one(static_cast<Owner *>(owner));
        one->engine->beauty_free_buffer(one->pixels);
    };
    // Rows follow one another without padding at 4 bytes a pixel: a picture 640 wide has rows of
    // 2560 bytes.
    return {QImage(output, width, height, 4 * width, QImage::Format_RGB32, giveBack, new Owner{engine_, output}),
            result.face_count};
}

BodyShaping EngineContext::bodyShaping() const {
    constexpr int findsBodies = 2;
    BodyShaping bodies;
    const EngineBinding &engine = *engine_;
    // The constant is a bit mask: capabilities of 3 include it, 1 doesn't. Without the function,
    // bodies count as unsupported.
    bodies.isSupported = engine.beauty_geometry_capabilities && engine.beauty_geometry_capabilities() & findsBodies;
    if (!engine.beauty_context_geometry_status ||
        engine.beauty_context_geometry_status(handle_, &bodies.poses, &bodies.adjustments) != 0)
        return bodies;
    // Stands when the library has no body counts: 3 poses then count as 3 reliable ones. Otherwise
    // the next call is given both numbers to fill.
    bodies.reliablePoses = bodies.poses;
    if (engine.beauty_context_body_counts)
        engine.beauty_context_body_counts(handle_, &bodies.poses, &bodies.reliablePoses);
    if (engine.beauty_context_local_subjects) bodies.shapedPeople = engine.beauty_context_local_subjects(handle_);
    return bodies;
}
