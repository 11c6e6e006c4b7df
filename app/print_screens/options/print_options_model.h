#pragma once

#include "printing/printer_profile_service.h"
#include "printing/printer_service.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// A printer as the pages show it.
struct PrinterRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString kind MEMBER kind)
    Q_PROPERTY(QString status MEMBER status)
    Q_PROPERTY(int condition MEMBER condition)

public:
    enum Condition { Resting, Ready, Busy, Failing };
    Q_ENUM(Condition)

    QString name, kind, status;
    int condition = Resting;

    bool operator==(const PrinterRow &) const = default;
};
QList<PrinterRow> printerRows(const QList<PrinterInfo> &printers);

// What PrintOptionsPanel shows and does: a printer and a profile to print with, and the printer's test page.
class PrintOptionsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the print centre")
    Q_PROPERTY(QList<PrinterRow> printers READ printers NOTIFY changed)
    Q_PROPERTY(int printerIndex READ printerIndex WRITE setPrinterIndex NOTIFY changed)
    Q_PROPERTY(QStringList profiles READ profiles NOTIFY changed)
    Q_PROPERTY(int profileIndex READ profileIndex WRITE setProfileIndex NOTIFY changed)
    Q_PROPERTY(int copies MEMBER copies_ NOTIFY changed)
    Q_PROPERTY(QString paperSize MEMBER paperSize_ NOTIFY changed)
    Q_PROPERTY(bool colorPrint MEMBER colorPrint_ NOTIFY changed)
    Q_PROPERTY(QString quality MEMBER quality_ NOTIFY changed)
    Q_PROPERTY(bool duplex MEMBER duplex_ NOTIFY changed)
    Q_PROPERTY(bool testing MEMBER testing_ NOTIFY changed)

public:
    PrintOptionsModel(PrinterService &service, PrinterProfileService &profiles, NoticeService &notices);

    QList<PrinterRow> printers() const { return printerRows(service_.printers().printers()); }
    int printerIndex() const;
    void setPrinterIndex(int index);
    QStringList profiles() const;
    int profileIndex() const;
    void setProfileIndex(int index);

    Q_INVOKABLE void printTestPage();

signals:
    void changed();

private:
    void keepChoices();
    QCoro::Task<> test(PrinterInfo printer);

    PrinterService &service_;
    PrinterProfileService &profiles_;
    NoticeService &notices_;
    QString printerId_, profileId_;
    int copies_ = 1;
    QString paperSize_ = "4x6", quality_ = "Normal";
    bool colorPrint_ = true, duplex_ = false, testing_ = false;
};
