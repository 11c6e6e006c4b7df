#pragma once

#include "beauty/beauty_service.h"
#include "beauty/beauty_settings.h"
#include "printing/printer_choice.h"

#include <QObject>

// What the latest guest leaves for the operator: the photos and the print, until the next guest begins, and the colours
// that the operator has chosen for printing them once more. They are the print's only: the guests' own look stays.
class FilterPageState : public QObject {
    Q_OBJECT

public:
    explicit FilterPageState(const BeautySettings &settings);

    void begin(const EventManifest &event); // the next guest
    void setGroup(const QList<QByteArray> &photos, const FinishedPrint &print);
    void choose(const QString &filterId, double strength);

    const QList<QByteArray> &photos() const { return photos_; }
    const FinishedPrint &print() const { return print_; } // as the guest had it; without a picture: there is none
    const QString &filterId() const { return filterId_; }
    double strength() const { return strength_; }
    PhotoLook look() const; // colours only

    // The print with the chosen colours, or the first photo where there is no print. Throws when there is neither.
    QCoro::Task<FinishedPrint> colouredPrint() const;

signals:
    void changed();

private:
    const BeautySettings &settings_;
    EventManifest event_;
    QList<QByteArray> photos_;
    FinishedPrint print_;
    QString filterId_ = noFilter;
    double strength_ = 1;
};
