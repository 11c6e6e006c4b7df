#pragma once

#include "cameras/live_view_model.h"

// The live picture of a camera that sends frames, and what to tell while there is none.
class EvfPreviewModel : public LiveViewModel {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool loading READ isLoading NOTIFY changed)
    Q_PROPERTY(QString error READ error NOTIFY changed)
    Q_PROPERTY(bool unsupported READ isUnsupported NOTIFY changed) // the camera can't show one, but shoots
    Q_PROPERTY(bool recovering READ isRecovering NOTIFY changed)

public:
    ~EvfPreviewModel() override { EvfPreviewModel::detach(); }

    bool isLoading() const { return preview_ && preview_->isLoading(); }
    QString error() const { return preview_ ? preview_->error() : QString(); }
    bool isUnsupported() const { return preview_ && preview_->isUnsupported(); }
    bool isRecovering() const { return preview_ && preview_->isStale(); }

    // The place that the picture has on the page.
    Q_INVOKABLE void setBox(double width, double height, bool fills, double pixelRatio);

signals:
    void changed();

protected:
    void attach() override;
    void detach() override;

private:
    void updateWidth();

    DriverPreview *preview_ = nullptr;
    QSizeF box_;
    bool fills_ = true;
    double pixelRatio_ = 1;
};

// How many pixels wide frames are needed to fill a box.
int neededFrameWidth(QSizeF box, bool fills, double pixelRatio, QSize frame);
