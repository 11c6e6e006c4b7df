#include "console_screens/device_summary.h"

DeviceSummary::DeviceSummary(const CameraService &cameras, PrinterList &printers, const PageHandle &page)
    : cameras_(cameras), printers_(printers) {
    connect(&cameras_, &CameraService::devicesChanged, this, &DeviceSummary::changed);
    connect(&printers_, &PrinterList::changed, this, &DeviceSummary::changed);
    // Cameras tell by themselves, printers must be asked.
    page.repeat(*this, std::chrono::seconds(8), [this] { refreshPrinters(); });
}

void DeviceSummary::refreshPrinters() {
    async::detach(&printers_, printers_.refresh(std::chrono::seconds(4)), [](const Problem &) {});
}

int DeviceSummary::printers() const {
    const auto &all = printers_.printers();
    return int(std::count_if(all.begin(), all.end(), [](const PrinterInfo &printer) { return !printer.isVirtual(); }));
}
