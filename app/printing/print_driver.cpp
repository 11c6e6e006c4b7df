#include "printing/print_driver.h"

QString printerKey(const QString &printerId) {
    return printerId.mid(printerId.indexOf(':') + 1).replace('_', ' ').simplified().toLower();
}
