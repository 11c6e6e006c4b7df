/*
 * Derives the origin that phones can open from the server's address or the operator's own setting,
 * and builds page links on it. An address that fails a check gives an empty URL, which link()
 * passes on as an empty link.
 */
#include "cloud/core/album_links.h"

#include "core/server_address.h"

namespace {

bool isOnlyHere(const QString &host) {
    return host == "localhost" || host.endsWith(".localhost") || host.startsWith("127.") || host == "0.0.0.0" ||
           host == "::1" || host == "::" || host.startsWith("::ffff:");
}

} // namespace

QUrl publicOrigin(const QString &base) {
    const QUrl url(base.trimmed(), QUrl::StrictMode);
    const QString host = url.host();
    if (!isWebAddress(url) || isOnlyHere(host)) return {};
    if (!url.userInfo().isEmpty() || url.hasQuery() || url.hasFragment()) return {};
    // All the maker's hosts lead to one web origin, whatever scheme, port or path was given.
    if (host == QUrl(makerServerBase).host() || host == makerWebHost || host == "www." + makerWebHost)
        return QUrl("https://" + makerWebHost);
    return url.adjusted(QUrl::RemovePath);
}

QUrl publicOrigin(const VendorApi &api, const AppConfig &config) {
    const QString &own = config.settings().vendorPublicBase;
    return publicOrigin(own.isEmpty() ? api.base() : own);
}

QUrl AlbumLinks::link(const char *page, const QString &id) const {
    const QUrl origin = publicOrigin(api_, config_);
    if (!api_.hasCloud() || origin.isEmpty() || id.isEmpty()) return {};
    // The id is encoded first and the whole then parsed as encoded, so "a/b" becomes "a%2Fb" and
    // stays a single path segment.
    return QUrl::fromEncoded(origin.toEncoded() + page + QUrl::toPercentEncoding(id));
}
