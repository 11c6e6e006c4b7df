#pragma once

#include "cameras/core/camera_types.h"
#include "platform/http_client/http_client.h"

#include <QJsonObject>

// Talks to one Canon body at its address on the Wi-Fi. Whatever isn't the camera's own whole answer is a CameraError.
class CcapiClient {
public:
    // Codes of refusals, after which the camera has done nothing: it is at work, or it won't.
    static constexpr const char *busy = "DEVICE_BUSY", *refused = "CAMERA_REFUSED";

    CcapiClient(HttpClient &http, const QString &host, int port);

    const QUrl &address() const { return address_; }

    QCoro::Task<QJsonObject> read(QString path, std::chrono::milliseconds limit);
    QCoro::Task<QByteArray> readPicture(QString path, HttpRequest patience); // a whole JPEG
    QCoro::Task<> change(QByteArray method, QString path, QJsonObject wish);
    QCoro::Task<> changeWhenFree(QByteArray method, QString path, QJsonObject wish); // waits while it is at work

private:
    QCoro::Task<HttpAnswer> send(HttpRequest request, QString path);

    HttpClient &http_;
    const QUrl address_;
};
