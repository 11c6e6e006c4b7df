#pragma once

#include <string>

#pragma push_macro("signals")
#undef signals // Qt's keyword is a name in GLib
#include <umockdev.h>
#pragma pop_macro("signals")

// A USB bus that only this test and its child processes see.
class UsbTestbed {
public:
    ~UsbTestbed() { g_object_unref(bed_); }

    std::string plug(const char *port, const char *vendor, const char *model = "") {
        char *path = umockdev_testbed_add_device(bed_, "usb", port, nullptr, "idVendor", vendor, "idProduct", "32f1",
                                                 "product", "Canon EOS R100", "busnum", "1", "devnum", "9", nullptr,
                                                 "DEVTYPE", "usb_device", "ID_MODEL_FROM_DATABASE", model, nullptr);
        std::string name = path;
        g_free(path);
        return name;
    }
    void unplug(const std::string &path) {
        umockdev_testbed_uevent(bed_, path.c_str(), "remove");
        umockdev_testbed_remove_device(bed_, path.c_str());
    }

private:
    UMockdevTestbed *bed_ = umockdev_testbed_new();
};
