#pragma once

#include <QObject>
#include <QUrl>
#include <QtQml/qqmlregistration.h>
#include <memory>
#include <vector>

// A card on a page of the console: a QML file, and the model that it gets.
struct ConsoleCard {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QUrl file MEMBER file)
    Q_PROPERTY(QObject *model MEMBER model)

public:
    QUrl file;
    QObject *model = nullptr;
};

// The cards of one opened page. The rooms make them, each for its own subject.
class CardList : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<ConsoleCard> cards MEMBER cards_ CONSTANT)

public:
    // Such as "ConsoleScreens/LanguageCard".
    void add(const QString &card, std::unique_ptr<QObject> model);

private:
    QList<ConsoleCard> cards_;
    std::vector<std::unique_ptr<QObject>> models_;
};
