#include "camera_sdk_helper/bridge_state.h"

#include <algorithm>

int32_t bridge_set_property(int32_t index, uint32_t property, int32_t value) {
    return guarded([=] {
        on_sdk_thread(2500ms, {-2, "bridge_set_property: 获取 SDK 锁超时（2.5s）"}, [=] {
            SessionState &session = bridge().open_session(index);
            if (session.set(property, uint32_t(value)) == 0) return;
            const auto half = uint16_t(value);
            const uint32_t code = session.set(property, &half, sizeof half);
            say("[DBG] bridge_set_property(0x%08X, %d) 2byte err=0x%08X\n", property, value, code);
            if (code != 0) throw Failure{-1, "EdsSetPropertyData 2byte 失败: " + eds_err_msg(code)};
        });
    });
}

int32_t bridge_get_property(int32_t index, uint32_t property, int32_t *value) {
    return guarded([=] {
        if (!value) throw Failure{3, "outValue 为空"};
        *value = 0;
        *value = on_sdk_thread(2500ms, {-2, "bridge_get_property: 获取 SDK 锁超时（2.5s）"}, [=] {
            SessionState &session = bridge().open_session(index);
            int32_t whole = 0;
            const uint32_t code = session.get(property, &whole, sizeof whole);
            if (code == 0) return whole;
            uint16_t half = 0;
            if (session.get(property, &half, sizeof half) == 0) return int32_t(half);
            throw Failure{-3, "EdsGetPropertyData 失败: " + eds_err_msg(code)};
        });
    });
}

int32_t bridge_get_property_desc(int32_t index, uint32_t property, PropertyDescFFI *values, int32_t max_count) {
    return guarded([=] {
        const Failure busy{-2, "bridge_get_property_desc: 获取 SDK 锁超时（2.5s）"};
        const auto offered = on_sdk_thread(2500ms, busy, [=] {
            SessionState &session = bridge().open_session(index);
            if (!sdk().EdsGetPropertyDesc && !sdk().EdsGetPropertyDescEx)
                throw Failure{-1, "EdsGetPropertyDesc 不可用"};
            if (!values || max_count < 2) throw Failure{-2, "outDesc 参数无效"};
            const auto read = [&](auto function, int32_t most) {
                EdsPropertyDesc told{};
                const uint32_t code = function ? session.heard(function(session.camera.get(), property, &told)) : 0;
                if (code != 0) set_error("EdsGetPropertyDesc 失败: " + eds_err_msg(code));
                const int32_t count = code ? 0 : std::clamp(told.count, 0, std::min(most, max_count - 1));
                return std::vector<int32_t>(told.values, told.values + count);
            };
            const auto longer = read(sdk().EdsGetPropertyDescEx, 256);
            return longer.empty() ? read(sdk().EdsGetPropertyDesc, 128) : longer;
        });
        values->count = int32_t(offered.size());
        std::ranges::copy(offered, values->values);
    });
}
