#pragma once

#include <QObject>
#include <QUrl>
#include <QtQml/qqmlregistration.h>
#include <memory>
#include <vector>

// Where a room's card stands on the settings page, from top to bottom.
enum class SettingsPlace {
    Language,
    ScreenLayout,
    Capture,
    Camera,
    PreviewDisplay,
    Print,
    Storage,
    CloudLive,
    System,
    Maintenance,
    About
};

// Where it stands on the workbench. Status tiles and quick starts get a common card around them.
namespace workbench {
Q_NAMESPACE
QML_NAMED_ELEMENT(WorkbenchPlace)

enum Place { CurrentEvent, Statistics, StatusTiles, QuickStart, RecentEvents, QuickEntries };
Q_ENUM_NS(Place)
} // namespace workbench
using WorkbenchPlace = workbench::Place;

// A card on a page of the console: a QML file, and the model that it gets.
struct ConsoleCard {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QUrl file MEMBER file)
    Q_PROPERTY(QObject *model MEMBER model)

public:
    QUrl file;
    QObject *model = nullptr; // null for a card that needs none
    int place = 0;
};

// The cards of one opened page. The rooms make them, each for its own subject.
class CardList : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<ConsoleCard> all MEMBER cards_ CONSTANT)

public:
    // Such as "ConsoleScreens/LanguageCard".
    void add(int place, const QString &card, std::unique_ptr<QObject> model);

    Q_INVOKABLE QList<ConsoleCard> at(int place) const;

private:
    QList<ConsoleCard> cards_;
    std::vector<std::unique_ptr<QObject>> models_;
};
