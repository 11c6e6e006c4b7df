// libclaimshim stands before libusb in programs whose libraries claim cameras themselves, such as a maker's SDK. Load
// it first, with global symbols: then every library loaded later finds these two functions instead of libusb's. A
// program that links libusb itself is out of its reach.
#include <cctype>
#include <chrono>
#include <cstdio>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <libusb.h>
#include <string>
#include <thread>
#include <unistd.h>

namespace {

struct Libusb {
    void *const library = dlopen("libusb-1.0.so.0", RTLD_LAZY | RTLD_LOCAL);

    template <class Function>
    Function *find(Function *, const char *name) const {
        return library ? reinterpret_cast<Function *>(dlsym(library, name)) : nullptr;
    }
#define REAL(name) decltype(::name) *const name = find<decltype(::name)>(nullptr, #name)
    REAL(libusb_open);
    REAL(libusb_claim_interface);
    REAL(libusb_set_auto_detach_kernel_driver);
    REAL(libusb_get_device);
    REAL(libusb_get_bus_number);
    REAL(libusb_get_device_address);
#undef REAL

    Libusb() {
        if (!library) std::fprintf(stderr, "[interpose] WARNING: cannot load real libusb!\n");
    }
    static const Libusb &real() {
        static const Libusb libusb;
        return libusb;
    }
};

// Who else has the device open, as far as we may see.
std::string holder_of(libusb_device_handle *handle) {
    namespace fs = std::filesystem;
    const Libusb &usb = Libusb::real();
    libusb_device *const device = usb.libusb_get_device(handle);
    char node[40];
    std::snprintf(node, sizeof node, "/dev/bus/usb/%03d/%03d", usb.libusb_get_bus_number(device),
                  usb.libusb_get_device_address(device));
    std::error_code ignored;
    std::string path = node; // a played device lies elsewhere
    for (const fs::directory_entry &file : fs::directory_iterator("/proc/self/fd", ignored))
        if (const std::string own = fs::read_symlink(file, ignored); own.ends_with(node)) path = own;
    for (const fs::directory_entry &process : fs::directory_iterator("/proc", ignored)) {
        const std::string pid = process.path().filename();
        if (!std::isdigit(pid[0]) || pid == std::to_string(getpid())) continue;
        for (const fs::directory_entry &file : fs::directory_iterator(process.path() / "fd", ignored)) {
            if (fs::read_symlink(file, ignored) != path) continue;
            std::string name;
            std::getline(std::ifstream(process.path() / "comm"), name);
            return name + " (pid " + pid + ")";
        }
    }
    return "unknown";
}

} // namespace

extern "C" {

__attribute__((visibility("default"))) int libusb_open(libusb_device *device, libusb_device_handle **handle) {
    const auto open = Libusb::real().libusb_open;
    return open ? open(device, handle) : LIBUSB_ERROR_IO;
}

// Takes the camera from the kernel's drivers, and waits for half a second for another program to let go of it.
__attribute__((visibility("default"))) int libusb_claim_interface(libusb_device_handle *handle, int interface) {
    const Libusb &usb = Libusb::real();
    if (!usb.libusb_claim_interface) return LIBUSB_ERROR_IO;
    usb.libusb_set_auto_detach_kernel_driver(handle, 1);
    constexpr int attempts = 50;
    for (int attempt = 1; attempt <= attempts; ++attempt) {
        if (usb.libusb_claim_interface(handle, interface) == 0) {
            std::fprintf(stderr, "[interpose] claim_interface(%d) SUCCESS on attempt %d\n", interface, attempt);
            return 0;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    std::fprintf(stderr, "[interpose] claim_interface(%d) FAILED after %d attempts, held by %s\n", interface, attempts,
                 holder_of(handle).c_str());
    return LIBUSB_ERROR_ACCESS;
}
}
