#pragma once

#include "platform/ptp_usb/ptp_container.h"

// How the commands of a session are numbered and how it is left, on every road to a camera. Strict ones refuse any
// other way.
class PtpSessionRule {
public:
    PtpSessionRule() = default;
    // Some of Canon's bodies refuse everything after CloseSession until their cable is pulled. They are only released,
    // and whoever comes next takes their session as it is.
    PtpSessionRule(uint16_t usbVendor, uint16_t usbProduct);

    bool isOpen() const { return isOpen_; }
    bool mayBeClosed() const { return mayBeClosed_; } // with CloseSession
    uint32_t nextTransaction() { return isOpen_ ? ++latest_ : 0; }
    uint32_t latestTransaction() const { return latest_; }

    bool opens(uint16_t answer); // to OpenSession: whether there is a session now
    void takeOver();             // one that somebody else has left open
    void leave();

private:
    bool mayBeClosed_ = true;
    bool isOpen_ = false;
    uint32_t latest_ = 0;
};
