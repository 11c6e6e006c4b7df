#pragma once

#include "printing/print_job.h"

#include <map>

// What is known of one kind of paper in one printer, in units: a sheet, or one of the parts that a panorama needs.
struct PaperStock {
    QString printerId, media; // such as "4x6"
    QString printerName;
    std::optional<int> remaining; // unknown until somebody has counted
    int confirmedConsumed = 0, uncertainUnits = 0;
    std::optional<int> deviceCounterL;
    QString source = "manual"; // where `remaining` came from
    QDateTime lastCalibratedAt;

    static PaperStock fromJson(const QJsonObject &object);
    QJsonObject toJson() const;
};

QString mediaOf(const PrinterProfile &profile); // the paper that a print is counted on

// The count of all papers, with what each print record has contributed: so none is counted twice. A change is an object
// that sets what is new; applied twice it gives the same.
class PaperBook {
public:
    const std::map<QString, PaperStock> &stocks() const { return stocks_; }
    const PaperStock *find(const QString &printerId, const QString &media) const;

    std::optional<QJsonObject> booking(const std::vector<PrintJobRef> &jobs) const; // nothing if all are booked

    // Throw if that makes no sense.
    QJsonObject calibration(PaperStock stock, int remaining, const QDateTime &now) const;
    QJsonObject addition(PaperStock stock, int added, const QDateTime &now) const;

    // Printers that get no job, with the reason: a panorama may lie half printed in the tray, and nobody has looked
    // yet.
    const QJsonObject &held() const { return held_; }
    QString holdOf(const QString &printerId) const { return held_[keyOf(printerId)].toString(); }
    static QJsonObject review(const QString &printerId, const QDateTime &now); // somebody has

    void apply(const QJsonObject &change);

    static std::optional<PaperBook> fromJson(const QByteArray &file);
    QByteArray toJson() const;

private:
    struct Outcome {
        QString stock;
        int confirmed = 0, uncertain = 0;
        bool operator==(const Outcome &) const = default;
    };
    static QString keyOf(const QString &printerId);
    static QString keyOf(const QString &printerId, const QString &media);
    static std::optional<Outcome> outcomeOf(const PrintJob &job, const QString &bookedOn);
    void put(const PaperStock &stock) { stocks_[keyOf(stock.printerId, stock.media)] = stock; }
    void putOutcomes(const QJsonObject &outcomes);

    std::map<QString, PaperStock> stocks_;
    QHash<QString, Outcome> outcomes_; // by record key
    QJsonObject held_, reviewed_;      // by printer: the reason; the time of the last look
};
