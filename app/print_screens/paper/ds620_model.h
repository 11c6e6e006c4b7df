#pragma once

#include "print_screens/print_desk.h"
#include "printing/paper/paper_ledger.h"

#include <QtQml/qqmlregistration.h>

// What the paper card of a DS620 can do beside counting: the printer tells its paper itself, and goes on after somebody
// has looked at a panorama in doubt.
class Ds620Model : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the paper card's model")
    Q_PROPERTY(QString doubt READ doubt NOTIFY changed) // why it is held; empty if it isn't
    Q_PROPERTY(bool reading MEMBER reading_ NOTIFY changed)
    Q_PROPERTY(bool resuming MEMBER resuming_ NOTIFY changed)

public:
    Ds620Model(PaperLedger &ledger, const PrintDesk &desk, QString printerId, QString printerName);

    QString doubt() const { return desk_.service.doubtOf(printerId_); }

    Q_INVOKABLE void readPaper(bool asked); // else nobody hears of a failure
    Q_INVOKABLE void resume();

signals:
    void changed();
    void paperRead(const QString &media);

private:
    QCoro::Task<> readNow(bool asked);
    QCoro::Task<> resumeNow();

    PaperLedger &ledger_;
    const PrintDesk desk_;
    const QString printerId_, printerName_;
    bool reading_ = false, resuming_ = false;
};

// A panorama profile's mode, as lists show it; empty for ordinary profiles.
QString panoramaName(const PrintDesk &desk, const PrinterProfile &profile);
