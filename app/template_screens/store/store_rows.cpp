/*
 * Cuts a list of cells into rows of three and serves them to QML by kind and cells.
 */
#include "template_screens/store/store_rows.h"

// Cards that stay keep what they show. Other templates begin at the top.
void StoreRows::show(const QList<Row> &rows) {
    // With as many rows as before, the same kind and number of cells are enough for a match;
    // otherwise the contents have to be equal.
    change(rows_, rows, [isAsLong = rows.size() == rows_.size()](const Row &a, const Row &b) {
        return isAsLong ? a.kind == b.kind && a.cells.size() == b.cells.size() : a == b;
    });
}

QList<StoreRows::Row> StoreRows::rowsOf(Kind kind, const QVariantList &cells) {
    QList<Row> rows;
    // Five cells give rows of three and two; no cells give no row.
    for (qsizetype first = 0; first < cells.size(); first += columns)
        rows << Row{kind, cells.mid(first, columns)};
    return rows;
}

QVariant StoreRows::data(const QModelIndex &index, int role) const {
    const Row &row = rows_[index.row()];
    return role == KindRole ? QVariant(row.kind) : QVariant(row.cells);
}
