#pragma once

#include "print_screens/print_desk.h"
#include "printing/printed_photo.h"

#include <QAbstractListModel>
#include <QtQml/qqmlregistration.h>

// Finds a printed photo by what stands on it, among all that were ever printed, and orders more copies. They print from
// the stored picture, with the printer and the settings of the first print.
class QuickReprintModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(QString query MEMBER query_ WRITE setQuery NOTIFY changed)
    Q_PROPERTY(QString event MEMBER event_ WRITE setEvent NOTIFY changed)                // its id; empty: all
    Q_PROPERTY(bool numbersOnly MEMBER numbersOnly_ WRITE setNumbersOnly NOTIFY changed) // no search without a number
    Q_PROPERTY(int copies MEMBER copies_ WRITE setCopies NOTIFY changed)
    Q_PROPERTY(QString photo MEMBER photo_ WRITE setPhoto NOTIFY changed) // its record: meant while there is no query
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(bool hasMore MEMBER hasMore_ NOTIFY changed)
    Q_PROPERTY(bool submitting READ isSubmitting NOTIFY changed)

public:
    enum Role { Photo = Qt::UserRole, Number, EventName, TemplateName, Label, Printer, Total, Thumbnail, Readiness };
    enum State { Ready, Submitting, Missing, Elsewhere }; // the last two have no stored picture on this machine
    Q_ENUM(State)

    // Guests see no photos of events that `isHidden`.
    using IsHidden = std::function<bool(const QString &eventId)>;
    explicit QuickReprintModel(
        const PrintDesk &desk, IsHidden isHidden = [](const QString &) { return false; })
        : desk_(desk), service_(desk.service), isHidden_(std::move(isHidden)) {}

    void setQuery(const QString &query);
    void setPhoto(const QString &recordKey);
    void setEvent(const QString &eventId);
    void setNumbersOnly(bool numbersOnly);
    void setCopies(int copies);
    int count() const { return int(rows_.size()); }
    bool isSubmitting() const { return !submitting_.isEmpty(); }

    Q_INVOKABLE void open(); // reads the records as they are now
    Q_INVOKABLE void reprint(int row);
    Q_INVOKABLE bool isReady(int row) const; // its stored picture is still there
    Q_INVOKABLE QString recordOf(int row) const;
    Q_INVOKABLE QString label(int row) const { return data(index(row), Label).toString(); }

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();

private:
    using Photos = std::vector<PrintedPhoto>;

    QCoro::Task<> load();
    QCoro::Task<> order(PrintJobRef source, QString photo);
    void search();
    State stateOf(const PrintedPhoto &photo) const;

    const PrintDesk desk_;
    PrinterService &service_;
    const IsHidden isHidden_;
    QString query_, event_, photo_;
    bool numbersOnly_ = false, hasMore_ = false;
    int copies_ = 1;
    std::shared_ptr<const Photos> photos_ = std::make_shared<Photos>();
    std::vector<PrintedPhoto> chosen_; // the one of photo_
    std::vector<const PrintedPhoto *> rows_;
    QSet<QString> submitting_; // the photos' keys
    int loading_ = 0;          // the latest one wins
};
