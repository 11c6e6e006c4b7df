/*
 * Keeps the welcome screen's QR code in step with the booth's link and error and with today's
 * event, and signals only real changes.
 */
#include "guest_screens/phone/phone_card_model.h"

#include "pictures/qr_code.h"

PhoneCardModel::PhoneCardModel(const RemoteBooth &booth, const EventService &events, const EventOfToday &today)
    : booth_(booth), today_(today) {
    connect(&booth, &RemoteBooth::changed, this, &PhoneCardModel::update);
    connect(&events, &EventService::changed, this, &PhoneCardModel::update);
    connect(&events, &EventService::activeEventChanged, this, &PhoneCardModel::update);
    update();
}

// The booth tells each exchange with the server; mostly nothing has changed.
void PhoneCardModel::update() {
    const Event *event = today_.event();
    const bool isShown = event && event->welcome.remoteControlEnabled;
    const QUrl link = booth_.link();
    if (isShown == isShown_ && link == link_ && booth_.error() == problem_) return;
    isShown_ = isShown;
    problem_ = booth_.error();
    // Drawing the code is skipped when only the error or the visibility changed. An empty link
    // clears it, so code() gives null.
    if (std::exchange(link_, link) != link)
        code_ = link.isEmpty() ? QImage() : qrCode(link.toString(QUrl::FullyEncoded), QrStrength::Screen);
    emit changed();
}
