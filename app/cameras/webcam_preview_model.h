#pragma once

#include "cameras/live_view_model.h"

// The live picture of a webcam. Its session outlives the page. A webcam that was unplugged is opened again when it is
// back, and one whose picture broke off is tried until it shows one again.
class WebcamPreviewModel : public LiveViewModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool running READ isRunning NOTIFY changed)
    Q_PROPERTY(QString error READ error NOTIFY changed)

public:
    WebcamPreviewModel();

    bool isRunning() const { return session_ != nullptr; }
    QString error() const { return error_; }

    Q_INVOKABLE void restart();

signals:
    void changed();

protected:
    void attach() override;
    void detach() override;

private:
    static QCoro::Task<> open(UvcWebcamDriver *driver, QString cameraId, QPointer<WebcamPreviewModel> self);
    void use(const UvcWebcamDriver::Session &session);
    void fail(const QString &error);
    void endSession();

    UvcWebcamDriver *driver_ = nullptr;
    UvcWebcamDriver::Session session_;
    QString error_;
    bool brokeOff_ = false;
    QTimer retry_;
    int start_ = 0; // an older start's outcome is ignored
};
