#pragma once

#include <cstddef>
#include <cstdint>

// The functions of Canon's camera SDK that the bridge uses, written down from how they behave: nobody has tried this
// with the maker's own library yet. What is marked "assumed" may have to change then. Each returns 0 or a code.

struct EdsObject; // a camera, a list of them, a volume, a file, a stream, a picture
using EdsRef = EdsObject *;

struct EdsDeviceInfo {
    char port[256];
    char description[256]; // the model
    uint32_t unused[2];
};
static_assert(sizeof(EdsDeviceInfo) == 520);

struct EdsVolumeInfo {     // its layout is assumed
    uint32_t storage_type; // 0: none; 1 to 3: a card
    uint32_t access;
    uint64_t capacity, free_bytes;
    char label[256];
};

struct EdsItemInfo {
    uint64_t size;
    uint32_t is_folder, group, option;
    char name[256];
    uint32_t format, date_time;
};
static_assert(sizeof(EdsItemInfo) == 288);

struct EdsPropertyDesc {
    int32_t form, access, count;
    int32_t values[256]; // half of them in the older form
};
static_assert(sizeof(EdsPropertyDesc) == 1036);

struct EdsCapacity { // of the computer, for a camera without a card
    int32_t free_clusters, bytes_a_cluster, reset;
};

namespace eds {

enum Code : uint32_t {
    ok = 0,
    communication_error = 0x02,
    invalid_parameter = 0x61,
    device_busy = 0x80,
    session_handle_invalid = 0x81, // the session is dead: closing it would crash the SDK
    no_focus = 0x8D01,
    no_frame_yet = 0xA102,
};

enum Property : uint32_t {
    firmware = 0x07,
    battery_level = 0x08,
    save_to = 0x0B,
    ae_mode = 0x400,
    available_shots = 0x40A,
    evf_output = 0x500, // 2: to the computer, 1: to the camera's screen
    evf_mode = 0x501,
    port_text = 0x40000001,
    serial_text = 0x40000004,
};
enum SaveTo : uint32_t { to_computer = 2, to_both = 3 };

enum Command : uint32_t { take_picture = 0, extend_shut_down_timer = 1, press_shutter_button = 4 };
enum Button : int32_t { released = 0 /* assumed */, halfway = 1, completely = 2 };

enum Event : uint32_t {
    any_property_event = 0x100, // also for the camera's state
    item_created = 0x103,
    transfer_requested = 0x107,
    transfer_requested_dt = 0x108,
    any_object_event = 0x200,
    item_created_otherwise = 0x204,
};
// `item` is lent. Canon's published samples release it once more than we do: whoever tries the real library, look
// there.
using ObjectHandler = uint32_t (*)(uint32_t event, EdsRef item, void *context);
using PropertyHandler = uint32_t (*)(uint32_t event, uint32_t property, uint32_t parameter, void *context);
using StateHandler = uint32_t (*)(uint32_t event, uint32_t parameter, void *context);

} // namespace eds

// What a function writes to its last parameter as a new EdsRef belongs to the caller, who releases it (assumed for
// children). Integers are assumed to be 32 bits wide where nothing else is known.
extern "C" {
uint32_t EdsInitializeSDK();
uint32_t EdsTerminateSDK();
uint32_t EdsGetCameraList(EdsRef *list);
uint32_t EdsGetChildCount(EdsRef parent, uint32_t *count);
uint32_t EdsGetChildAtIndex(EdsRef parent, int32_t index, EdsRef *child);
uint32_t EdsGetDeviceInfo(EdsRef camera, EdsDeviceInfo *info);
uint32_t EdsOpenSession(EdsRef camera);
uint32_t EdsCloseSession(EdsRef camera);
uint32_t EdsSendCommand(EdsRef camera, uint32_t command, int32_t parameter);
uint32_t EdsSetPropertyData(EdsRef object, uint32_t property, int32_t parameter, uint32_t size, const void *data);
uint32_t EdsGetPropertyData(EdsRef object, uint32_t property, int32_t parameter, uint32_t size, void *data);
uint32_t EdsSetObjectEventHandler(EdsRef camera, uint32_t event, eds::ObjectHandler handler, void *context);
uint32_t EdsCreateMemoryStream(uint64_t size, EdsRef *stream);
uint32_t EdsCreateEvfImageRef(EdsRef stream, EdsRef *image);
uint32_t EdsDownloadEvfImage(EdsRef camera, EdsRef image);
uint32_t EdsGetPointer(EdsRef stream, void **data);
uint32_t EdsGetLength(EdsRef stream, uint64_t *length);
uint32_t EdsRelease(EdsRef object);

uint32_t EdsSendStatusCommand(EdsRef camera, uint32_t command, int32_t parameter);
uint32_t EdsGetPropertySize(EdsRef object, uint32_t property, int32_t parameter, uint32_t *type, uint32_t *size);
uint32_t EdsGetPropertyDesc(EdsRef object, uint32_t property, EdsPropertyDesc *description);
uint32_t EdsGetPropertyDescEx(EdsRef object, uint32_t property, EdsPropertyDesc *description);
uint32_t EdsSetPropertyEventHandler(EdsRef camera, uint32_t event, eds::PropertyHandler handler, void *context);
uint32_t EdsSetCameraStateEventHandler(EdsRef camera, uint32_t event, eds::StateHandler handler, void *context);
uint32_t EdsDownload(EdsRef item, uint64_t size, EdsRef stream);
uint32_t EdsDownloadComplete(EdsRef item);
uint32_t EdsDownloadCancel(EdsRef item);
uint32_t EdsGetDirectoryItemInfo(EdsRef item, EdsItemInfo *info);
uint32_t EdsRetain(EdsRef object);
uint32_t EdsSetCapacity(EdsRef camera, EdsCapacity capacity); // by value: assumed
uint32_t EdsGetVolumeInfo(EdsRef volume, EdsVolumeInfo *info);
uint32_t EdsGetEvent(); // hands out one waiting event, on this thread (assumed)
uint32_t EdsStopLiveView(EdsRef camera);
}

#define EDS_REQUIRED(each)                                                                                             \
    each(EdsInitializeSDK) each(EdsTerminateSDK) each(EdsGetCameraList) each(EdsGetChildCount)                         \
        each(EdsGetChildAtIndex) each(EdsGetDeviceInfo) each(EdsOpenSession) each(EdsCloseSession)                     \
            each(EdsSendCommand) each(EdsSetPropertyData) each(EdsGetPropertyData) each(EdsSetObjectEventHandler)      \
                each(EdsCreateMemoryStream) each(EdsCreateEvfImageRef) each(EdsDownloadEvfImage) each(EdsGetPointer)   \
                    each(EdsGetLength) each(EdsRelease)
#define EDS_OPTIONAL(each)                                                                                             \
    each(EdsSendStatusCommand) each(EdsGetPropertySize) each(EdsGetPropertyDesc) each(EdsGetPropertyDescEx)            \
        each(EdsSetPropertyEventHandler) each(EdsSetCameraStateEventHandler) each(EdsDownload)                         \
            each(EdsDownloadComplete) each(EdsDownloadCancel) each(EdsGetDirectoryItemInfo) each(EdsRetain)            \
                each(EdsSetCapacity) each(EdsGetVolumeInfo) each(EdsGetEvent) each(EdsStopLiveView)

// The SDK's functions, found by name in a library that is loaded at run time. Optional ones may be null.
struct EdsApi {
#define EDS_POINTER(name) decltype(&::name) name = nullptr;
    EDS_REQUIRED(EDS_POINTER)
    EDS_OPTIONAL(EDS_POINTER)
#undef EDS_POINTER
    void *library = nullptr;

    // Throws std::runtime_error when there is no library, or when it lacks a required function.
    void load();
    void unload();
};
