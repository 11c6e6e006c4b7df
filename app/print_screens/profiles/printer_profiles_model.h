/*
 * Declares a flat list model over printer profiles that also owns the editor of one of them. QML
 * reaches a profile by its id through the invokable methods, and the private coroutines hold the
 * work that has to wait for an answer. Rows, papers and editor have separate members, and three
 * signals tell QML which properties to read again.
 */
#pragma once

#include "print_screens/paper/paper_stock_model.h"
#include "print_screens/profiles/printer_profile_editor_model.h"

// What PrinterProfilesPanel shows and does: the profiles in the order in which they are kept, and the editor of one.
class PrinterProfilesModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the print centre")
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(QVariantList papers READ papers NOTIFY papersChanged)               // of each real printer
    Q_PROPERTY(PrinterProfileEditorModel *editor READ editor NOTIFY editorChanged) // while one is open

public:
    enum Role { ProfileId = Qt::UserRole, Name, Details, IsDefault };

    PrinterProfilesModel(const PrintDesk &booth, PaperLedger &paper);

    QVariantList papers() const;
    PrinterProfileEditorModel *editor() const { return editor_.get(); }

    Q_INVOKABLE void create();
    Q_INVOKABLE void edit(const QString &profileId);
    Q_INVOKABLE void closeEditor();
    Q_INVOKABLE void duplicate(const QString &profileId);
    Q_INVOKABLE void remove(const QString &profileId);
    Q_INVOKABLE void printTestPage(const QString &profileId);

    int rowCount(const QModelIndex & = {}) const override { return int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();
    void editorChanged();
    void papersChanged();

private:
    void show();
    void listPapers();
    QCoro::Task<> load();
    QCoro::Task<> createNow();
    // The id is taken by value, because a reference could dangle once the coroutine has suspended
    // and its caller has returned.
    QCoro::Task<> duplicateNow(QString profileId);
    QCoro::Task<> removeNow(QString profileId);
    QCoro::Task<> test(PrinterProfile profile);

    // A copy of the desk, whereas the paper ledger below is a reference and has to outlive this
    // model.
    const PrintDesk booth_;
    PaperLedger &paper_;
    std::vector<std::unique_ptr<PaperStockModel>> papers_;
    QList<PrinterProfile> rows_;
    bool loading_ = true;
    // Null while no editor is open; editor() lends the pointer and ownership stays here.
    std::unique_ptr<PrinterProfileEditorModel> editor_;
};
