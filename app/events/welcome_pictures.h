#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>

// Pictures that hosts give to the booth's welcome page. Blocking: call it in a worker. Throws with a message for the
// operator.
struct WelcomePicture {
    QByteArray content;
    QSize size; // upright
};

WelcomePicture readWelcomePicture(const QString &path);

// Copies an event's background into the booth's folder, where the same picture lies once, and returns its path there.
QString keepWelcomeBackground(const QString &path, const QString &dataFolder);
