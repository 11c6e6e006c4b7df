/*
 * Keeps two display choices in step with the store. Each setter loads the store, writes the new
 * name and only then changes its field and emits changed(), so a failed write leaves the old
 * choice.
 */
#include "core/preview_display_settings.h"

#include "core/stored_choice.h"

namespace {

// Both lists follow the order of their enums, which serve as index: Fill is 1 and is stored as
// "fill".
const QStringList scales = {"auto", "fill", "complete"};
const QStringList rotations = {"source", "clockwise", "upsideDown", "counterClockwise"};

} // namespace

QCoro::Task<> PreviewDisplaySettings::load() {
    co_await store_.load();
    scale_ = Scale(readChoice(store_, "cfg.previewScale", scales));
    rotation_ = Rotation(readChoice(store_, "cfg.previewRotation", rotations));
    emit changed();
}

QCoro::Task<> PreviewDisplaySettings::setScale(Scale scale) {
    co_await store_.load();
    auto saving = store_.writeText("cfg.previewScale", scales[scale]);
    const bool saved = co_await saving;
    if (!saved) throw std::runtime_error("Preview preference could not be saved");
    scale_ = scale;
    emit changed();
}

QCoro::Task<> PreviewDisplaySettings::setRotation(Rotation rotation) {
    co_await store_.load();
    auto saving = store_.writeText("cfg.previewRotation", rotations[rotation]);
    const bool saved = co_await saving;
    if (!saved) throw std::runtime_error("Preview rotation could not be saved");
    rotation_ = rotation;
    emit changed();
}
