#pragma once

#include "cloud/core/remote_booth.h"
#include "events/event_of_today.h"

#include <QImage>
#include <QtQml/qqmlregistration.h>

// The code on the welcome screen with which guests take the booth into their hands.
class PhoneCardModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool shown READ isShown NOTIFY changed)
    Q_PROPERTY(QVariant code READ code NOTIFY changed)      // null: there is none at the moment
    Q_PROPERTY(QString problem READ problem NOTIFY changed) // why

public:
    PhoneCardModel(const RemoteBooth &booth, const EventService &events, const EventOfToday &today);

    bool isShown() const { return isShown_; }
    QVariant code() const { return code_.isNull() ? QVariant() : QVariant(code_); }
    const QString &problem() const { return problem_; }

signals:
    void changed();

private:
    void update();

    const RemoteBooth &booth_;
    const EventOfToday &today_;
    bool isShown_ = false;
    QUrl link_;
    QImage code_;
    QString problem_;
};
