#include "printing/print_driver.h"

QString printerKey(const QString &printerId) {
    if (printerId == "virtual") return "virtualprinter"; // the built-in profiles call it so
    return printerId.mid(printerId.indexOf(':') + 1).replace('_', ' ').simplified().toLower();
}
