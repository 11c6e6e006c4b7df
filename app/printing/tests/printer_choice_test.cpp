#include "printing/printer_choice.h"

#include <gtest/gtest.h>

TEST(PrinterChoice, SendsNoGuestsPhotoToAnOfficePrinter) {
    using enum PrinterType;
    using enum PrinterStatus;
    const auto printer = [](const char *id, PrinterType type, PrinterStatus status) {
        return PrinterInfo{.id = id, .type = type, .status = status};
    };
    const PrinterInfo files = printer("virtual:files", Inkjet, Ready);
    const auto profile = [](const char *id, const char *printerId) {
        return PrinterProfile{.id = id, .printerId = printerId};
    };
    const struct {
        QString what;
        QList<PrinterProfile> route;
        QList<PrinterInfo> printers;
        QString chosen, profile;
    } cases[] = {
        {"no printer", {}, {files}, "", ""},
        {"the first one, even if it has no paper", {}, {printer("a", DyeSublimation, PaperOut), files}, "a", ""},
        {"one of its kind", {}, {printer("a", Inkjet, Offline), printer("b", Inkjet, Ready)}, "b", ""},
        {"a photo printer", {}, {printer("a", Inkjet, Offline), printer("b", DyeSublimation, Printing)}, "b", ""},
        {"no office printer", {}, {printer("a", DyeSublimation, PaperOut), printer("b", Laser, Ready)}, "a", ""},
        {"the bound one", {profile("p", "gone")}, {printer("a", Inkjet, Ready)}, "gone", "p"},
        {"settings without a printer", {profile("p", "virtual")}, {files, printer("a", Inkjet, Ready)}, "a", "p"},
    };
    for (const auto &[what, route, printers, chosen, settings] : cases) {
        const QList<PrinterProfile> answer = choosePrinters(route, printers);
        EXPECT_EQ(answer.isEmpty() ? QString() : answer.first().printerId, chosen) << what.toStdString();
        EXPECT_EQ(answer.isEmpty() ? QString() : answer.first().id, settings) << what.toStdString();
    }
}
