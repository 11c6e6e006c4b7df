#pragma once

#include "core/navigator.h"

#include <QtQml/qqmlregistration.h>

// The workbench's ways to other pages: which of them exist, and the tap on one.
class QuickEntriesModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QStringList routes MEMBER routes_ CONSTANT)

public:
    QuickEntriesModel(Navigator &navigator, const QStringList &routes) : navigator_(navigator), routes_(routes) {}

    Q_INVOKABLE void open(const QString &route) { navigator_.openRoute(route); }

private:
    Navigator &navigator_;
    const QStringList routes_;
};
