#pragma once

#include "cameras/core/camera_driver.h"
#include "platform/ptp_usb/ptp_data.h"
#include "ptp/ptp_session.h"

// The settings for a photo that cameras of all makers have, with the words that photographers use for their values.
// Makers number some of them in their own way.
struct PtpSetting {
    QString name; // as the settings page knows it: iso, av, tv, wb
    uint16_t code = 0;

    static QList<PtpSetting> of(PtpBrand brand); // empty: its settings are told in another way
    QString labelOf(qint64 value) const;
    BrandParam describe(const PtpPropDesc &told) const;
};
