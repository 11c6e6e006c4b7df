#pragma once

#include "print_screens/print_desk.h"
#include "templates/template.h"

#include <QtQml/qqmlregistration.h>

// What TestPrintDialog shows and does: one copy of a template, on one of the printers that it is bound to. It belongs
// to no event and takes no photo number.
class TemplateTestPrintModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the template editor")
    Q_PROPERTY(QUrl picture MEMBER picture_ CONSTANT)
    Q_PROPERTY(QSizeF sizeMm MEMBER sizeMm_ CONSTANT)
    Q_PROPERTY(QStringList printers READ printers NOTIFY changed)
    Q_PROPERTY(int chosen MEMBER chosen_ NOTIFY changed)
    Q_PROPERTY(bool ready READ isReady NOTIFY changed) // the chosen printer can print now
    Q_PROPERTY(QString details READ details NOTIFY changed)

public:
    // `picture` is the composed test copy, an encoded file.
    TemplateTestPrintModel(const PrintDesk &desk, Template design, QString picture);

    // The profiles to choose from; none if the template is bound to none.
    QCoro::Task<> load();

    QStringList printers() const;
    bool isReady() const { return !bound_.isEmpty() && isReady(profile()); }
    bool isConfirmed() const { return confirmed_; } // `ended` follows
    QString details() const;

    Q_INVOKABLE void print(); // once

signals:
    void changed();
    void ended(const QString &message, bool printed); // for the message bar

private:
    QCoro::Task<QList<PrinterProfile>> boundPrinters() const;
    QCoro::Task<> printNow();
    bool isReady(const PrinterProfile &profile) const;
    const PrinterProfile &profile() const { return bound_[chosen_]; }

    const PrintDesk desk_;
    const Template design_;
    const QString file_;
    QUrl picture_;
    QSizeF sizeMm_;
    QList<PrinterProfile> bound_;
    int chosen_ = 0;
    bool confirmed_ = false;
};
