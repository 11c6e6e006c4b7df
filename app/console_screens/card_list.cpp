#include "console_screens/card_list.h"

#include <QQmlEngine>

void CardList::add(const QString &card, std::unique_ptr<QObject> model) {
    QQmlEngine::setObjectOwnership(model.get(), QQmlEngine::CppOwnership);
    cards_ << ConsoleCard{QUrl("qrc:/qt/qml/Kiosk/" + card + ".qml"), model.get()};
    models_.push_back(std::move(model));
}
