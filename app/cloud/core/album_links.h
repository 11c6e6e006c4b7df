#pragma once

#include "cloud/core/vendor_api.h"

// The origin under which phones reach the maker's public pages. Empty for an address that only this machine could open,
// or that is more than an origin with a path.
QUrl publicOrigin(const QString &base);
QUrl publicOrigin(const VendorApi &api, const AppConfig &config); // as the operator has set it, or the server's own

// Leads guests to photos in the cloud. A link that goes to a screen or a phone is empty while nothing can get there.
class AlbumLinks {
public:
    AlbumLinks(const VendorApi &api, const AppConfig &config) : api_(api), config_(config) {}

    QUrl ofEvent(const QString &eventId) const { return api_.isCloudReady() ? link("/a/", eventId) : QUrl(); }
    QUrl ofSession(const QString &batch) const { return api_.isCloudReady() ? link("/e/", batch) : QUrl(); }

    // For a print. Guests scan it later, so it needs no more than the settings: a closed keyring or a dead line stops
    // none. Empty only while the booth has no store's cloud.
    QUrl ofEventOnPaper(const QString &eventId) const { return link("/a/", eventId); }

private:
    QUrl link(const char *page, const QString &id) const;

    const VendorApi &api_;
    const AppConfig &config_;
};
