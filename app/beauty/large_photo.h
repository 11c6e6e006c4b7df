#pragma once

#include "beauty/beauty_service.h"
#include "beauty/beauty_settings.h"
#include "ui/picture_view.h"

#include <QPointer>
#include <QtQml/qqmlregistration.h>

// The whole photo as it was taken and with its look, as long as somebody looks at it closely.
class LargePhoto : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QVariant original READ shownOriginal NOTIFY changed) // a QImage; nothing while there is none
    Q_PROPERTY(QVariant result READ shownResult NOTIFY changed)
    Q_PROPERTY(QString state READ state NOTIFY changed) // the key of a text

public:
    LargePhoto(BeautyService &beauty, const BeautySettings &settings, std::function<QByteArray()> photo)
        : beauty_(beauty), settings_(settings), photo_(std::move(photo)) {}

    QVariant shownOriginal() const { return pictureOrNothing(original()); }
    QVariant shownResult() const { return pictureOrNothing(result()); }
    QImage original() const { return original_; }
    QImage result() const { return result_; }
    QString state() const { return state_; }

    Q_INVOKABLE void make(bool withLook);
    Q_INVOKABLE void drop();

signals:
    void changed();

private:
    static QCoro::Task<> makeNow(QPointer<LargePhoto> self, QByteArray photo, int request, bool withLook);

    BeautyService &beauty_;
    const BeautySettings &settings_;
    const std::function<QByteArray()> photo_;
    QImage original_, result_;
    QString state_;
    int request_ = 0;
};
