#pragma once

#include "camera_sdk_helper/card_files.h"
#include "camera_sdk_helper/edsdk_dispatch.h"
#include "camera_sdk_helper/shutterlink.h"

#include <atomic>
#include <cstdlib>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

using namespace std::chrono_literals;

// One camera of the last list. It belongs to the SDK's thread, as all else of the bridge.
struct SessionState {
    Reference camera;
    std::string serial, port; // may be empty
    bool session_open = false, configured = false;
    bool live_view_active = false;
    bool prefocused = false;         // the shutter button is half pressed
    bool handle_invalidated = false; // the SDK crashes when such a session is closed
    bool has_card = true;
    bool photo_missing = false; // of the latest shot: it could come in the place of the next one
    CardFiles card;             // as it was before the latest shot
    Reference stream, evf_image;

    uint32_t heard(uint32_t code); // looks whether the session has died
    uint32_t set(uint32_t property, uint32_t value) { return set(property, &value, sizeof value); }
    uint32_t set(uint32_t property, const void *data, uint32_t size);
    uint32_t get(uint32_t property, void *data, uint32_t size);
    uint32_t command(uint32_t command, int32_t parameter);
    void announce_capacity(); // of the computer: room enough
    uint32_t stop_live_view();
    void release_button();
    void close(); // also one that isn't open
};

struct Bridge {
    EdsApi sdk;
    std::vector<SessionState> sessions;
    std::atomic<bool> initialized = false; // the only part that other threads look at

    struct CoolDown { // after live view didn't start, for all cameras
        int failures = 0;
        std::optional<std::chrono::steady_clock::time_point> until;
    } cool_down;

    SessionState &open_session(int32_t index); // throws a Failure if there is none
};
Bridge &bridge();
inline EdsApi &sdk() { return bridge().sdk; }

// What ends an export early: the number that it returns, and the text for bridge_get_last_error().
struct Failure {
    int32_t status;
    std::string text;
};
inline const Failure not_initialized{1, "EDSDK 未初始化"}, no_session{2, "会话未打开"};
void set_error(const std::string &text);
std::string eds_err_msg(uint32_t code);

// Photos that cameras have announced and nobody has fetched. The SDK may tell of them on any thread.
struct AnnouncedItem {
    uint32_t event = 0;
    Reference item;
    explicit operator bool() const { return item != nullptr; }
};
AnnouncedItem next_announced(EdsRef camera); // empty when there is none
void drop(AnnouncedItem item);               // tells the camera that nobody will fetch it
void forget_announced(EdsRef camera);

// A line on standard error.
[[gnu::format(printf, 1, 2)]] void say(const char *format, ...);

// Whether a Canon camera is plugged in. Any thread may ask, before each frame.
bool canon_device_present();

template <class Work>
int32_t guarded(const Work &work) {
    try {
        work();
        return 0;
    } catch (const Failure &failure) {
        const bool is_pulled_out = failure.status < 0 && !canon_device_present();
        set_error(failure.text + (is_pulled_out ? "（USB 已断开）" : ""));
        return failure.status;
    } catch (const std::exception &problem) {
        set_error(problem.what());
        return -1;
    }
}

// Lets the SDK's thread do the work and returns what it gives. `busy` is thrown when its turn doesn't come in time.
template <class Work>
auto on_sdk_thread(edsdk_dispatch::milliseconds wait, const Failure &busy, Work work) {
    using Result = std::invoke_result_t<Work>;
    struct Answer {
        Work work;
        std::optional<std::conditional_t<std::is_void_v<Result>, std::monostate, Result>> result = {};
        std::optional<Failure> failure = {};
    };
    const auto answer = std::make_shared<Answer>(Answer{std::move(work)});
    const auto task = [answer] {
        try {
            if constexpr (std::is_void_v<Result>)
                answer->work();
            else
                answer->result = answer->work();
        } catch (const Failure &failure) {
            answer->failure = failure;
        } catch (const edsdk_dispatch::GivenUp &) {
        } catch (const std::exception &problem) {
            answer->failure = Failure{-1, std::string("dispatch 异常: ") + problem.what()};
        }
    };
    const auto outcome = edsdk_dispatch::call(task, {wait, edsdk_dispatch::longest_run});
    if (outcome == edsdk_dispatch::Outcome::NeverStarted) throw busy;
    if (outcome == edsdk_dispatch::Outcome::StillRunning)
        throw Failure{-2, "dispatch 异常: edsdk_dispatch::call timeout"};
    if (answer->failure) throw Failure(*answer->failure);
    if constexpr (!std::is_void_v<Result>) return Result(std::move(*answer->result));
}

// Bytes on their way to a caller, who frees them.
struct Buffer {
    struct Free {
        void operator()(uint8_t *data) const { std::free(data); }
    };
    std::unique_ptr<uint8_t, Free> data;
    int32_t size = 0;

    template <class Record>
    void hand_to(Record &record) {
        record.data = data.release();
        record.size = size;
    }
};
Buffer bytes_of(const Reference &stream); // empty when there are none
