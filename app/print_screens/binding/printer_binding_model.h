#pragma once

#include "print_screens/profiles/printer_profile_editor_model.h"

// A profile that may print a template's photos.
struct BindingRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString details MEMBER details)
    Q_PROPERTY(QString status MEMBER status)
    Q_PROPERTY(bool exists MEMBER exists)
    Q_PROPERTY(bool canChange MEMBER canChange) // of its binding

public:
    QString id, name, details, status;
    bool exists = true, canChange = true;
};

// What PrinterBindingPanel shows and does: the printers that share a template's prints, in their order. The template's
// editor owns the list: it tells it by show(), and hears of each change by `edited`.
class PrinterBindingModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the template editor")
    Q_PROPERTY(QStringList bound READ bound NOTIFY changed) // ids of profiles
    Q_PROPERTY(QStringList saved READ saved NOTIFY changed)
    Q_PROPERTY(QList<BindingRow> boundRows READ boundRows NOTIFY changed)
    Q_PROPERTY(QList<BindingRow> allRows READ allRows NOTIFY changed)
    Q_PROPERTY(int boundPrinters READ boundPrinters NOTIFY changed)
    Q_PROPERTY(int savedPrinters READ savedPrinters NOTIFY changed)
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(PrinterProfileEditorModel *editor READ editor NOTIFY editorChanged) // while one is open

public:
    explicit PrinterBindingModel(const PrintDesk &booth);

    // The template's list, as edited and as new prints use it. `photoAspect` is its width divided by its height.
    void show(const QStringList &bound, const QStringList &saved, double photoAspect);

    const QStringList &bound() const { return bound_; }
    const QStringList &saved() const { return saved_; }
    QList<BindingRow> boundRows() const;
    QList<BindingRow> allRows() const;
    int boundPrinters() const { return printersOf(bound_); }
    int savedPrinters() const { return printersOf(saved_); }
    PrinterProfileEditorModel *editor() const { return editor_.get(); }

    Q_INVOKABLE void toggle(const QString &profileId);
    Q_INVOKABLE void move(int row, int step);
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void edit(const QString &profileId);
    Q_INVOKABLE void closeEditor();
    Q_INVOKABLE bool create(); // false if there is no printer yet

signals:
    void changed();
    void edited(const QStringList &bound);
    void editorChanged();

private:
    int printersOf(const QStringList &profileIds) const; // each counts once
    QString statusOf(const PrinterProfile &profile) const;
    bool isPrinterTaken(const PrinterProfile &profile) const; // by another bound profile
    QCoro::Task<> load();
    QCoro::Task<> createNow(PrinterInfo printer);

    const PrintDesk booth_;
    double photoAspect_ = 0;
    QStringList bound_, saved_;
    bool loading_ = true;
    std::unique_ptr<PrinterProfileEditorModel> editor_;
};
