// A booth that orders one print after another until it is killed: see kill_test.cpp.
// print_victim FOLDER FIRST: says each number when its order was accepted.

#include "base/wait.h"
#include "printing/cups_driver.h"
#include "printing/printer_service.h"
#include "runner/printing/printer_channel.h"

#include <QFile>
#include <QGuiApplication>
#include <cstdio>

using namespace std::chrono_literals;

int main(int argc, char **argv) {
    const QGuiApplication application(argc, argv);
    const QString folder = application.arguments().value(1);
    QFile photo(folder + "/photo.jpg");
    if (!photo.open(QIODevice::ReadOnly)) return 1;

    MethodChannel channel("printer");
    const PrinterChannel machine(channel);
    PrintHistoryStore store(folder);
    std::vector<std::unique_ptr<PrintDriver>> drivers;
    drivers.push_back(std::make_unique<CupsDriver>(channel));
    PrinterList printers(std::move(drivers));
    PrinterService service(store, printers, {}, {.jobs = 20ms, .printers = 50ms});

    PrintRequest request;
    request.image = photo.readAll();
    for (const char *queue : {"photo", "second"}) {
        PrinterProfile profile;
        profile.id = profile.printerId = QString("mac_cups:") + queue;
        request.profiles << profile;
    }
    for (int number = application.arguments().value(2).toInt();; ++number) {
        request.sessionRef = "pho_" + QString::number(number);
        async::wait(service.submitPrint(request));
        std::printf("%d\n", number);
        std::fflush(stdout);
    }
}
