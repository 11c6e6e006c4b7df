#pragma once

#include "base/chain.h"
#include "looks/filter.h"
#include "looks/imported_filter.h"

#include <QObject>

// The filters that the operator has brought in: each file as it came, and a list of them with their matrices. Tables
// are read when one is chosen, and the few used last are kept.
class CustomFilters : public QObject {
    Q_OBJECT

public:
    explicit CustomFilters(QString folder) : folder_(std::move(folder)) {}

    // Never throws: a damaged list is set aside, and logged.
    QCoro::Task<> load();

    const QList<Filter> &filters() const { return filters_; }

    // Its id. When it throws, nothing has changed.
    QCoro::Task<QString> import(QString file, QString name);
    QCoro::Task<> remove(QString id);

    // Reads the table of a filter that is about to be used. Without a table, or when its file can't be used any more,
    // the filter works by its matrix; the log says so, once.
    QCoro::Task<> prepare(QString id);
    const ColorTable *table(const QString &id) const;

    // The file as it was brought in. Throws if it is gone.
    QCoro::Task<QByteArray> source(QString id) const;
    static QString endingOf(const Filter &filter);

signals:
    void changed();

private:
    struct Entry {
        Filter filter;
        bool isHald = false, hasTable = false;
    };
    QString path(const Filter &filter) const { return folder_ + "/" + filter.id + "." + endingOf(filter); }
    static QList<Entry> readList(const QString &folder);
    QCoro::Task<> prepareNow(QString id);
    QCoro::Task<QString> importNow(QString file, QString name);
    QCoro::Task<> removeNow(QString id);
    QCoro::Task<> save(QList<Entry> entries);
    void use(QList<Entry> entries);
    void keepTable(const QString &id, const ColorTable &table);

    const QString folder_;
    QList<Entry> entries_;
    QList<Filter> filters_; // of the entries
    QList<std::pair<QString, ColorTable>> tables_;
    QSet<QString> unreadable_; // their files
    async::Chain changes_, readings_;
};
