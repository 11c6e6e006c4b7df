#pragma once

#include <QByteArray>
#include <QImage>

// Turns what a camera delivers into what guests see: upright, and mirrored if the operator wants it so. All functions
// block: call them in a worker.

struct ShotView {
    int rotation = 0;    // degrees, from the way the camera is mounted; 0: as the photo says itself
    bool mirror = false; // left becomes right
};

// For the screen, at most `side` pixels long. Much faster than the photo itself. Throws if it can't be read.
QImage screenPicture(const QByteArray &jpeg, const ShotView &view, int side);

// The whole photo, without loss where its size allows that. Throws if it can't be read.
QByteArray guestPhoto(const QByteArray &jpeg, const ShotView &view);
