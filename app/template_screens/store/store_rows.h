#pragma once

#include "template_screens/store/store_card.h"
#include "ui/steady_rows.h"

// The rows of a grid in the store, of up to three folders or templates each. Only those in sight are made, so whatever
// a card loads waits until somebody sees it.
class StoreRows : public SteadyRows {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the store")

public:
    static constexpr int columns = 3;
    enum Kind { Folders, Ungrouped, Templates }; // the second one is the bar above templates without a folder
    Q_ENUM(Kind)

    struct Row {
        Kind kind;
        QVariantList cells; // {series, name, count, previews} or StoreCard
        bool operator==(const Row &) const = default;
    };
    void show(const QList<Row> &rows);

    static QList<Row> rowsOf(Kind kind, const QVariantList &cells);

    int rowCount(const QModelIndex & = {}) const override { return int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override { return {{KindRole, "kind"}, {CellsRole, "cells"}}; }

private:
    enum Role { KindRole = Qt::UserRole, CellsRole };

    QList<Row> rows_;
};
