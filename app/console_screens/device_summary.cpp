/*
 * Lists cameras and printers by name and searches for both on demand. The lists are read from the
 * hub and the printer list at each call, so a signal from either is enough to renew the page.
 */
#include "console_screens/device_summary.h"

#include <QPointer>

DeviceSummary::DeviceSummary(CameraHub &cameras, PrinterList &printers, const PageHandle &page)
    : cameras_(cameras), printers_(printers) {
    connect(&cameras_, &CameraHub::devicesChanged, this, &DeviceSummary::changed);
    connect(&printers_, &PrinterList::changed, this, &DeviceSummary::changed);
    // Cameras tell by themselves, printers must be asked.
    page.repeat(*this, std::chrono::seconds(8), [this] { refreshPrinters(); });
}

void DeviceSummary::refreshPrinters() {
    async::detach(&printers_, printers_.refresh(std::chrono::seconds(4)), [](const Problem &) {});
}

void DeviceSummary::rescan() {
    // exchange() sets the flag and gives its old value, so a second call during a search does
    // nothing.
    if (std::exchange(searching_, true)) return;
    emit changed();
    async::detach(this, look(), [this](const Problem &) {
        // look() does not reach its end when it throws. The flag must fall here too, or no later
        // search could start.
        searching_ = false;
        emit changed();
    });
}

QCoro::Task<> DeviceSummary::look() {
    const QPointer self = this;
    // Taken before the first wait, so that the printers are still refreshed without reading a
    // member of a closed page.
    PrinterList &printers = printers_; // the page may be closed meanwhile
    auto looking = cameras_.lookAnew();
    co_await looking;
    const auto anew = std::chrono::milliseconds(0);
    co_await printers.refresh(anew);
    if (!self) co_return;
    searching_ = false;
    emit changed();
}

QStringList DeviceSummary::cameras() const {
    QStringList names;
    // A camera without a name is listed by its model.
    for (const CameraDescriptor &camera : cameras_.service().devices())
        names << (camera.name.isEmpty() ? camera.model : camera.name);
    return names;
}

QStringList DeviceSummary::printers() const {
    QStringList names;
    for (const PrinterInfo &printer : printers_.printers())
        if (!printer.isVirtual()) names << printer.name;
    return names;
}
