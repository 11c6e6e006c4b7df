#include "beauty/gpu_binding.h"

#include "base/problem.h"

namespace {

constexpr int workingSide = 2800;

void check(int32_t answer) {
    if (answer == BRIDGE_NO_CHIP) throw Problem("没有可用的显卡");
    if (answer != BRIDGE_DONE) throw Problem(QStringLiteral("显卡修图失败 (%1)").arg(answer));
}

} // namespace

GpuBinding::GpuBinding() : library_("libglowlink.so", "QINGLAN_GLOWLINK_LIBRARY") {
    if (!library_.isOpen()) throw Problem("无法加载美颜引擎: " + QString::fromStdString(library_.problem()));
    const auto bind = [this](auto &function, const char *name) {
        library_.find(function, name);
        if (!function) throw Problem(QStringLiteral("加载 glowlink 失败: 缺少 %1").arg(name));
    };
    bind(bridge_describe_chip, "bridge_describe_chip");
    bind(bridge_apply_beauty_gpu_v2, "bridge_apply_beauty_gpu_v2");
    bind(bridge_free_buffer, "bridge_free_buffer");
}

std::shared_ptr<const GpuBinding> GpuBinding::load() { return std::shared_ptr<const GpuBinding>(new GpuBinding); }

QString GpuBinding::chip() const {
    char name[256] = "";
    check(bridge_describe_chip(name, sizeof name));
    return QString::fromUtf8(name);
}

QByteArray GpuBinding::retouch(const QByteArray &jpeg, const Strengths &strengths, const ColorMatrix &colours) const {
    std::array<float, 20> matrix;
    std::copy(colours.begin(), colours.end(), matrix.begin());
    uint8_t *output = nullptr;
    int32_t length = 0;
    const int32_t answer = bridge_apply_beauty_gpu_v2(
        reinterpret_cast<const uint8_t *>(jpeg.constData()), int32_t(jpeg.size()), strengths.smoothing,
        strengths.whitening, strengths.brightness, strengths.faceSlim, strengths.chinSlim, strengths.headShrink,
        strengths.eyeScale, -1, 0, differsFromIdentity(colours) ? matrix.data() : nullptr, strengths.grain, workingSide,
        &output, &length);
    const std::unique_ptr<uint8_t, decltype(bridge_free_buffer)> owner(output, bridge_free_buffer);
    check(answer);
    if (!output || length <= 0) throw Problem("显卡修图没有结果");
    return {reinterpret_cast<const char *>(output), length};
}
