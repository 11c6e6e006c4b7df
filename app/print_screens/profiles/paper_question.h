#pragma once

#include "printing/printer_list.h"

// Asks a printer which paper a profile will print on. Only the latest question counts.
class PaperQuestion : public QObject {
    Q_OBJECT

public:
    explicit PaperQuestion(const PrinterList &printers) : printers_(printers) {}

    void ask(const PrinterProfile &profile);
    void forget(); // an answer that is still to come

    bool isAsking() const { return asking_; }
    const QString &problem() const { return problem_; } // with the last question

signals:
    void changed();
    void answered(const PrinterProfile &page);

private:
    QCoro::Task<> askNow(PrinterProfile profile);

    const PrinterList &printers_;
    QString problem_;
    bool asking_ = false;
    int question_ = 0;
};
