#include "template_screens/store/store_rows.h"

// Cards that stay keep what they show.
void StoreRows::show(const QList<Row> &rows) {
    const bool sameRows =
        std::equal(rows.begin(), rows.end(), rows_.begin(), rows_.end(),
                   [](const Row &a, const Row &b) { return a.kind == b.kind && a.cells.size() == b.cells.size(); });
    if (!sameRows) {
        beginResetModel();
        rows_ = rows;
        return endResetModel();
    }
    for (int row = 0; row < rows.size(); ++row) {
        if (rows[row] == rows_[row]) continue;
        rows_[row] = rows[row];
        emit dataChanged(index(row), index(row));
    }
}

QList<StoreRows::Row> StoreRows::rowsOf(Kind kind, const QVariantList &cells) {
    QList<Row> rows;
    for (qsizetype first = 0; first < cells.size(); first += columns)
        rows << Row{kind, cells.mid(first, columns)};
    return rows;
}

QVariant StoreRows::data(const QModelIndex &index, int role) const {
    const Row &row = rows_[index.row()];
    return role == KindRole ? QVariant(row.kind) : QVariant(row.cells);
}
