#pragma once

#include "base/chain.h"
#include "printing/print_driver.h"

// A printer that writes each print into a folder, for a booth without a real one.
class VirtualPrintDriver : public PrintDriver {
public:
    explicit VirtualPrintDriver(QString folder) : folder_(std::move(folder)) {}

    QString id() const override { return "virtual"; }
    bool laysOutItself() const override { return false; }
    QCoro::Task<QList<PrinterInfo>> listPrinters() override;
    QCoro::Task<QString> submit(PrintOrder order) override;
    QCoro::Task<DriverJobState> jobState(QString printerId, QString job) override;
    QCoro::Task<> cancel(QString printerId, QString job) override;
    QCoro::Task<DriverJobState> stateOfOrder(QString printerId, QString jobRef) override;

private:
    QString folder_;
    async::Chain saves_; // two prints of one moment get different names
};

QString virtualPrintName(const PrintOrder &order, qint64 milliseconds);
