#include "console_screens/device_summary.h"

DeviceSummary::DeviceSummary(const CameraService &cameras, PrinterList &printers)
    : cameras_(cameras), printers_(printers) {
    connect(&cameras_, &CameraService::devicesChanged, this, &DeviceSummary::changed);
    connect(&printers_, &PrinterList::changed, this, &DeviceSummary::changed);
    connect(&refresh_, &QTimer::timeout, this, &DeviceSummary::refreshPrinters);
    refresh_.start(std::chrono::seconds(8));
    refreshPrinters();
}

void DeviceSummary::refreshPrinters() {
    async::detach(&printers_, printers_.refresh(std::chrono::seconds(4)), [](const Problem &) {});
}

int DeviceSummary::printers() const {
    const auto &all = printers_.printers();
    return int(std::count_if(all.begin(), all.end(), [](const PrinterInfo &printer) { return !printer.isVirtual(); }));
}
