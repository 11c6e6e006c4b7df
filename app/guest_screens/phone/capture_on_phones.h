/*
 * Lets the phones of one booth session watch and steer a capture page; screen() hands out the
 * object's three entries, and everything else stays private, called from them or from the model's
 * signals.
 */
#pragma once

#include "core/locale_service.h"
#include "guest_screens/capture_screen_model.h"
#include "guest_screens/phone/phone_picture.h"
#include "guest_screens/phone/phone_screens.h"

#include <QElapsedTimer>

// The capture page as guests' phones see and steer it.
class CaptureOnPhones : public QObject {
    Q_OBJECT

public:
    // All but the template arguments are held by reference and must outlive the object.
    CaptureOnPhones(RemoteBooth &booth, CaptureScreenModel &model, const LocaleService &locale, Navigator &navigator,
                    QVariantMap templateArguments, PageHandle &page);

    static RemoteScreen screen(std::shared_ptr<CaptureOnPhones> self);

private:
    // state() uses the value as an index into its names, so both keep the same order.
    enum class Phase { Ready, Capturing, Review };

    bool isOurs() const { return booth_.isOpenFor(page_.arguments()[phoneSession].toString()); }
    Phase phase() const;
    void follow(); // notices each new step
    void followCamera();
    QCoro::Task<> showWebcam();
    void showLive(const PhonePicture::Draw &draw);
    QJsonObject state();
    QString message() const;
    QString perform(const QJsonObject &command);

    RemoteBooth &booth_;
    CaptureScreenModel &model_;
    const LocaleService &locale_;
    Navigator &navigator_;
    const QVariantMap templateArguments_;
    PageHandle &page_;
    const QString scope_ = newPhoneScope();
    std::tuple<Phase, int, QString> seen_;
    int step_ = 0;
    int countdown_ = 0;
    QElapsedTimer sinceTick_, sinceFrame_;
    PhonePicture live_, reviewed_;
};
