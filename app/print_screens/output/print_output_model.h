/*
 * Holds the state of a page that tries a printer: the picture, the real printers, the chosen index
 * and the outcome of the last run. The properties share one changed signal, so the page reads
 * everything again after each step.
 */
#pragma once

#include "core/navigator.h"
#include "print_screens/options/print_options_model.h"

#include <QPointer>

// What PrintOutputPage shows and does: it tries a printer with one copy of the latest guests' print.
class PrintOutputModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool loaded MEMBER loaded_ NOTIFY changed)
    Q_PROPERTY(QStringList printers READ printers NOTIFY changed)
    Q_PROPERTY(int printerIndex MEMBER printerIndex_ NOTIFY changed)
    Q_PROPERTY(QVariant picture READ picture NOTIFY changed) // a QImage
    Q_PROPERTY(bool hasPicture READ hasPicture NOTIFY changed)
    Q_PROPERTY(bool printing MEMBER printing_ NOTIFY changed)
    Q_PROPERTY(QString job MEMBER job_ NOTIFY changed) // once it is ordered
    Q_PROPERTY(QString error MEMBER error_ NOTIFY changed)

public:
    // The navigator is held by reference and must outlive the model.
    struct Booth {
        PrintDesk desk;
        Navigator &navigator;
        LatestPrint latestPrint;
        std::function<void(const QString &cue)> say; // to guests
    };
    explicit PrintOutputModel(Booth booth);

    QStringList printers() const;
    QVariant picture() const { return picture_; }
    // False until loading has ended, and afterwards if there was no print or its data could not be
    // decoded.
    bool hasPicture() const { return !picture_.isNull(); }

    Q_INVOKABLE void print();
    Q_INVOKABLE void shootAgain() { booth_.navigator.replaceRoute("/hardware-test"); }

signals:
    void changed();

private:
    // Static with a QPointer, as the model can be destroyed during a wait; self must be checked
    // after the last wait, before members are touched.
    static QCoro::Task<> load(QPointer<PrintOutputModel> self);
    static QCoro::Task<> printOn(QPointer<PrintOutputModel> self, PrinterInfo printer);

    const Booth booth_;
    QList<PrinterInfo> printers_; // real ones
    int printerIndex_ = 0;
    FinishedPrint print_;
    QImage picture_;
    bool loaded_ = false, printing_ = false;
    // printOn() replaces both together, so a failed run also wipes the job of an earlier one.
    QString job_, error_;
};
