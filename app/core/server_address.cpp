/*
 * Decides which texts count as server addresses. The checks for the maker's server and for an API
 * base share one strict origin test, while isWebAddress() asks only for a scheme and a host.
 */
#include "core/server_address.h"

namespace {

// Scheme, host and port only.
bool isOrigin(const QUrl &url) {
    return url.isValid() && !url.host().isEmpty() && url.userInfo().isEmpty() && !url.hasQuery() &&
           !url.hasFragment() && (url.path().isEmpty() || url.path() == "/");
}

} // namespace

bool isMakerServerBase(const QString &text) {
    if (text == makerServerBase || text == makerServerBase + "/") return true;
    const QUrl url(text, QUrl::StrictMode);
    if (!isOrigin(url)) return false;
    const bool http = url.scheme() == "http" && url.port(80) == 80;
    const bool https = url.scheme() == "https" && url.port(443) == 443;
    // The numeric host passes here only over http; its https form is matched as text above.
    return (url.host() == makerWebHost && (http || https)) || (url.host() == "192.0.2.10" && http);
}

QString canonicalServerAddress(const QString &text) { return isMakerServerBase(text) ? makerServerBase : text; }

bool isValidApiBase(const QString &text) {
    const QUrl url(text, QUrl::StrictMode);
    if (!isOrigin(url)) return false;
    const bool local = url.host() == "localhost" || url.host() == "127.0.0.1" || url.host() == "::1";
    return url.scheme() == "https" || (url.scheme() == "http" && local);
}

bool isWebAddress(const QUrl &address) {
    return (address.scheme() == "https" || address.scheme() == "http") && !address.host().isEmpty();
}
