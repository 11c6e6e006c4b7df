#pragma once

#include "printing/printer_holds.h"

// Printers that could not take a panorama, such as near the end of their paper, get none until they say that they can.
// Photos print there meanwhile. Printers are named by their key.
class PanoramaDoors : public QObject {
    Q_OBJECT

public:
    PanoramaDoors(PrintDispatcher &dispatcher, PrinterHolds &holds) : dispatcher_(dispatcher), holds_(holds) {}

    // After a refusal, while the printer has no other work: asks it whether it takes panoramas of so many panels now.
    // If not, it is closed to them.
    QCoro::Task<bool> check(PrintDriver *driver, QString printerId, int panels);

    // To be called again and again: asks the closed ones, as far as they are idle.
    void askAgain();

    Obstacle of(const QString &printer) const { return closed_.value(printer).obstacle; } // None: it is open

signals:
    void changed();

private:
    struct Door {
        PrintDriver *driver = nullptr;
        QString printerId;
        int panels = 0;
        Obstacle obstacle = Obstacle::None;
        int timesBusy = 0;
    };
    QCoro::Task<> askIdle(Door door);
    void open(const QString &printer);

    PrintDispatcher &dispatcher_;
    PrinterHolds &holds_;
    QHash<QString, Door> closed_;
};
