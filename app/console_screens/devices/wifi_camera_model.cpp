/*
 * Checks the typed address and port, has the driver add the camera and turns the outcome into a
 * status text. add() refuses bad input before it sets connecting_, then addNow() waits for the
 * driver. The flag is cleared there or, after an exception, in the handler in add().
 */
#include "console_screens/devices/wifi_camera_model.h"

WifiCameraModel::WifiCameraModel(CanonCcapiDriver &cameras, const LocaleService &locale)
    : cameras_(cameras), locale_(locale) {}

void WifiCameraModel::say(Outcome outcome, const char *key, const QVariantMap &values) {
    outcome_ = outcome;
    status_ = locale_.text(key, values);
    emit changed();
}

void WifiCameraModel::add(const QString &address, const QString &port) {
    if (connecting_) return;
    bool isNumber = false;
    const int number = port.trimmed().toInt(&isNumber);
    // Empty text fails in toInt(), while 0 and 65536 are numbers but lie outside the range of
    // ports.
    if (!isNumber || number < 1 || number > 65535) return say(Failed, "wifi_camera_bad_port");
    const QString host = address.trimmed();
    if (host.isEmpty()) return say(Failed, "wifi_camera_no_address");
    connecting_ = true;
    say(None, "wifi_camera_trying", {{"address", host}, {"port", number}});
    async::detach(this, addNow(&cameras_, host, number, this), [this](const Problem &) {
        connecting_ = false;
        say(Failed, "wifi_camera_failed");
    });
}

QCoro::Task<> WifiCameraModel::addNow(CanonCcapiDriver *cameras, QString address, int port,
                                      QPointer<WifiCameraModel> self) {
    auto adding = cameras->add(address, port);
    const bool isThere = co_await adding;
    if (!self) co_return;
    // Cleared before say(), so that its changed() shows the outcome and the idle form together.
    self->connecting_ = false;
    self->say(isThere ? Added : Failed, isThere ? "wifi_camera_added" : "wifi_camera_silent");
    if (isThere) emit self->added();
}
