/*
 * Takes a photo and brings it to the caller in separate calls: an optional half press, the shot,
 * then a download that polls until the JPEG arrives. The SDK is used inside on_sdk_thread, and the
 * calls share their state through the SessionState: whether the button is held halfway, whether
 * there is a card, what lay on it before the shot and whether a photo is still owed. A photo comes
 * from the camera's announcements or, failing that, from the card.
 */
#include "camera_sdk_helper/bridge_state.h"

#include <cstring>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

namespace {

// In doubt the answer is yes: when the volumes can't be counted or the SDK offers no volume
// information. A volume that can't be fetched or described is passed over.
bool has_card(EdsRef camera) {
    uint32_t count = 0;
    if (sdk().EdsGetChildCount(camera, &count) != 0) return true;
    for (uint32_t index = 0; index < count; ++index) {
        Reference volume;
        EdsVolumeInfo info{};
        if (make(volume, sdk().EdsGetChildAtIndex, camera, int32_t(index)) != 0) continue;
        if (!sdk().EdsGetVolumeInfo) return true;
        if (sdk().EdsGetVolumeInfo(volume.get(), &info) == 0 && info.storage_type >= 1 && info.storage_type <= 3)
            return true;
    }
    return false;
}

void choose_where_photos_go(SessionState &session) {
    session.has_card = has_card(session.camera.get());
    say("[CAP] 物理存储卡: %s\n", session.has_card ? "有" : "无（走 Host 直传，需容量通告）");
    session.set(eds::save_to, session.has_card ? eds::to_both : eds::to_computer);
    session.announce_capacity();
}

// Many bodies count their free shots anew after a change of place, and refuse the shutter until they have.
void wait_for_free_shots(SessionState &session) {
    // Tries up to 20 times with 100 ms between them and stops at any value but 0. Running out of
    // rounds is only logged; the shot is attempted all the same.
    int32_t shots = 0;
    for (int round = 0; round < 20; ++round) {
        session.get(eds::available_shots, &shots, sizeof shots);
        if (sdk().EdsGetEvent) sdk().EdsGetEvent();
        if (shots != 0) break;
        edsdk_dispatch::pause(100ms);
    }
    say("[CAP] AvailableShots=%d%s\n", shots, shots > 0 ? "" : "（⚠️ 仍为 0，可能仍会 Err 70）");
}

uint32_t press_shutter(SessionState &session) {
    edsdk_dispatch::need_caller();
    if (session.prefocused) {
        say("[CAP] 📸 已预对焦，直接全按 PressShutterButton(Completely)\n");
        const uint32_t code = session.command(eds::press_shutter_button, eds::completely);
        // The button is let go whether or not the full press succeeded, and before the caller can
        // throw over the code.
        session.release_button();
        return code;
    }
    // At most three attempts, numbered 0 to 2. Any other error ends them at once, as a repetition
    // could take a second photo.
    for (int attempt = 0;; ++attempt) {
        const uint32_t code = session.command(eds::take_picture, 0);
        say("[CAP] 📸 SendCommand(TakePicture) attempt#%d rc=0x%X\n", attempt, code);
        if (code != eds::no_focus || attempt == 2) return code; // only without focus there was surely no shot
        edsdk_dispatch::pause(300ms);
    }
}

// Nobody wants that photo any more.
bool has_come_late(const SessionState &session) {
    // True means that the owed photo has turned up, either announced or on the card, so it can no
    // longer be mistaken for the next one.
    if (sdk().EdsGetEvent) sdk().EdsGetEvent();
    AnnouncedItem late = next_announced(session.camera.get());
    if (!late) return bool(session.card.newest_jpeg(session.camera.get()));
    drop(std::move(late));
    return true;
}

void take_picture(SessionState &session) {
    // While a photo is owed, a new shot is refused: the old one could still arrive and be handed
    // out as the new one.
    if (session.photo_missing && !has_come_late(session)) throw Failure{-1, "上一张照片没有传来，请重新打开相机后再拍"};
    session.photo_missing = false;
    const EdsRef camera = session.camera.get();
    choose_where_photos_go(session);
    session.stop_live_view();
    edsdk_dispatch::pause(500ms); // the firmware settles
    wait_for_free_shots(session);
    if (sdk().EdsSendStatusCommand) session.heard(sdk().EdsSendStatusCommand(camera, 1, 0));
    session.command(eds::extend_shut_down_timer, 1);
    // Both steps belong before the shutter. fetch_photo passes over what the card is known to
    // hold, so a photo learned after the shot would count as old, and announcements left from
    // earlier would count as new.
    session.card.learn(camera);
    forget_announced(camera);
    if (const uint32_t code = press_shutter(session))
        throw Failure{-1, "EdsSendCommand(TakePicture) 失败: " + eds_err_msg(code)};
}

// The size, or what looks like one where the record is laid out otherwise.
uint64_t size_of(const EdsItemInfo &info) {
    if (is_plausible_size(info.size)) return info.size;
    // Goes through the first 128 bytes of the record as 32-bit words and takes the first plausible
    // one, so the record must be at least that long.
    uint32_t words[32];
    std::memcpy(words, &info, sizeof words);
    for (const uint32_t word : words)
        if (is_plausible_size(word)) return word;
    throw Failure{-1, "无法确定拍摄图像大小，结构布局可能不兼容"};
}

// Whatever fails: the camera must not wait for the rest.
Buffer download(EdsRef item, const EdsItemInfo &info) try {
    const auto check = [](uint32_t code, const char *function) {
        if (code != 0) throw Failure{-1, std::string(function) + " 失败: " + eds_err_msg(code)};
    };
    const uint64_t size = size_of(info);
    Reference stream;
    check(make(stream, sdk().EdsCreateMemoryStream, size), "EdsCreateMemoryStream");
    check(sdk().EdsDownload(item, size, stream.get()), "EdsDownload");
    check(sdk().EdsDownloadComplete(item), "EdsDownloadComplete");
    Buffer photo = bytes_of(stream);
    if (!photo.data) throw Failure{-1, "下载流数据为空"};
    say("[DBG] download complete: %d bytes\n", photo.size);
    return photo;
} catch (const Failure &) {
    // Reached from each failure above, even from an empty stream after the download was completed.
    // The failure goes on to the caller, which decides whether another source is left.
    if (sdk().EdsDownloadCancel) sdk().EdsDownloadCancel(item);
    throw;
}

// The photo of the latest shot, if it is there by now: never an older one, and no raw file.
Buffer fetch_photo(SessionState &session, bool look_on_card) {
    // An empty Buffer means "not yet", and the caller asks again. The first new JPEG among the
    // announcements wins; raw files and files known from before the shot are dropped. A failed
    // item is only remembered, since a later announcement or the card may still provide the photo.
    const EdsRef camera = session.camera.get();
    if (sdk().EdsGetEvent) sdk().EdsGetEvent();
    std::optional<Failure> problem;
    while (AnnouncedItem announced = next_announced(camera)) {
        const EdsRef item = announced.item.get();
        EdsItemInfo info{};
        if (const uint32_t code = sdk().EdsGetDirectoryItemInfo(item, &info)) {
            problem = Failure{-1, "EdsGetDirectoryItemInfo 失败: " + eds_err_msg(code)};
            drop(std::move(announced));
        } else if (!is_jpeg(info) || session.card.has(info)) {
            drop(std::move(announced));
        } else {
            try {
                Buffer photo = download(item, info);
                forget_announced(camera); // the same photo as a raw file, for example
                return photo;
            } catch (const Failure &failure) {
                problem = failure;
            }
        }
    }
    // The card is searched when the caller wants it or when an announced item has failed. The
    // failure is thrown only if the card has nothing to offer either.
    if (!problem && !look_on_card) return {};
    const Reference file = session.card.newest_jpeg(camera);
    EdsItemInfo info{};
    if (file && sdk().EdsGetDirectoryItemInfo(file.get(), &info) == 0) return download(file.get(), info);
    if (problem) throw Failure(*problem);
    return {};
}

void keep_for_diagnosis(const Buffer &photo) {
    if (!std::getenv("BOOTH_CAMERA_DIAGNOSTICS")) return;
    // The path is fixed and lies in a shared folder, so a symbolic link there is refused and only
    // the owner may read the file. If anything fails, there is merely no copy.
    const int file = open("/tmp/camera_raw_shot.jpg", O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (file < 0) return;
    if (write(file, photo.data.get(), size_t(photo.size)) == photo.size)
        say("[CAP-DIAG] 原始 JPEG 已保存 /tmp/camera_raw_shot.jpg (%d bytes)\n", photo.size);
    ::close(file);
}

} // namespace

int32_t bridge_prefocus(int32_t index) {
    return guarded([=] {
        on_sdk_thread(2500ms, {-2, "bridge_prefocus: 获取 SDK 锁超时"}, [=] {
            SessionState &session = bridge().open_session(index);
            // A refused half press is logged but is no failure of the call: without the mark,
            // press_shutter uses the ordinary TakePicture command.
            const uint32_t code = session.command(eds::press_shutter_button, eds::halfway);
            say("[PREFocus] 半按 rc=0x%X\n", code);
            if (code == 0) session.prefocused = true;
        });
    });
}

int32_t bridge_take_picture(int32_t index) {
    return guarded([=] {
        on_sdk_thread(8s, {10, "拍照超时：SDK 锁被 LV Poller 持有（可能相机已断开）"}, [=] {
            SessionState &session = bridge().open_session(index);
            if (!canon_device_present()) throw Failure{3, "USB 无 Canon 设备，无法拍照"};
            take_picture(session);
        });
    });
}

// Others may use the SDK between the rounds, so the table of sessions may change.
int32_t bridge_download_image(int32_t index, CapturedImage *image) {
    *image = {};
    set_error("");
    return guarded([=] {
        const Failure busy{10, "下载超时：无法获取 SDK 锁"};
        // The camera is remembered by its reference, since an index could mean another camera once
        // the table is renewed. The reference serves only to find the session again.
        const EdsRef camera = on_sdk_thread(8s, busy, [=] {
            SessionState &session = bridge().open_session(index);
            if (!sdk().EdsGetDirectoryItemInfo || !sdk().EdsDownload || !sdk().EdsDownloadComplete)
                throw Failure{4, "下载相关 EDSDK 函数未加载"};
            return session.camera.get();
        });
        constexpr int rounds_a_second = 50, seconds = 8;
        // Rounds 0 to 400, 20 ms apart before scaling by pace, make up the 8 seconds. The card is
        // searched in rounds 100, 200, 300 and 400, the last of them being the final one.
        for (int round = 0; round <= seconds * rounds_a_second; ++round) {
            const bool look_on_card = round > 0 && round % (2 * rounds_a_second) == 0;
            const bool is_last = round == seconds * rounds_a_second;
            Buffer photo = on_sdk_thread(8s, busy, [=] {
                for (SessionState &session : bridge().sessions) {
                    if (session.camera.get() != camera || !session.session_open) continue;
                    // Set before the fetch, so that it also stays when the last fetch throws. Only
                    // a photo that was found clears it, and take_picture relies on it.
                    session.photo_missing = is_last;
                    try {
                        Buffer found = fetch_photo(session, look_on_card);
                        if (found.data) session.photo_missing = false;
                        return found;
                    } catch (const Failure &failure) {
                        // With a card, a failed transfer can be made good in a later round.
                        // Without one there is no second source, so the failure is reported at
                        // once.
                        if (is_last || !session.has_card) throw;
                        say("[CAP] ⚠️ %s\n", failure.text.c_str());
                        return Buffer(); // it still lies on the card
                    }
                }
                throw no_session;
            });
            if (photo.data) {
                keep_for_diagnosis(photo);
                return photo.hand_to(*image);
            }
            // The wait lies outside on_sdk_thread, so it doesn't keep others from the SDK.
            std::this_thread::sleep_for(1000ms / rounds_a_second * edsdk_dispatch::pace);
        }
        throw Failure{-3, "拍摄后 8s 内未收到 DirItemCreated 事件，兜底扫卷也未找到最新文件（请确认相机已正确保存到 SD "
                          "卡，或相机被系统 PTP 抢占）"};
    });
}

// Frees the data but not the structure, which stays with the caller. As the pointer is cleared, a
// second call does nothing.
void bridge_free_image(CapturedImage *image) {
    if (!image) return;
    std::free(image->data);
    image->data = nullptr;
    image->size = 0;
}
