#include "printing/printer_choice.h"

using namespace std::chrono_literals;

QList<PrinterInfo> photoPrinters(const QList<PrinterInfo> &printers) {
    QList<PrinterInfo> found;
    for (const PrinterInfo &printer : printers) {
        const bool isOffice = !found.isEmpty() && printer.type != found.first().type;
        if (!printer.isVirtual() && (!isOffice || printer.type == PrinterType::DyeSublimation)) found << printer;
    }
    return found;
}

PrinterProfile plainProfile(const PrinterInfo &printer) {
    PrinterProfile profile;
    profile.displayName = profile.printerName = printer.name;
    profile.printerId = printer.id;
    profile.scalePercent = 100;
    return profile;
}

PrinterProfile profileFor(const PrinterInfo &printer, const QList<PrinterProfile> &profiles) {
    for (const PrinterProfile &profile : profiles)
        if (printerKey(profile.printerId) == printerKey(printer.id) && !isPanoramaMode(profile.printMode))
            return profile;
    return plainProfile(printer);
}

QList<PrinterProfile> choosePrinters(const QList<PrinterProfile> &route, const QList<PrinterInfo> &printers) {
    if (!route.isEmpty() && route.first().hasRealPrinter()) return route;
    const QList<PrinterInfo> candidates = photoPrinters(printers);
    if (candidates.isEmpty()) return {};
    const auto ready = std::find_if(candidates.begin(), candidates.end(), std::mem_fn(&PrinterInfo::canPrint));
    PrinterProfile profile;
    profile.displayName = "默认打印机";
    profile.scalePercent = 100;
    if (!route.isEmpty()) profile = route.first();
    profile.printerId = profile.printerName = (ready == candidates.end() ? candidates.first() : *ready).id;
    return {profile};
}

QCoro::Task<QList<PrinterProfile>> printersFor(PrinterProfileService &profiles, PrinterList &printers,
                                               QString templateId, QStringList boundProfileIds, QSizeF templateInches) {
    auto routing = profiles.routeProfiles(templateId, boundProfileIds, templateInches);
    const QList<PrinterProfile> route = co_await routing;
    if (!route.isEmpty() && route.first().hasRealPrinter()) co_return route; // whatever the print server does
    try {
        auto looking = async::withTimeout(printers.refresh(), 5s);
        co_await looking;
    } catch (const async::TimedOut &) { // what was known before
        qWarning("[PrinterService] 打印机没有及时答复");
    }
    const QList<PrinterProfile> chosen = choosePrinters(route, printers.printers());
    if (chosen.isEmpty()) throw Problem("未检测到可用打印机，请先连接打印机");
    co_return chosen;
}
