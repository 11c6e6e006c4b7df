#include "runner/eos/ic_camera_property_cache.h"

#include <algorithm>
#include <array>

namespace {

struct Label {
    quint32 code;
    const char *text;
};
constexpr std::array<Label, 13> labels{{{0xD101, "光圈"},
                                        {0xD102, "快门速度"},
                                        {0xD103, "ISO 感光度"},
                                        {0xD104, "曝光补偿"},
                                        {0xD105, "拍摄模式"},
                                        {0xD106, "驱动模式"},
                                        {0xD107, "测光模式"},
                                        {0xD108, "对焦模式"},
                                        {0xD109, "白平衡"},
                                        {0xD10A, "色温"},
                                        {0xD114, "图像画质"},
                                        {0xD116, "图像画质"},
                                        {0xD163, "图像画质"}}};

QString nameOf(quint32 code) {
    const auto label = std::ranges::find(labels, code, &Label::code);
    return label != labels.end() ? QString(label->text) : "参数 0x" + QString::number(code, 16).toUpper();
}

} // namespace

void ICCameraPropertyCache::setCurrent(quint32 code, quint32 value) {
    properties_[code].current = value;
    changed_ = true;
}

void ICCameraPropertyCache::setOptions(quint32 code, const QList<quint32> &values) {
    properties_[code].options = values;
    changed_ = true;
}

QVariant ICCameraPropertyCache::description(quint32 code) const {
    const auto property = properties_.find(code);
    if (property == properties_.end()) return {};
    QVariantList options;
    for (const quint32 value : property->options)
        options << qint64(value);
    QVariantMap description{{"code", qint64(code)},
                            {"name", nameOf(code)},
                            {"valueKnown", property->current.has_value()},
                            {"options", options}};
    if (property->current) description["current"] = qint64(*property->current);
    return description;
}

QVariantList ICCameraPropertyCache::adjustableProperties() const {
    QVariantList known;
    for (const Label &label : labels)
        if (properties_.contains(label.code)) known << description(label.code);
    return known;
}
