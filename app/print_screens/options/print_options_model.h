#pragma once

#include "print_screens/print_desk.h"
#include "printing/printer_choice.h"

#include <QtQml/qqmlregistration.h>

// A printer as the pages show it.
struct PrinterRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(bool isVirtual MEMBER isVirtual)
    Q_PROPERTY(QStringList tags MEMBER tags)
    Q_PROPERTY(QString status MEMBER status)
    Q_PROPERTY(QString hold MEMBER hold) // why it gets no job
    Q_PROPERTY(int condition MEMBER condition)

public:
    enum Condition { Resting, Ready, Busy, Failing };
    Q_ENUM(Condition)

    QString name, icon, status, hold;
    QStringList tags;
    bool isVirtual = false;
    int condition = Resting;

    bool operator==(const PrinterRow &) const = default;
};
QList<PrinterRow> printerRows(const PrintDesk &desk);

// A profile on the list from which one is chosen.
struct ProfileRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString details MEMBER details)

public:
    QString name, details;

    bool operator==(const ProfileRow &) const = default;
};

// The latest guests' print as it shall look on paper. Throws "no_print" when there is none.
using LatestPrint = std::function<QCoro::Task<FinishedPrint>()>;

// What PrintOptionsPanel shows and does: a printer and a profile to print the latest photo with, and the printer's test
// page. Choosing a printer chooses a profile of it, and the other way round.
class PrintOptionsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the print centre")
    Q_PROPERTY(QList<PrinterRow> printers READ printers NOTIFY changed)
    Q_PROPERTY(QString problem READ problem NOTIFY changed) // with the last look at the printers
    Q_PROPERTY(int printerIndex READ printerIndex WRITE setPrinterIndex NOTIFY changed)
    Q_PROPERTY(QList<ProfileRow> profiles READ profiles NOTIFY changed)
    Q_PROPERTY(int profileIndex READ profileIndex WRITE setProfileIndex NOTIFY changed)
    Q_PROPERTY(int copies MEMBER copies_ NOTIFY changed)
    Q_PROPERTY(QString paperSize MEMBER paperSize_ NOTIFY changed)
    Q_PROPERTY(bool colorPrint MEMBER colorPrint_ NOTIFY changed)
    Q_PROPERTY(QString quality MEMBER quality_ NOTIFY changed)
    Q_PROPERTY(bool duplex MEMBER duplex_ NOTIFY changed)
    Q_PROPERTY(bool testing MEMBER testing_ NOTIFY changed)
    Q_PROPERTY(bool submitting MEMBER submitting_ NOTIFY changed)

public:
    PrintOptionsModel(const PrintDesk &desk, LatestPrint latestPrint);

    QList<PrinterRow> printers() const { return printerRows(desk_); }
    QString problem() const;
    int printerIndex() const { return indexOf(printerId_); }
    void setPrinterIndex(int index);
    QList<ProfileRow> profiles() const;
    int profileIndex() const;
    void setProfileIndex(int index);

    Q_INVOKABLE void printTestPage();
    Q_INVOKABLE void printNow();

signals:
    void changed();

private:
    void keepChoices();
    int indexOf(const QString &printerId) const;
    bool suits(const PrinterProfile &profile) const; // the chosen printer
    void chooseProfile();
    QCoro::Task<> test(PrinterInfo printer);
    QCoro::Task<> print(PrinterProfile profile);

    const PrintDesk desk_;
    PrinterService &service_;
    PrinterProfileService &profiles_;
    NoticeService &notices_;
    const LatestPrint latestPrint_;
    QString printerId_, profileId_;
    int copies_ = 1;
    QString paperSize_ = "4x6", quality_ = "Normal";
    bool colorPrint_ = true, duplex_ = false, testing_ = false, submitting_ = false;
};
