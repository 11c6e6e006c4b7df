#pragma once

#include "platform/channel/method_channel.h"
#include "printing/print_driver.h"

struct CupsQueue;

// The printers of the system's print server. Documents go through the runner's printer channel; questions are asked
// here, in a worker.
class CupsDriver : public PrintDriver {
public:
    // A network printer that sleeps wakes up in that time. Who tries one gives up sooner, so that it can print at once
    // when it has been switched on.
    explicit CupsDriver(MethodChannel &channel, std::chrono::seconds wakingUp = std::chrono::seconds(15))
        : channel_(channel), wakingUp_(wakingUp) {}

    QString id() const override { return "mac_cups"; } // stored profiles and the server hold this name
    bool laysOutItself() const override { return true; }
    QCoro::Task<QList<PrinterInfo>> listPrinters() override;
    QCoro::Task<PrinterProfile> resolvePage(PrinterProfile profile) override;
    QCoro::Task<DriverOffer> offer(QString printerId, QString ticket, QString option, QString choice) override;
    QCoro::Task<QString> submit(PrintOrder order) override;
    QCoro::Task<DriverJobState> jobState(QString printerId, QString job) override;
    QCoro::Task<> cancel(QString printerId, QString job) override;
    QCoro::Task<DriverJobState> stateOfOrder(QString printerId, QString jobRef) override;

private:
    QCoro::Task<QVariantMap> askMachine(QString method, QVariantMap arguments);

    MethodChannel &channel_;
    const std::chrono::seconds wakingUp_;
};

PrinterInfo describeQueue(const CupsQueue &queue);
