#pragma once

#include <QByteArray>
#include <QFuture>
#include <QImage>
#include <memory>

// One photo of the set, as the guest keeps it.
struct SessionShot {
    QByteArray photo;            // whole, upright, as the guest saw it
    QByteArray retouched;        // empty until it is ready, and where nothing is to be retouched
    QFuture<QByteArray> retouch; // ends with the retouched photo or the same bytes; invalid if there is none
    QImage picture;              // for the screen; of the retouched photo when that is ready
    QImage plainPicture;         // the same without retouch, to compare
    QString taskId;              // follows the shot to the print and the cloud

    const QByteArray &best() const { return retouched.isEmpty() ? photo : retouched; }
};
using SessionShotPtr = std::shared_ptr<SessionShot>;
