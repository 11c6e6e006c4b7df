#include "shell/application/devices.h"

#include "console_screens/devices/devices_page_model.h"
#include "console_screens/devices/hardware_test_model.h"

// The active event's, else the booth's first one.
static QCoro::Task<Template> presentDesign(EventsRoom *events, TemplateService *templates) {
    auto loading = templates->ensureLoaded();
    co_await loading;
    const Event *event = events->events.activeEvent();
    const Template *design = event ? templates->findTemplate(event->activeTemplateId) : nullptr;
    if (!design && templates->templates().isEmpty()) throw Problem("没有可用的模板");
    co_return Template(design ? *design : templates->templates().first());
}

DevicesRoom::DevicesRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CameraControlRoom &cameras,
                         PrintingRoom &printing) {
    core.routes.setPage("/device-center", "ConsoleScreens/devices/DevicesPage", [&](PageHandle &page) {
        return std::make_unique<DevicesPageModel>(cameras.control, cameras.wifi, printing.printers, core.notices,
                                                  core.navigator, page);
    });
    core.routes.setPage("/hardware-test", {"ConsoleScreens/devices/HardwareTestPage", "page_hardware_test"},
                        [&](PageHandle &) {
                            const HardwareTestModel::Chain chain{
                                cameras.center.hub(),
                                templates.composer,
                                [&events, &templates] { return presentDesign(&events, &templates.templates); },
                                {printing.service, printing.profiles, core.notices, core.locale}};
                            return std::make_unique<HardwareTestModel>(chain, core.navigator, core.locale);
                        });
}
