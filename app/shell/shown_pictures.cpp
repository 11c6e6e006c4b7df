/*
 * Walks the item tree and estimates what its decoded pictures take in memory. One set of files is
 * shared by the whole walk.
 */
#include "shell/shown_pictures.h"

#include "ui/picture_view.h"

#include <QSet>
#include <QUrl>

namespace {

void add(const QQuickItem &item, QSet<QUrl> &files, StabilityMonitor::Pictures &pictures) {
    qint64 bytes = 0;
    if (const auto *view = qobject_cast<const PictureView *>(&item)) {
        bytes = view->picture().value<QImage>().sizeInBytes();
    } else if (item.inherits("QQuickImageBase")) { // one file is decoded once for all of them
        const QUrl file = item.property("source").toUrl();
        // Four bytes a pixel: 1920 by 1080 makes 8,294,400. A file met before leaves 0 bytes and
        // isn't counted again, nor is an image without a size.
        if (!files.contains(file)) bytes = qint64(item.implicitWidth()) * qint64(item.implicitHeight()) * 4;
        files << file;
    }
    if (bytes > 0) {
        ++pictures.count;
        pictures.bytes += bytes;
    }
    for (const QQuickItem *child : item.childItems())
        add(*child, files, pictures);
}

} // namespace

StabilityMonitor::Pictures picturesBelow(const QQuickItem &item) {
    StabilityMonitor::Pictures pictures;
    QSet<QUrl> files;
    add(item, files, pictures);
    return pictures;
}
