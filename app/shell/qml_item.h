#pragma once

#include <QQmlEngine>
#include <QQuickItem>
#include <memory>

// Makes the item of a QML file, such as "EventScreens/EventListPage". Throws with what QML says is wrong.
std::unique_ptr<QQuickItem> makeItem(QQmlEngine &engine, const QString &file, const QVariantMap &properties);
