/*
 * Walks the window's item tree on a timer and writes the place of each visible, named item to a
 * file.
 */
#include "shell/item_map.h"

#include <QQuickItem>
#include <QSaveFile>
#include <QTimer>

namespace {

void list(const QQuickItem &item, QByteArray &lines) {
    // Leaves out the children too.
    if (!item.isVisible()) return;
    if (!item.objectName().isEmpty()) {
        // An unscaled item of 100 x 40 at 200, 300 on the screen gives "250 320".
        const QPoint centre = item.mapToGlobal(item.boundingRect().center()).toPoint();
        lines += QStringLiteral("%1 %2 %3\n").arg(item.objectName()).arg(centre.x()).arg(centre.y()).toUtf8();
    }
    for (const QQuickItem *child : item.childItems())
        list(*child, lines);
}

} // namespace

void keepItemMap(QQuickWindow &window) {
    const QString path = qEnvironmentVariable("KIOSK_ITEM_MAP");
    if (path.isEmpty()) return;
    auto *timer = new QTimer(&window);
    QObject::connect(timer, &QTimer::timeout, &window, [&window, path] {
        QByteArray lines;
        list(*window.contentItem(), lines);
        // The old file stays until commit() replaces it, so a reader never meets half a map.
        QSaveFile file(path);
        if (file.open(QIODevice::WriteOnly) && file.write(lines) == lines.size()) file.commit();
    });
    timer->start(100);
}
