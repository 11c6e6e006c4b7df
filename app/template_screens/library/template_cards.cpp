/*
 * Brings the shown cards up to date: a model reset if the ids or their order differ, otherwise
 * dataChanged for just the rows whose facts changed, so that views can keep the others.
 */
#include "template_screens/library/template_cards.h"

#include <algorithm>

void TemplateCards::show(const QList<TemplateCardFacts> &cards) {
    const bool sameRows = std::equal(cards.begin(), cards.end(), cards_.begin(), cards_.end(),
                                     [](const auto &a, const auto &b) { return a.id == b.id; });
    if (!sameRows) {
        beginResetModel();
        cards_ = cards;
        return endResetModel();
    }
    for (int row = 0; row < cards.size(); ++row) {
        if (cards[row] == cards_[row]) continue;
        cards_[row] = cards[row];
        emit dataChanged(index(row), index(row));
    }
}
