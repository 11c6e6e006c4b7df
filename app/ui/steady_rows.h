#pragma once

#include <QAbstractListModel>
#include <QtQml/qqmlregistration.h>

// The rows of a list that stays where people have moved it. What changes in one row redraws only that.
class SteadyRows : public QAbstractListModel {
    Q_OBJECT
    QML_ANONYMOUS

protected:
    template <class Row>
    void change(QList<Row> &rows, const QList<Row> &to) {
        change(rows, to, [](const Row &, const Row &) { return true; });
    }

    // Only while the same ones lead: others begin at the top.
    template <class Row, class IsSame>
    void change(QList<Row> &rows, const QList<Row> &to, const IsSame &isSame) {
        const int before = int(rows.size()), now = int(to.size()), both = std::min(before, now);
        if (!std::equal(to.begin(), to.begin() + both, rows.begin(), isSame)) {
            beginResetModel();
            rows = to;
            return endResetModel();
        }
        for (int row = 0; row < both; ++row) {
            if (to[row] == rows[row]) continue;
            rows[row] = to[row];
            emit dataChanged(index(row), index(row));
        }
        if (now < before) {
            beginRemoveRows({}, now, before - 1);
            rows = to;
            endRemoveRows();
        } else if (now > before) {
            beginInsertRows({}, before, now - 1);
            rows = to;
            endInsertRows();
        }
    }
};
