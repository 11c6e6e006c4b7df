/*
 * Turns a QML file from the program's resources into an item that the caller owns, or into an
 * exception.
 */
#include "shell/qml_item.h"

std::unique_ptr<QQuickItem> makeItem(QQmlEngine &engine, const QString &file, const QVariantMap &properties) {
    QQmlComponent component(&engine, QUrl("qrc:/qt/qml/Kiosk/" + file + ".qml"));
    std::unique_ptr<QObject> made;
    if (component.isReady()) made.reset(component.createWithInitialProperties(properties)); // otherwise it crashes
    auto *item = qobject_cast<QQuickItem *>(made.get());
    if (!item) throw std::runtime_error(component.errorString().toStdString());
    // Let go only after the cast, so that an object that is no item is deleted when the throw
    // unwinds.
    made.release();
    return std::unique_ptr<QQuickItem>(item);
}
