/*
 * Lets the workbench open another page by its route, which goes to the navigator just as the page
 * gave it.
 */
#pragma once

#include "core/navigator.h"

#include <QtQml/qqmlregistration.h>

// The workbench's ways to other pages.
class QuickEntriesModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")

public:
    explicit QuickEntriesModel(Navigator &navigator) : navigator_(navigator) {}

    Q_INVOKABLE void open(const QString &route) { navigator_.openRoute(route); }

private:
    Navigator &navigator_;
};
