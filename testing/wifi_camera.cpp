/*
 * Runs the scripted camera as a child process, talking with it line by line over its standard
 * input and output, and keeps the record of which photo reached which shot. The child's first line
 * gives the port; later, goWrong() sends an order and reads up to its answer. Lines starting with
 * "shot" can come in between, so goWrong() and shots() add them to the same counter. PhotosOfShots
 * writes numbered pictures for the camera, notes what add() and addLate() report, and compares the
 * two in problem().
 */
#include "testing/wifi_camera.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QFile>
#include <QImage>

WifiCamera::WifiCamera(const QString &photoFolder, const QString &kind)
    : scheme_(kind == "canon-wifi" ? "ccapi" : kind) {
    program_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    program_.start(QCoreApplication::applicationDirPath() + "/fake_wifi_cameras", {kind, photoFolder});
    // The port is the last word of the first line. An empty line or a word that is no number gives
    // 0, which ends the program below.
    port_ = readLine().trimmed().split(' ').last().toInt();
    if (port_ == 0) qFatal("the Wi-Fi camera does not start");
}

WifiCamera::~WifiCamera() {
    program_.closeWriteChannel(); // it ends with that
    program_.waitForFinished();
}

QByteArray WifiCamera::readLine() {
    // Waits without a limit; once the child has ended, the wait fails and the caller gets what is
    // left, perhaps nothing.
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

PhotosOfShots::PhotosOfShots() {
    for (int number = 0; number < count; ++number) {
        QImage picture(300, 200, QImage::Format_RGB32);
        picture.fill(QColor::fromHsv(number * 360 / count, 255, 255));
        QBuffer bytes;
        picture.save(&bytes, "JPG");
        photos_ << bytes.data();
        QFile file(folder_.filePath(QString("%1.jpg").arg(number, 2, 10, QChar('0'))));
        if (!file.open(QFile::WriteOnly) || file.write(bytes.data()) < 0) qFatal("no place for photos");
    }
}

void PhotosOfShots::add(const QString &shotId, int fired, const QByteArray &photo) {
    if (fired > 1) problems_ << shotId + " fired several times";
    if (fired > 0) shots_ << shotId;
    if (!photo.isEmpty()) addLate(shotId, photo);
}

void PhotosOfShots::addLate(const QString &shotId, const QByteArray &photo) {
    if (given_.contains(shotId)) problems_ << shotId + " got two photos";
    given_[shotId] = photo;
}

QString PhotosOfShots::problem(bool mayMiss) const {
    QStringList problems = problems_;
    for (qsizetype i = 0; i < shots_.size(); ++i) {
        const QByteArray photo = given_.value(shots_[i]);
        if (photo.isEmpty() && !mayMiss) problems << shots_[i] + " has no photo";
        // The photos start again after 40 shots: the shot at index 41 must have photo 1. A photo
        // that is none of ours is reported as -1.
        if (!photo.isEmpty() && photo != photos_[i % count])
            problems << QString("%1 got photo %2, not %3").arg(shots_[i]).arg(photos_.indexOf(photo)).arg(i % count);
    }
    if (given_.size() > shots_.size()) problems << "photos without a shot";
    return problems.join("; ");
}
