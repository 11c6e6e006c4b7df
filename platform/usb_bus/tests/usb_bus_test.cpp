/*
 * Plugs simulated devices in and out and compares what the bus lists with the changes it reports.
 */
#include "platform/usb_bus/usb_bus.h"

#include "usb_testbed.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(UsbBus, TellsWhatIsThereAndWhatComesAndGoes) {
    UsbTestbed bed;
    const std::string camera = bed.plug("1-1", "04a9");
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
    // The camera was there before the bus was made, so it is no change. Without a limit this
    // returns at once.
    EXPECT_FALSE(bus.nextChange());

    const std::string mouse = bed.plug("1-2", "046d");
    auto change = bus.nextChange(10s);
    ASSERT_TRUE(change);
    EXPECT_TRUE(change->attached);
    EXPECT_FALSE(isCameraMaker(change->device.vendorId));

    bed.unplug(camera);
    change = bus.nextChange(10s);
    ASSERT_TRUE(change);
    EXPECT_FALSE(change->attached);
    // The device is gone by now, so these details can only come from what the bus remembered.
    EXPECT_EQ(change->device, expected);
}
