#pragma once

#include <QByteArray>
#include <QFuture>
#include <QImage>
#include <memory>

// One photo of the set, as the guest keeps it.
struct SessionShot {
    QByteArray photo;            // whole, upright, as the guest saw it
    QFuture<QByteArray> retouch; // ends with the retouched photo or the same bytes; invalid if there is none
    QImage picture;              // for the screen; of the retouched photo when that is ready
    QImage plainPicture;         // the same without retouch, to compare
    QString taskId;              // follows the shot to the print and the cloud
    bool isSaved = false;        // as it was taken
    bool isReplaced = false;     // by another photo, which has its number now

    QByteArray best() const { return retouch.isValid() && retouch.isFinished() ? retouch.result() : photo; }
};
using SessionShotPtr = std::shared_ptr<SessionShot>;
