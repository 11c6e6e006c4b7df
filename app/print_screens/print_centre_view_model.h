#pragma once

#include "core/page_handle.h"
#include "print_screens/print_job_list.h"
#include "printing/printer_service.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// A printer as the page shows it.
struct PrinterRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString kind MEMBER kind)
    Q_PROPERTY(QString status MEMBER status)
    Q_PROPERTY(int condition MEMBER condition)
    Q_PROPERTY(bool testing MEMBER testing)

public:
    QString id, name, kind, status;
    int condition = 0; // a PrintCentreViewModel::Condition
    bool testing = false;
};

// What PrintCentrePage shows and does: the printers, and their jobs in three tabs.
class PrintCentreViewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<PrinterRow> printers READ printers NOTIFY printersChanged)
    Q_PROPERTY(bool listing MEMBER listing_ NOTIFY printersChanged)
    Q_PROPERTY(QAbstractItemModel *jobs READ jobs CONSTANT)
    Q_PROPERTY(QList<int> counts READ counts NOTIFY jobsChanged)
    Q_PROPERTY(int done READ done NOTIFY jobsChanged)
    Q_PROPERTY(QString problem READ problem NOTIFY jobsChanged)
    Q_PROPERTY(int tab MEMBER tab_ WRITE setTab NOTIFY jobsChanged)

public:
    enum Condition { Resting, Ready, Busy, Failing };
    Q_ENUM(Condition)
    enum Tab { Waiting, Printed, Attention };
    Q_ENUM(Tab)

    PrintCentreViewModel(PrinterService &service, NoticeService &notices, const PageHandle &page);

    QList<PrinterRow> printers() const;
    QAbstractItemModel *jobs() { return &jobs_; }
    QList<int> counts() const; // of the jobs, by tab
    int done() const;
    QString problem() const { return problem_; } // why the jobs can't be read
    void setTab(int tab);

    Q_INVOKABLE void refreshPrinters();
    Q_INVOKABLE void printTestPage(const QString &printerId);
    Q_INVOKABLE void reprintJob(const QString &recordKey);
    Q_INVOKABLE void cancelJob(const QString &recordKey, const QString &shownId);
    Q_INVOKABLE void removeJob(const QString &recordKey);

signals:
    void printersChanged();
    void jobsChanged();

private:
    void sortJobs();
    QCoro::Task<> refresh(bool asked);
    QCoro::Task<> test(PrinterInfo printer);
    QCoro::Task<> reprint(QString recordKey);
    QCoro::Task<> cancel(QString recordKey, QString shownId);
    QCoro::Task<> remove(QString recordKey);

    PrinterService &service_;
    NoticeService &notices_;
    PrintJobList jobs_;
    std::array<std::vector<PrintJobRef>, 3> sorted_; // by tab
    QString problem_;
    int tab_ = Waiting;
    bool listing_ = false;
    QSet<QString> testing_; // printers whose test page is on its way
    QTimer sorting_;
};
