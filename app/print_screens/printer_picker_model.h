#pragma once

#include "print_screens/print_desk.h"
#include "printing/printer_choice.h"

#include <QtQml/qqmlregistration.h>

// One printer to pick, with what it would print with.
struct PickerEntry {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString details MEMBER details)

public:
    QString name, details;
};

// Asks the operator which printer to use, for photos whose template names none. Its page shows it in a PrinterPicker:
//     PrinterPicker { model: page.model.printerPicker }
class PrinterPickerModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(bool asking READ isAsking NOTIFY changed)
    Q_PROPERTY(QString message MEMBER message_ NOTIFY changed)
    Q_PROPERTY(QList<PickerEntry> entries READ entries NOTIFY changed)
    Q_PROPERTY(int chosen MEMBER chosen_ NOTIFY changed)

public:
    explicit PrinterPickerModel(const PrintDesk &desk) : desk_(desk) {}
    ~PrinterPickerModel() override { answer({}); }

    // The profile of the chosen printer; nothing if there was no choice, which the operator knows then. `message` is a
    // text's key.
    QCoro::Task<std::optional<PrinterProfile>> ask(QString message);

    bool isAsking() const { return answer_ != nullptr; }
    QList<PickerEntry> entries() const;

    Q_INVOKABLE void confirm() { answer(candidates_[chosen_].profile); }
    Q_INVOKABLE void cancel() { answer({}); }

signals:
    void changed();

private:
    using Answer = std::optional<PrinterProfile>;
    struct Candidate {
        PrinterInfo printer;
        PrinterProfile profile;
    };
    void answer(const Answer &profile);

    const PrintDesk desk_;
    QString message_;
    QList<Candidate> candidates_;
    int chosen_ = 0;
    std::unique_ptr<QPromise<Answer>> answer_; // while somebody is asked
};
