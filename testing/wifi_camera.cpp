#include "testing/wifi_camera.h"

#include <QCoreApplication>

WifiCamera::WifiCamera(const QString &photoFolder, const QString &kind)
    : scheme_(kind == "canon-wifi" ? "ccapi" : kind) {
    program_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    program_.start(QCoreApplication::applicationDirPath() + "/fake_wifi_cameras", {kind, photoFolder});
    port_ = readLine().trimmed().split(' ').last().toInt();
    if (port_ == 0) qFatal("the Wi-Fi camera does not start");
}

WifiCamera::~WifiCamera() {
    program_.closeWriteChannel(); // it ends with that
    program_.waitForFinished();
}

QByteArray WifiCamera::readLine() {
    while (!program_.canReadLine() && program_.waitForReadyRead(-1)) {
    }
    return program_.readLine();
}

void WifiCamera::goWrong(const QString &how) {
    program_.write(how.toUtf8() + '\n');
    QByteArray answer;
    while ((answer = readLine()).startsWith("shot"))
        ++shots_;
    if (answer != "heard\n") qFatal("the Wi-Fi camera does not understand \"%s\"", qPrintable(how));
}

int WifiCamera::shots() {
    program_.waitForReadyRead(0); // it tells of a shot before it answers
    while (program_.canReadLine())
        if (program_.readLine().startsWith("shot")) ++shots_;
    return shots_;
}
