#pragma once

#include "base/async.h"

#include <QImage>
#include <QJsonValue>

// How phones get a JPEG; empty if there is none.
QString phoneText(const QByteArray &jpeg);

// A picture in the state that guests' phones get: a small JPEG, as text. It is made in a worker.
class PhonePicture : public QObject {
    Q_OBJECT

public:
    using Draw = std::function<QImage()>; // in a worker

    explicit PhonePicture(int longSide = 480) : longSide_(longSide) {}

    // Nothing is seen until the new one is ready.
    void show(const QImage &picture);
    // For a camera's pictures: the last one stays until then, and what comes meanwhile is left out.
    void showNext(Draw draw);

    QJsonValue text() const { return text_.isEmpty() ? QJsonValue() : QJsonValue(text_); }

private:
    QCoro::Task<> encode(qint64 source, Draw draw);

    const int longSide_;
    QString text_;
    qint64 wanted_ = 0; // tells one picture from the next; 0: none
    bool isEncoding_ = false;
};
