#pragma once

#include "ui/bright_preview_store.h"

#include <QElapsedTimer>
#include <QImage>
#include <QPointer>

// Decides how much brighter one camera's live picture is shown: it measures a frame every two seconds, beside the
// pages, while bright preview is on for that camera and it takes no photo.
class BrightPreviewMeter : public QObject {
    Q_OBJECT

public:
    explicit BrightPreviewMeter(BrightPreviewStore &store);

    void setCamera(const QString &cameraKey);
    void frameArrived(const QImage &picture, bool isBusy);
    double gain() const { return gain_; }

signals:
    void gainChanged();

private:
    void reset();
    void setGain(double gain);
    static QCoro::Task<> measure(QImage picture, QPointer<BrightPreviewMeter> self);

    BrightPreviewStore &store_;
    QString cameraKey_;
    double gain_ = 1;
    bool measuring_ = false;
    int generation_ = 0; // an older measurement is ignored
    QElapsedTimer last_;
};
