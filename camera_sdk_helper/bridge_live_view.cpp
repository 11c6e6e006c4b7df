#include "camera_sdk_helper/bridge_state.h"

namespace {

constexpr auto cool_down_time = 5s;

bool means_no_frame_yet(uint32_t code) {
    return code == 0x82 || (code >= 0xA100 && code <= 0xA1FF) || (code >= 0x8000 && code <= 0x80FF);
}

void make_stream(SessionState &session) {
    if (!session.stream) make(session.stream, sdk().EdsCreateMemoryStream, uint64_t(0));
    if (session.stream && !session.evf_image) make(session.evf_image, sdk().EdsCreateEvfImageRef, session.stream.get());
    if (!session.evf_image) throw Failure{-1, "EVF stream/evfImage 创建失败"};
}

uint32_t download_frame(SessionState &session) {
    return session.heard(sdk().EdsDownloadEvfImage(session.camera.get(), session.evf_image.get()));
}

// Bodies differ in what they want to hear, and in which order. The answer to the last one counts.
uint32_t ask_for_live_view(SessionState &session) {
    const uint64_t zero = 0;
    session.command(eds::extend_shut_down_timer, 0);
    session.set(eds::save_to, eds::to_both);
    session.set(eds::evf_output, 3);
    session.set(eds::evf_output, 1);
    session.set(eds::evf_mode, &zero, sizeof zero);
    session.set(0x53A, 0);
    session.set(0x419, 0);
    const uint32_t code = session.set(eds::evf_mode, 1);
    edsdk_dispatch::pause(50ms);
    return code;
}

// Live view runs when a frame has come.
bool wait_for_frame(SessionState &session) {
    uint32_t code = 0;
    constexpr int attempts = 200;
    for (int attempt = 0, in_a_row = 0; attempt < attempts && in_a_row < 3; ++attempt) {
        if (attempt % (attempt < 30 ? 2 : 10) == 0) {
            session.set(eds::evf_mode, 1);
            session.set(eds::evf_output, 3);
        }
        code = download_frame(session);
        if (code == 0) {
            say("[EVF] ✅ 帧就绪 (attempt %d / %d)\n", attempt + 1, attempts);
            return true;
        }
        in_a_row = code == eds::no_frame_yet ? in_a_row + 1 : 0;
        edsdk_dispatch::pause(80ms);
    }
    say("[EVF] ❌ 尝试仍未就绪，最后错误码=0x%X\n"
        "[EVF] 💡 排查建议：\n"
        "[EVF]   (1) 相机拨盘切 P/Av/Tv/M（不能 AUTO/场景/创意自动）\n"
        "[EVF]   (2) 机身菜单：功能设置→实时显示拍摄→开启\n"
        "[EVF]   (3) 相机 LCD 屏幕不要停在照片回放页，按 MENU 或半按快门退出\n"
        "[EVF]   (4) 电池电量>20%%（低电量固件会禁用 EVF 模块）\n",
        code);
    return false;
}

void start_live_view(SessionState &session) {
    auto &cool_down = bridge().cool_down;
    const auto fail = [&](int32_t status, const std::string &text) {
        ++cool_down.failures;
        cool_down.until = std::chrono::steady_clock::now() +
                          std::chrono::duration_cast<std::chrono::milliseconds>(cool_down_time * edsdk_dispatch::pace);
        say("[EVF] ❌ 冷却 5s（连续第 %d 次，无限重试）\n", cool_down.failures);
        throw Failure{status, text};
    };
    if (const uint32_t code = ask_for_live_view(session))
        fail(-1, "启动 LiveView 失败: " + eds_err_msg(code) + "（冷却 5s 后自动重试）");
    make_stream(session);
    if (!wait_for_frame(session)) {
        session.evf_image.reset();
        session.stream.reset();
        fail(-5, "EVF 启动验证失败：相机 EVF 未就绪（冷却 5s 后自动重试）");
    }
    session.live_view_active = true;
    cool_down = {};
}

} // namespace

int32_t bridge_start_liveview(int32_t index) {
    return guarded([=] {
        if (!bridge().initialized) throw not_initialized;
        if (!canon_device_present()) throw Failure{4, "USB 无 Canon 设备（预检跳过 start_liveview）"};
        const Failure busy{-2, "bridge_start_liveview: 获取 SDK 锁超时（1500ms），有 EDSDK 调用卡在 USB I/O"};
        on_sdk_thread(1500ms, busy, [=] {
            const auto &until = bridge().cool_down.until;
            if (until && *until - std::chrono::steady_clock::now() >= 1s)
                throw Failure{-6, "EVF 启动冷却中（上次失败，请等待后重试）"};
            SessionState &session = bridge().open_session(index);
            if (!session.live_view_active) start_live_view(session);
        });
    });
}

int32_t bridge_download_evf_frame(int32_t index, EvfFrame *frame) {
    *frame = {};
    return guarded([=] {
        if (!canon_device_present()) throw Failure{3, "USB 无 Canon 设备"};
        if (!bridge().initialized) throw not_initialized;
        const Failure busy{-1, "dispatch 异常: edsdk_dispatch::call timeout"};
        Buffer picture = on_sdk_thread(edsdk_dispatch::longest_run, busy, [=] {
            const Failure not_started{2, "LiveView 未启动"};
            const auto &sessions = bridge().sessions;
            if (index < 0 || size_t(index) >= sessions.size()) throw not_started;
            SessionState &session = bridge().sessions[size_t(index)];
            if (!session.live_view_active) throw not_started;
            make_stream(session);
            uint32_t code = download_frame(session);
            for (int again = 0; again < 2 && means_no_frame_yet(code); ++again) {
                edsdk_dispatch::pause(10ms);
                code = download_frame(session);
            }
            if (means_no_frame_yet(code)) return Buffer();
            if (code != 0) throw Failure{-1, "EdsDownloadEvfImage 失败: " + eds_err_msg(code)};
            return bytes_of(session.stream);
        });
        if (!canon_device_present()) throw Failure{3, "USB 已断开"};
        picture.hand_to(*frame);
    });
}

void bridge_free_evf_frame(EvfFrame *frame) {
    if (!frame) return;
    std::free(frame->data);
    frame->data = nullptr;
    frame->size = 0;
}

void bridge_stop_liveview(int32_t index) {
    try {
        on_sdk_thread(2s, {-2, "获取 SDK 锁超时（2s）"}, [=] {
            SessionState &session = bridge().open_session(index);
            if (session.live_view_active && canon_device_present()) session.stop_live_view();
            session.live_view_active = false;
        });
    } catch (const Failure &failure) {
        say("[EVF] bridge_stop_liveview: %s\n", failure.text.c_str());
    }
}
