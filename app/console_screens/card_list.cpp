/*
 * Keeps the cards of a page together with their models, and picks them out by place in the order
 * they were added.
 */
#include "console_screens/card_list.h"

#include <QQmlEngine>

void CardList::add(int place, const QString &card, std::unique_ptr<QObject> model) {
    // models_ owns the model, so the QML engine must not delete it too.
    if (model) QQmlEngine::setObjectOwnership(model.get(), QQmlEngine::CppOwnership);
    cards_ << ConsoleCard{QUrl("qrc:/qt/qml/Kiosk/" + card + ".qml"), model.get(), place};
    models_.push_back(std::move(model));
}

QList<ConsoleCard> CardList::at(int place) const {
    QList<ConsoleCard> cards = cards_;
    cards.removeIf([place](const ConsoleCard &card) { return card.place != place; });
    return cards;
}
