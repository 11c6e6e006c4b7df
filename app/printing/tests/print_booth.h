/*
 * Puts the history store, the printer list and the printer service together over a method channel,
 * so that an order given to the service can travel through a driver to CUPS. The members are built
 * from top to bottom, and the later ones keep using the earlier ones.
 */
#pragma once

#include "printing/cups_driver.h"
#include "printing/printer_service.h"
#include "runner/printing/printer_channel.h"

// Everything from an order to the machine's print server, as the booth puts it together.
struct PrintBooth {
    // `more` prints some modes of the print server's printers.
    explicit PrintBooth(const QString &folder, std::unique_ptr<PrintDriver> more = {},
                        std::chrono::seconds wakingUp = std::chrono::seconds(15))
        : store(folder), printers(drivers(channel, std::move(more), wakingUp)),
          service(
              store, printers,
              {.savedProfile = [this](const QString &) { return savedProfile; }, .iccFolder = folder + "/print_icc"},
              {std::chrono::milliseconds(20), std::chrono::milliseconds(50), std::chrono::milliseconds(0)}) {}

    MethodChannel channel{"printer"};
    PrinterChannel machine{channel};
    // The service asks for this through a lambda that holds `this`, so a test may change it
    // between orders, but the booth must stay where it was built.
    std::optional<PrinterProfile> savedProfile;
    PrintHistoryStore store;
    PrinterList printers;
    PrinterService service;

private:
    // Static, because it runs while the members are still being built; the channel is declared
    // first and is ready by then.
    static std::vector<std::unique_ptr<PrintDriver>> drivers(MethodChannel &channel, std::unique_ptr<PrintDriver> more,
                                                             std::chrono::seconds wakingUp) {
        std::vector<std::unique_ptr<PrintDriver>> drivers;
        // It goes in front of the CUPS driver, so that a search from the front meets it first.
        if (more) drivers.push_back(std::move(more));
        drivers.push_back(std::make_unique<CupsDriver>(channel, wakingUp));
        return drivers;
    }
};

inline PrinterProfile profileOf(const QString &queue) {
    PrinterProfile profile;
    profile.id = profile.printerId = "mac_cups:" + queue;
    profile.scalePercent = 100;
    return profile;
}
