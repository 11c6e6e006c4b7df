/*
 * Gathers the print centre's three sections behind one object that a QML page binds to. The
 * sub-models are members and live as long as this object, apart from the records model, which sits
 * behind a pointer that can be null. Values such as the printers and the job counts are computed
 * when read, so a page notices a change in them through printersChanged() or jobsChanged() alone.
 */
#pragma once

#include "core/page_handle.h"
#include "print_screens/options/print_options_model.h"
#include "print_screens/profiles/printer_profiles_model.h"
#include "print_screens/queue/print_task_monitor_model.h"
#include "print_screens/quick_reprint_model.h"
#include "print_screens/records/print_records_model.h"

// What PrintCentrePage shows and does: its sections, each with a model of its own, and what they have in common.
class PrintCentreViewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int section MEMBER section_ WRITE setSection NOTIFY sectionChanged)
    Q_PROPERTY(QList<PrinterRow> printers READ printers NOTIFY printersChanged)
    Q_PROPERTY(bool listing MEMBER listing_ NOTIFY printersChanged)
    Q_PROPERTY(int open READ open NOTIFY jobsChanged)
    Q_PROPERTY(int done READ done NOTIFY jobsChanged)
    Q_PROPERTY(QString problem READ problem NOTIFY jobsChanged)
    Q_PROPERTY(PrintTaskMonitorModel *monitor READ monitor CONSTANT)
    Q_PROPERTY(PrintRecordsModel *records READ records NOTIFY sectionChanged) // from its first showing on
    Q_PROPERTY(QuickReprintModel *numberReprint READ numberReprint CONSTANT)  // beside the queue
    Q_PROPERTY(QuickReprintModel *photoReprint READ photoReprint CONSTANT)    // beside the records
    Q_PROPERTY(PrintOptionsModel *options READ options CONSTANT)
    Q_PROPERTY(PrinterProfilesModel *profiles READ profiles CONSTANT)

public:
    // The page sees these as plain numbers: Queue is 0, Records 1, Settings 2. section_ starts
    // with Queue.
    enum Section { Queue, Records, Settings };
    Q_ENUM(Section)

    struct Booth {
        // Copying a Booth copies the desk and the latest print, but paper and events are
        // references and must outlive the model.
        PrintDesk desk;
        PaperLedger &paper;
        EventService &events;
        LatestPrint latestPrint;
    };
    PrintCentreViewModel(Booth booth, const PageHandle &page);

    QList<PrinterRow> printers() const { return printerRows(booth_.desk); }
    // Counted in the history at the moment of the call, so jobsChanged() has to follow a change
    // there.
    int open() const { return service_.history().history().openJobs(); }
    int done() const { return service_.history().history().doneJobs(); }
    QString problem() const { return problem_; } // why the jobs can't be read
    PrintTaskMonitorModel *monitor() { return &monitor_; }
    void setSection(int section);
    // Null until the records model is made; sectionChanged() announces the pointer too.
    PrintRecordsModel *records() { return records_.get(); }
    QuickReprintModel *numberReprint() { return &numberReprint_; }
    QuickReprintModel *photoReprint() { return &photoReprint_; }
    PrintOptionsModel *options() { return &options_; }
    PrinterProfilesModel *profiles() { return &profiles_; }

    Q_INVOKABLE void refreshPrinters();

signals:
    void sectionChanged();
    void printersChanged();
    void jobsChanged();

private:
    QCoro::Task<> refresh(bool asked);

    // Initialised before booth_, so its initialiser can't read booth_ yet.
    PrinterService &service_;
    const Booth booth_;
    PrintTaskMonitorModel monitor_;
    QuickReprintModel numberReprint_, photoReprint_;
    PrintOptionsModel options_;
    PrinterProfilesModel profiles_;
    std::unique_ptr<PrintRecordsModel> records_;
    QString problem_;
    int section_ = Queue;
    bool listing_ = false;
};
