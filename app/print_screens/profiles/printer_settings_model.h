#pragma once

#include "printing/printer_list.h"

#include <QAbstractListModel>
#include <QtQml/qqmlregistration.h>

// What PrinterSettingsDialog shows: everything that a printer's driver can be told, in the driver's own words and
// groups. The rows are the options of the chosen group. No two choices ever exclude each other.
class PrinterSettingsModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the profile editor")
    Q_PROPERTY(QString printerName MEMBER printerName_ CONSTANT)
    Q_PROPERTY(QStringList groups READ groups NOTIFY changed)
    Q_PROPERTY(int group MEMBER group_ WRITE setGroup NOTIFY changed)
    Q_PROPERTY(bool ready READ isReady NOTIFY changed)
    Q_PROPERTY(bool busy MEMBER busy_ NOTIFY changed)
    Q_PROPERTY(QString problem MEMBER problem_ NOTIFY changed)
    Q_PROPERTY(QString adjusted MEMBER adjusted_ NOTIFY changed) // options that the last choice has changed as well
    Q_PROPERTY(bool landscape READ isLandscape NOTIFY changed)
    Q_PROPERTY(QSizeF paper READ paper NOTIFY changed) // millimetres
    Q_PROPERTY(QString paperLimits READ paperLimits NOTIFY changed)
    Q_PROPERTY(bool paperIsTyped READ paperIsTyped NOTIFY changed)

public:
    enum Role { Name = Qt::UserRole, Label, Labels, Current };

    PrinterSettingsModel(PrinterList &printers, const PrinterInfo &printer, const QString &ticket);

    QStringList groups() const { return groups_; }
    void setGroup(int group);
    bool isReady() const { return !offer_.ticket.isEmpty(); }
    bool isLandscape() const { return offer_.paper.orientation == 4; }
    QSizeF paper() const { return {offer_.paper.widthMm, offer_.paper.heightMm}; }
    QString paperLimits() const;
    bool paperIsTyped() const { return offer_.paper.name.startsWith(customPrefix); }

    Q_INVOKABLE void choose(const QString &option, int choice);
    Q_INVOKABLE void typePaper(int side,
                               double millimetres); // 0: its width; counts from useTypedPaper() or accept() on
    Q_INVOKABLE void useTypedPaper();
    Q_INVOKABLE void setLandscape(bool landscape);
    Q_INVOKABLE void accept();

    int rowCount(const QModelIndex & = {}) const override { return int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();
    void accepted(const DriverOffer &offer);

private:
    static constexpr const char *customPrefix = "Custom."; // of a paper whose size is typed

    void change(const QString &option, const QString &choice);
    QCoro::Task<> acceptTyped();
    QSizeF within(const QSizeF &paper) const;
    QCoro::Task<> ask(QString ticket, QString option, QString choice);
    void show(const DriverOffer &offer, const QString &option);
    void fillRows();

    PrinterList &printers_;
    const QString printerId_, printerName_;
    DriverOffer offer_;
    std::optional<QSizeF> typed_;
    QStringList groups_;
    int group_ = 0;
    QList<DriverOption> rows_;
    bool busy_ = false;
    QString problem_, adjusted_;
};
