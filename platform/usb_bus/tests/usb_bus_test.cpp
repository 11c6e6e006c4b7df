#include "platform/usb_bus/usb_bus.h"

#include <gtest/gtest.h>
#include <umockdev.h>

using namespace std::chrono_literals;

namespace {

class UsbBusTest : public testing::Test {
protected:
    void TearDown() override { g_object_unref(bed_); }

    std::string plug(const char *port, const char *vendor) {
        char *path = umockdev_testbed_add_device(bed_, "usb", port, nullptr, "idVendor", vendor, "idProduct", "32f1",
                                                 "product", "Canon EOS R100", "busnum", "1", "devnum", "9", nullptr,
                                                 "DEVTYPE", "usb_device", nullptr);
        umockdev_testbed_uevent(bed_, path, "add");
        std::string name = path;
        g_free(path);
        return name;
    }
    void unplug(const std::string &path) {
        umockdev_testbed_uevent(bed_, path.c_str(), "remove");
        umockdev_testbed_remove_device(bed_, path.c_str());
    }

    UMockdevTestbed *bed_ = umockdev_testbed_new();
};

} // namespace

TEST_F(UsbBusTest, TellsWhatIsThereAndWhatComesAndGoes) {
    const std::string camera = plug("1-1", "04a9");
    UsbBus bus;
    const UsbDevice expected{.path = camera,
                             .vendorId = 0x04A9,
                             .productId = 0x32F1,
                             .name = "Canon EOS R100",
                             .serial = "",
                             .port = "1-1",
                             .busNumber = 1,
                             .deviceAddress = 9};
    EXPECT_EQ(bus.devices(), std::vector{expected});
    EXPECT_FALSE(bus.nextChange());

    const std::string mouse = plug("1-2", "046d");
    auto change = bus.nextChange(10s);
    ASSERT_TRUE(change);
    EXPECT_TRUE(change->attached);
    EXPECT_FALSE(isCameraMaker(change->device.vendorId));

    unplug(camera);
    change = bus.nextChange(10s);
    ASSERT_TRUE(change);
    EXPECT_FALSE(change->attached);
    EXPECT_EQ(change->device, expected);
}
