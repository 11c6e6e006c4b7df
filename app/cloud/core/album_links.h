#pragma once

#include "cloud/core/vendor_api.h"

// The origin under which phones reach the maker's public pages. Empty for an address that only this machine could open,
// or that is more than an origin with a path.
QUrl publicOrigin(const QString &base);
QUrl publicOrigin(const VendorApi &api, const AppConfig &config); // as the operator has set it, or the server's own

// Leads guests to photos in the cloud. Every link is empty while this booth shares none.
class AlbumLinks {
public:
    AlbumLinks(const VendorApi &api, const AppConfig &config) : api_(api), config_(config) {}

    QUrl ofEvent(const QString &eventId) const { return link("/a/", eventId); }
    QUrl ofSession(const QString &batch) const { return link("/e/", batch); }

private:
    QUrl link(const char *page, const QString &id) const;

    const VendorApi &api_;
    const AppConfig &config_;
};
