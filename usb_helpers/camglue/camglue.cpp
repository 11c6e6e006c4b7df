/*
 * Wraps libgphoto2 in a few C functions that find cameras, keep one of them open, take previews
 * and photos from it, and read or change its settings. Context, found cameras and open camera are
 * shared by all calls and guarded by one mutex. Inside, failures are thrown; at the border they
 * become -1 and a text to be read afterwards. Driver paths come first, then detection, whose order
 * gives the index for opening, and only an open camera can take pictures or tell settings.
 */
#include "usb_helpers/camglue/camglue.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <gphoto2/gphoto2.h>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace {

struct Failure {
    const char *text;
    int result = GP_OK; // GP_OK: isn't told
};

// For failures where the text says enough. The pointer is kept, not copied, so the text must be a
// literal or live as long.
void need(bool is_fine, const char *text) {
    if (!is_fine) throw Failure{text};
}
// Keeps the library's result for the message. Its errors are negative, so zero and anything above
// pass.
void check(int result, const char *text) {
    if (result < GP_OK) throw Failure{text, result};
}

// The function is part of the type, so the pointers below carry no deleter of their own and stay
// as small as plain ones.
template <auto release>
struct Release {
    void operator()(auto *object) const { release(object); }
};
using Context = std::unique_ptr<GPContext, Release<gp_context_unref>>;
using List = std::unique_ptr<CameraList, Release<gp_list_free>>;
using Ports = std::unique_ptr<GPPortInfoList, Release<gp_port_info_list_free>>;
using File = std::unique_ptr<CameraFile, Release<gp_file_unref>>;
using Settings = std::unique_ptr<CameraWidget, Release<gp_widget_free>>;

std::mutex mutex;
Context context;
// The place in this list is the index that gp2_camera_open() takes, so each new detection changes
// what an index means.
std::vector<std::pair<std::string, std::string>> detected; // name and port
Camera *camera = nullptr;                                  // open, or none
char last_error[1024];

template <class Work>
int32_t guarded(const Work &work) {
    const std::lock_guard lock(mutex);
    try {
        return work();
    } catch (const Failure &failure) {
        // A failure with a result reads like "gp_camera_init failed (gp ret=-1)". Without one, the
        // extra argument is ignored.
        std::snprintf(last_error, sizeof last_error, failure.result == GP_OK ? "%s" : "%s (gp ret=%d)", failure.text,
                      failure.result);
    } catch (const std::exception &problem) {
        std::snprintf(last_error, sizeof last_error, "%s", problem.what());
    }
    return -1;
}

void need_context() {
    // Made on first need, and again after gp2_close() has dropped it.
    if (!context) context.reset(gp_context_new());
    need(context != nullptr, "gp_context_new failed");
}

void write_text(const std::string &text, char *buffer, int32_t size) {
    // A text that is too long is cut but still ends with a zero: "abcdef" in 4 bytes becomes
    // "abc". Without a buffer nothing is written.
    if (buffer && size > 0) std::snprintf(buffer, size_t(size), "%s", text.c_str());
}

// Ends the session before giving up the camera, and needs the context for it. Does nothing if none
// is open.
void close_camera() {
    if (!camera) return;
    gp_camera_exit(camera, context.get());
    gp_camera_unref(camera);
    camera = nullptr;
}

// The list stays with the caller, who must keep it until the port found has been handed to the
// camera.
GPPortInfo find_port(GPPortInfoList *ports, const std::string &path) {
    need(gp_port_info_list_load(ports) >= GP_OK, "gp_port_info_list_load failed");
    const int place = gp_port_info_list_lookup_path(ports, path.c_str());
    need(place >= GP_OK, "gp_port_info_list_lookup_path failed");
    GPPortInfo port;
    need(gp_port_info_list_get_info(ports, place, &port) >= GP_OK, "gp_port_info_list_get_info failed");
    return port;
}

File new_file() {
    CameraFile *file = nullptr;
    need(gp_file_new(&file) >= GP_OK, "gp_file_new failed");
    return File(file);
}

// The bytes belong to the file and go with it, so the caller gets a copy of its own, to be given
// back through gp2_free_buffer(). For an empty file the outputs stay as the caller set them.
void hand_out(CameraFile *file, void **data, size_t *size) {
    const char *bytes = nullptr;
    unsigned long count = 0;
    need(gp_file_get_data_and_size(file, &bytes, &count) >= GP_OK, "gp_file_get_data_and_size failed");
    if (!bytes || count == 0) return;
    *data = std::malloc(count);
    need(*data != nullptr, "malloc failed");
    std::memcpy(*data, bytes, count);
    *size = count;
}

// Gives the root of the whole tree. Freeing it frees every setting in it.
Settings read_settings() {
    CameraWidget *settings = nullptr;
    check(gp_camera_get_config(camera, &settings, context.get()), "gp_camera_get_config failed");
    return Settings(settings);
}

// The setting found belongs to the tree and is valid only as long as that is kept.
CameraWidget *find_setting(const Settings &settings, const char *name, CameraWidgetType &type) {
    CameraWidget *setting = nullptr;
    check(gp_widget_get_child_by_name(settings.get(), name, &setting), "gp_widget_get_child_by_name failed");
    gp_widget_get_type(setting, &type);
    return setting;
}

// The library writes through an untyped pointer, so the variable must fit the kind of setting: int
// for toggles and dates, float for ranges, a text for the others. The text belongs to the setting
// and is copied on return.
std::string value_of(CameraWidget *setting, CameraWidgetType type) {
    constexpr const char *problem = "gp_widget_get_value failed";
    if (type == GP_WIDGET_TOGGLE || type == GP_WIDGET_DATE) {
        int number = 0;
        check(gp_widget_get_value(setting, &number), problem);
        return std::to_string(number);
    }
    if (type == GP_WIDGET_RANGE) {
        float number = 0;
        check(gp_widget_get_value(setting, &number), problem);
        char text[32];
        std::snprintf(text, sizeof text, "%g", double(number));
        return text;
    }
    const char *text = nullptr;
    check(gp_widget_get_value(setting, &text), problem);
    return text ? text : "";
}

// Numbers are passed by their address, a text as it is. Text that isn't a number becomes 0 for a
// toggle, date or range.
int set_value(CameraWidget *setting, CameraWidgetType type, const char *value) {
    if (type == GP_WIDGET_TOGGLE || type == GP_WIDGET_DATE) {
        const int number = std::atoi(value);
        return gp_widget_set_value(setting, &number);
    }
    if (type == GP_WIDGET_RANGE) {
        const float number = std::strtof(value, nullptr);
        return gp_widget_set_value(setting, &number);
    }
    return gp_widget_set_value(setting, value);
}

} // namespace

int32_t gp2_set_paths(const char *camera_drivers, const char *port_drivers) {
    // The library reads these variables when it loads its drivers, so this must come before the
    // first detection. Null or an empty text leaves a variable as it is.
    if (camera_drivers && *camera_drivers) setenv("CAMLIBS", camera_drivers, 1);
    if (port_drivers && *port_drivers) setenv("IOLIBS", port_drivers, 1);
    return 0;
}

int32_t gp2_init() {
    return guarded([] {
        need_context();
        return 0;
    });
}

int32_t gp2_detect(int32_t most, char *text, int32_t text_size, int32_t *count) {
    return guarded([&] {
        // Everything is emptied first, so that a failure leaves no cameras of an earlier search
        // behind.
        detected.clear();
        if (count) *count = 0;
        write_text("", text, text_size);
        need_context();
        CameraList *made = nullptr;
        need(gp_list_new(&made) >= GP_OK, "gp_list_new failed");
        const List list(made);
        check(gp_camera_autodetect(list.get(), context.get()), "gp_camera_autodetect failed");
        const int found = std::max(gp_list_count(list.get()), 0);
        std::string told;
        // Zero or less means no limit. With 5 found, a limit of 2 gives 2 and a limit of 0 gives
        // 5.
        for (int i = 0; i < (most > 0 ? std::min(most, found) : found); ++i) {
            const char *name = nullptr, *port = nullptr;
            gp_list_get_name(list.get(), i, &name);
            gp_list_get_value(list.get(), i, &port);
            const auto &[own_name, own_port] = detected.emplace_back(name ? name : "", port ? port : "");
            // One line for each camera, with the unit separator between name and port, as a name
            // may well hold spaces. The line's place is the camera's index.
            told += own_name + '\x1F' + own_port + '\n';
        }
        write_text(told, text, text_size);
        if (count) *count = int32_t(detected.size());
        return int32_t(detected.size());
    });
}

int32_t gp2_camera_open(int32_t index) {
    return guarded([&] {
        need_context();
        need(index >= 0 && size_t(index) < detected.size(), "camera index out of range");
        // Only one camera is open at a time. If opening the new one fails after this, none is.
        close_camera();
        Camera *made = nullptr;
        need(gp_camera_new(&made) >= GP_OK, "gp_camera_new failed");
        // Holds the camera until it is ready, so each failure below gives it up again.
        std::unique_ptr<Camera, Release<gp_camera_unref>> opened(made);
        GPPortInfoList *list = nullptr;
        need(gp_port_info_list_new(&list) >= GP_OK, "gp_port_info_list_new failed");
        const Ports ports(list);
        const GPPortInfo port = find_port(list, detected[size_t(index)].second);
        need(gp_camera_set_port_info(made, port) >= GP_OK, "gp_camera_set_port_info failed");
        check(gp_camera_init(made, context.get()), "gp_camera_init failed");
        camera = opened.release();
        return 0;
    });
}

int32_t gp2_capture_preview(void **data, size_t *size) {
    return guarded([&] {
        *data = nullptr;
        *size = 0;
        need(camera, "camera not opened");
        const File file = new_file();
        // A preview comes straight into the file; nothing has to be fetched or deleted on the
        // camera.
        check(gp_camera_capture_preview(camera, file.get(), context.get()), "gp_camera_capture_preview failed");
        hand_out(file.get(), data, size);
        return 0;
    });
}

int32_t gp2_capture(void **data, size_t *size) {
    return guarded([&] {
        *data = nullptr;
        *size = 0;
        need(camera, "camera not opened");
        CameraFilePath path{};
        // Gives only the place of the photo on the camera. Its bytes are fetched in a second step.
        check(gp_camera_capture(camera, GP_CAPTURE_IMAGE, &path, context.get()), "gp_camera_capture failed");
        const File file = new_file();
        check(gp_camera_file_get(camera, path.folder, path.name, GP_FILE_TYPE_NORMAL, file.get(), context.get()),
              "gp_camera_file_get failed");
        hand_out(file.get(), data, size);
        need(*data, "the camera sent an empty photo"); // and keeps it
        // Comes only after the copy is in hand. Its result is ignored, since the caller has the
        // photo either way.
        gp_camera_file_delete(camera, path.folder, path.name, context.get());
        return 0;
    });
}

int32_t gp2_get_config(const char *name, char *text, int32_t text_size) {
    return guarded([&] {
        need(camera && name, "camera not opened or name null");
        const Settings settings = read_settings();
        CameraWidgetType type{};
        CameraWidget *const setting = find_setting(settings, name, type);
        write_text(value_of(setting, type), text, text_size);
        return 0;
    });
}

int32_t gp2_set_config(const char *name, const char *value) {
    return guarded([&] {
        need(camera && name && value, "camera not opened or args null");
        const Settings settings = read_settings();
        CameraWidgetType type{};
        CameraWidget *const setting = find_setting(settings, name, type);
        // Changes only the tree read above; the camera learns of it by the next call.
        check(set_value(setting, type, value), "gp_widget_set_value failed");
        check(gp_camera_set_config(camera, settings.get(), context.get()), "gp_camera_set_config failed");
        return 0;
    });
}

void gp2_free_buffer(void *data) { std::free(data); }

void gp2_close() {
    const std::lock_guard lock(mutex);
    // The camera goes first, because leaving it uses the context.
    close_camera();
    context.reset();
    detected.clear();
}

const char *gp2_last_error() { return last_error; }
