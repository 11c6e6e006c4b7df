#pragma once

#include "base/chain.h"
#include "printing/panorama/panorama_folder.h"
#include "printing/panorama/tintpress.h"

// Prints panoramas on a DS620 through the program tintpress, past the machine's print server, and reads its paper. Each
// panorama has a folder that tells what became of it. None is ever sent twice.
class Ds620PanoramaService : public QObject, public PrintDriver {
public:
    Ds620PanoramaService(QString folder, Tintpress tintpress);

    QString id() const override { return "dnp-ds620"; }
    bool serves(const QString &printerId, const QString &printMode) const override {
        return isPanoramaMode(printMode) && !isVirtualPrinter(printerId);
    }
    bool laysOutItself() const override { return true; }
    QCoro::Task<QList<PrinterInfo>> listPrinters() override { co_return QList<PrinterInfo>(); } // queues tell them

    QCoro::Task<PrinterProfile> resolvePage(PrinterProfile profile) override;
    QCoro::Task<QString> submit(PrintOrder order) override;
    QCoro::Task<DriverJobState> jobState(QString printerId, QString job) override;
    QCoro::Task<> cancel(QString printerId, QString job) override;
    QCoro::Task<DriverJobState> stateOfOrder(QString printerId, QString jobRef) override;
    QCoro::Task<PaperReading> readPaper(QString printerId) override;

private:
    struct Job {
        PanoramaFolder folder;
        int panels, copies;
        PanoramaStatus status, told; // tintpress has told an end that counts only when it has ended itself
        std::unique_ptr<TintpressRun> run;
    };
    using JobRef = std::shared_ptr<Job>;

    QCoro::Task<> start(JobRef job, QStringList arguments);
    void hear(Job &job, const QByteArray &line);
    void conclude(Job &job);
    void keep(const Job &job, const QJsonObject &event = {});

    const QString folder_;
    const Tintpress tintpress_;
    std::map<QString, JobRef> jobs_; // of this life of the booth
    async::Chain writes_;
};
