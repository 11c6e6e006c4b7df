#include "platform/ptp_usb/ptp_session_rule.h"

#include <algorithm>

PtpSessionRule::PtpSessionRule(uint16_t usbVendor, uint16_t usbProduct) {
    constexpr uint16_t canon = 0x04A9;
    // The EOS 5D Mark IV, 80D, 5DS, 5DS R, R, RP, 1500D and 2000D, and two PowerShots.
    constexpr uint16_t deafOnceClosed[] = {0x3281, 0x3294, 0x3295, 0x32AF, 0x32DA, 0x32E1, 0x32E2, 0x329D, 0x329F};
    mayBeClosed_ = usbVendor != canon || std::ranges::find(deafOnceClosed, usbProduct) == std::end(deafOnceClosed);
}

bool PtpSessionRule::opens(uint16_t answer) {
    if (answer == PtpCode::Ok || (answer == PtpCode::SessionAlreadyOpen && !mayBeClosed_)) takeOver();
    return isOpen_;
}

void PtpSessionRule::takeOver() {
    isOpen_ = true;
    latest_ = 0;
}

void PtpSessionRule::leave() {
    isOpen_ = false;
    latest_ = 0;
}
