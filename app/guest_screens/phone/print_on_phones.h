#pragma once

#include "guest_screens/compose/compose_preview_model.h"
#include "guest_screens/phone/phone_picture.h"
#include "guest_screens/phone/phone_screens.h"

// Gives "uploadStatus" and "albumUrl" of the photos that were taken together.
using PhoneAlbum = std::function<QJsonObject(const PhotoGroup &group, bool isComposing)>;

// The page of the finished print as guests' phones see and steer it. When it is left, they go on seeing the result.
class PrintOnPhones : public QObject {
    Q_OBJECT

public:
    PrintOnPhones(RemoteBooth &booth, ComposePreviewModel &model, std::shared_ptr<GuestPrint> print,
                  const LocaleService &locale, PhoneAlbum album, PageHandle &page);

    static RemoteScreen screen(std::shared_ptr<PrintOnPhones> self);

private:
    bool isOurs() const { return booth_.isOpenFor(page_.arguments()[phoneSession].toString()); }
    bool isReady() const { return !model_.isComposing() && !model_.isSubmitting() && model_.error().isEmpty(); }
    void follow(); // notices each new result
    void leaveResult();
    QJsonObject state();
    QJsonArray frames() const;
    QJsonArray photos();
    static QCoro::Task<QString> perform(std::shared_ptr<PrintOnPhones> self, QJsonObject command);
    QString change(const QString &action, const QJsonObject &command);

    RemoteBooth &booth_;
    ComposePreviewModel &model_;
    const std::shared_ptr<GuestPrint> print_;
    const LocaleService &locale_;
    const PhoneAlbum album_;
    PageHandle &page_;
    const QString scope_ = newPhoneScope();
    std::tuple<bool, bool, qint64> seen_;
    int step_ = 0;
    PhonePicture picture_;
    std::vector<std::unique_ptr<PhonePicture>> photos_;
};
