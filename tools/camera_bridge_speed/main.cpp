// camera_bridge_speed [PHOTOS]: what the bridges to Canon cameras add to the time of the SDK and of libgphoto2, and
// whether their memory grows. Start it with umockdev-wrapper. One line each: area, name, value, unit, goal, met or
// missed.
#include "platform/played_usb/played_usb_device.h" // before Qt, whose keywords are names in GLib

#include "platform/fake_eos_camera/tests/eos_on_usb.h"

#include "camera_sdk_helper/edsdk_dispatch.h"
#include "camera_sdk_helper/shutterlink.h"
#include "usb_helpers/camglue/camglue.h"

#include <algorithm>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <fstream>
#include <gphoto2/gphoto2.h>
#include <sys/wait.h>

namespace {

void need(bool is_fine, const char *what) {
    if (is_fine) return;
    std::fprintf(stdout, "%s: %s | %s\n", what, bridge_get_last_error(), gp2_last_error());
    std::exit(1);
}

void tell(const char *name, double value, const char *unit, double goal) {
    std::printf("bridges %s %.3g %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
    std::fflush(stdout);
}

// In milliseconds.
template <class Work>
double time_of(const Work &work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Of the numbers that the work gives.
template <class Work>
double median(int times, const Work &work) {
    std::vector<double> numbers;
    for (int i = 0; i < times; ++i)
        numbers.push_back(work());
    std::ranges::nth_element(numbers, numbers.begin() + times / 2);
    return numbers[size_t(times / 2)];
}

double in_libgphoto2 = 0; // during the latest preview

double memory() { // MB of its own
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("RssAnon:")) return std::stod(line.substr(8)) / 1024;
    return 0;
}

// By how many percent memory has grown since the 50th photo.
template <class Shoot>
double growth(int photos, const Shoot &shoot) {
    double early = 0;
    for (int photo = 1; photo <= photos; ++photo) {
        shoot();
        if (photo == std::min(50, photos)) early = memory();
    }
    return (memory() / early - 1) * 100;
}

// All of it is time above the SDK's, which has its frames ready.
void measure_frames() {
    int in[2], out[2];
    need(pipe2(in, O_CLOEXEC) == 0 && pipe2(out, O_CLOEXEC) == 0, "pipe");
    const pid_t host = fork();
    if (host == 0) {
        dup2(in[0], STDIN_FILENO);
        dup2(out[1], STDOUT_FILENO);
        execl(SHUTTERHOST, SHUTTERHOST, nullptr);
        _exit(127);
    }
    close(in[0]);
    close(out[1]);
    FILE *const commands = fdopen(in[1], "w"), *const replies = fdopen(out[0], "r");
    std::vector<char> line(1000), bytes;
    const auto ask = [&](const char *command) {
        std::fprintf(commands, "%s\n", command);
        std::fflush(commands);
        need(std::fgets(line.data(), int(line.size()), replies), command);
        return std::string(line.data());
    };
    need(std::fgets(line.data(), int(line.size()), replies), "start");
    for (const char *command : {"init", "open 0", "lvstart 0"})
        need(ask(command) == "OK\n", command);
    const auto frame = [&] {
        const std::string answer = ask("frame 0");
        need(answer.starts_with("FRAME "), "frame");
        bytes.resize(std::stoul(answer.substr(6)));
        need(std::fread(bytes.data(), 1, bytes.size(), replies) == bytes.size(), "frame");
    };
    tell("sdk_frame", median(500, [&] { return time_of(frame); }), "ms", 2);
    need(ask("quit") == "BYE\n", "quit");
    waitpid(host, nullptr, 0);
}

void measure_sdk_memory(int photos) {
    edsdk_dispatch::pace = 0;
    need(bridge_edsdk_init() == 0 && bridge_open_session(0) == 0, "open");
    tell("sdk_memory",
         growth(photos,
                [] {
                    CapturedImage image{};
                    need(bridge_take_picture(0) == 0 && bridge_download_image(0, &image) == 0, "photo");
                    bridge_free_image(&image);
                }),
         "%", 5);
    bridge_edsdk_shutdown();
}

void measure_camglue(int photos) {
    need(gp2_detect(0, nullptr, 0, nullptr) == 1 && gp2_camera_open(0) == 0, "camglue");
    const auto take = [](auto function) {
        void *data = nullptr;
        size_t size = 0;
        need(function(&data, &size) == 0 && data, "picture");
        gp2_free_buffer(data);
    };
    const auto time_above = [&] { return time_of([&] { take(gp2_capture_preview); }) - in_libgphoto2; };
    tell("gphoto2_preview_above", median(200, time_above), "ms", 1);
    tell("gphoto2_memory", growth(photos, [&] { take(gp2_capture); }), "%", 5);
    gp2_close();
}

} // namespace

// libcamglue finds this one instead of libgphoto2's, which does the work.
int gp_camera_capture_preview(Camera *camera, CameraFile *file, GPContext *context) {
    static const auto real =
        reinterpret_cast<decltype(&gp_camera_capture_preview)>(dlsym(RTLD_NEXT, "gp_camera_capture_preview"));
    int result = GP_ERROR;
    in_libgphoto2 = time_of([&] { result = real(camera, file, context); });
    return result;
}

// A second process measures, so that its memory holds nothing of the scripted camera.
int main(int count, char **arguments) {
    const char *const photos = count > 1 ? arguments[1] : "500";
    if (count > 2) {
        measure_frames();
        measure_sdk_memory(std::atoi(photos));
        measure_camglue(std::atoi(photos));
        return 0;
    }
    setenv("QINGLAN_EDSDK_PATH", SCRIPTED_SDK, 1);
    const EosOnUsb eos;
    const pid_t measuring = fork();
    if (measuring == 0) {
        execl("/proc/self/exe", arguments[0], photos, "measure", nullptr);
        _exit(127);
    }
    int status = -1;
    waitpid(measuring, &status, 0);
    return status != 0;
}
