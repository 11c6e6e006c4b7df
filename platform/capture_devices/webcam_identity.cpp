/*
 * Describes a webcam by the files of the USB device above its sysfs folder, and tells whether
 * video device nodes can be read.
 */
#include "platform/capture_devices/webcam_identity.h"

#include "base/files.h"

#include <QDir>
#include <algorithm>

CaptureDevice describeWebcam(const QString &name, const QString &place, const QString &sysfsPath) {
    CaptureDevice device{.name = name, .modelId = name};
    QDir folder(sysfsPath);
    // Climbs to the nearest folder with idVendor, which marks the USB device. If the root comes
    // first, manufacturer, serial number and port stay empty.
    while (!sysfsPath.isEmpty() && !folder.isRoot() && !folder.exists("idVendor"))
        folder.setPath(QFileInfo(folder.path()).path());
    if (folder.exists("idVendor")) {
        const auto read = [&](const char *file) {
            return QString::fromUtf8(readFile(folder.filePath(file))).trimmed();
        };
        device.manufacturer = read("manufacturer");
        device.serialNumber = read("serial");
        device.usbPort = folder.dirName();
    }
    // Many makers give all their webcams the same number, so the place belongs to it as well.
    device.uniqueId = QStringList{name, device.serialNumber, place}.join(' ').simplified();
    return device;
}

bool mayUseVideoDevices(const QString &folder) {
    // Device nodes are listed only with QDir::System.
    const auto nodes = QDir(folder).entryInfoList({"video*"}, QDir::System);
    return nodes.isEmpty() || std::ranges::any_of(nodes, &QFileInfo::isReadable);
}
