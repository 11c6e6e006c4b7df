/*
 * Holds the cards of the settings page, hands them to QML, and takes the operator back to the
 * start page.
 */
#pragma once

#include "console_screens/card_list.h"
#include "core/navigator.h"

// The settings page: the rooms' cards, each with a model of its own.
class SettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(CardList *cards READ cards CONSTANT)
    Q_PROPERTY(QString version READ version CONSTANT)

public:
    SettingsModel(Navigator &navigator, std::unique_ptr<CardList> cards)
        : navigator_(navigator), cards_(std::move(cards)) {}

    CardList *cards() const { return cards_.get(); }
    QString version() const;
    Q_INVOKABLE void back() { navigator_.replaceRoute(Navigator::startPage); }

private:
    Navigator &navigator_;
    // Owned here; cards() lends a bare pointer that is good only while this model lives.
    const std::unique_ptr<CardList> cards_;
};
