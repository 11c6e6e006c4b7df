/*
 * Registers the device page and the hardware test, which bring together cameras, printers and
 * templates from other rooms. Their models are made when the pages open.
 */
#include "shell/application/devices.h"

#include "console_screens/devices/devices_page_model.h"
#include "console_screens/devices/hardware_test_model.h"

DevicesRoom::DevicesRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CameraControlRoom &cameras,
                         PrintingRoom &printing) {
    // The handler outlives this constructor. Its [&] captures work because the names used are
    // references themselves, so the rooms must live as long as the route.
    core.routes.setPage("/device-center", "ConsoleScreens/devices/DevicesPage", [&](PageHandle &page) {
        return std::make_unique<DevicesPageModel>(cameras.control, cameras.wifi, printing.printers, core.notices,
                                                  core.navigator, page);
    });
    core.routes.setPage(
        "/hardware-test", {"ConsoleScreens/devices/HardwareTestPage", "page_hardware_test"}, [&](PageHandle &) {
            // Put together at each opening, it leads the test through the same hub, composer and
            // printer service that the booth uses.
            const HardwareTestModel::Chain chain{cameras.center.hub(),
                                                 templates.composer,
                                                 templates.templates,
                                                 events.today,
                                                 {printing.service, printing.profiles, core.notices, core.locale}};
            return std::make_unique<HardwareTestModel>(chain, core.navigator, core.locale);
        });
}
