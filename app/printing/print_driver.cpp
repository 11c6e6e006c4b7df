#include "printing/print_driver.h"

QString systemName(const QString &printerId) { return printerId.mid(printerId.indexOf(':') + 1); }

QString printerKey(const QString &printerId) {
    if (printerId == "virtual") return "virtualprinter"; // the built-in profiles call it so
    return systemName(printerId).replace('_', ' ').simplified().toLower();
}
