/*
 * Declares the model behind one printer's paper card. The figures are not stored here: the getters
 * go through stock() to the ledger, and the ledger's changed signal is passed on so the card reads
 * them again. Only the chosen kind of paper is state of its own.
 */
#pragma once

#include "print_screens/paper/ds620_model.h"
#include "printing/paper/paper_ledger.h"

#include <QtQml/qqmlregistration.h>

// What PaperStockCard shows and does: how much paper one printer has left.
class PaperStockModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the print centre")
    Q_PROPERTY(QString printerId MEMBER printerId_ CONSTANT)
    Q_PROPERTY(QString printerName MEMBER printerName_ CONSTANT)
    Q_PROPERTY(QStringList media READ media NOTIFY changed)
    Q_PROPERTY(QString chosen MEMBER chosen_ NOTIFY changed)
    Q_PROPERTY(int remaining READ remaining NOTIFY changed) // -1: nobody has counted yet
    Q_PROPERTY(int consumed READ consumed NOTIFY changed)
    Q_PROPERTY(int uncertain READ uncertain NOTIFY changed)
    Q_PROPERTY(QString source READ source NOTIFY changed)
    Q_PROPERTY(QString remark READ remark CONSTANT) // about this kind of printer; mostly none
    Q_PROPERTY(QString problem READ problem NOTIFY changed)

    Q_PROPERTY(Ds620Model *ds620 READ ds620 CONSTANT) // null for other printers

public:
    PaperStockModel(PaperLedger &ledger, const PrintDesk &desk, QString printerId, QString printerName);

    // An exact comparison, unlike media(), which ignores case.
    bool is(const QString &printerId) const { return printerId == printerId_; }
    QStringList media() const;
    // 0 means the paper has run out, -1 that no count exists, so the two must be kept apart.
    int remaining() const { return stock().remaining.value_or(-1); }
    int consumed() const { return stock().confirmedConsumed; }
    int uncertain() const { return stock().uncertainUnits; }
    QString source() const;
    QString remark() const;
    QString problem() const { return ledger_.problem(); }
    Ds620Model *ds620() const { return ds620_.get(); }

    Q_INVOKABLE bool canAdd(); // says why not
    Q_INVOKABLE void calibrate(const QString &media, int sheets);
    Q_INVOKABLE void add(const QString &media, int sheets);

signals:
    void changed();

private:
    // Returns a copy, so it stays valid when the ledger changes.
    PaperStock stock() const;
    QString sourceName(const PaperStock &stock) const;
    QCoro::Task<> save(QCoro::Task<> saving, QString done);

    // Not owned; the ledger must outlive this model.
    PaperLedger &ledger_;
    const PrintDesk desk_;
    const QString printerId_, printerName_;
    // Part of the key for the ledger, so writing it switches all the figures at once.
    QString chosen_;
    // Set in the constructor or not at all, which is what lets the property be CONSTANT.
    std::unique_ptr<Ds620Model> ds620_;
};
