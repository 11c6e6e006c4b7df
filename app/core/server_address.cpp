#include "core/server_address.h"

#include <stdexcept>

namespace {

// Scheme, host and port only.
bool isOrigin(const QUrl &url) {
    return url.isValid() && !url.host().isEmpty() && url.userInfo().isEmpty() && !url.hasQuery() &&
           !url.hasFragment() && (url.path().isEmpty() || url.path() == "/");
}

} // namespace

bool isMakerServerBase(const QString &text, const MakerServer &maker) {
    if (text == maker.apiBase || text == maker.apiBase + "/") return true;
    const QUrl url(text, QUrl::StrictMode);
    if (!isOrigin(url)) return false;
    const bool http = url.scheme() == "http" && url.port(80) == 80;
    const bool https = url.scheme() == "https" && url.port(443) == 443;
    return (url.host() == maker.webHost && (http || https)) || (url.host() == maker.address && http);
}

QString canonicalServerAddress(const QString &text, const MakerServer &maker) {
    return isMakerServerBase(text, maker) ? maker.apiBase : text;
}

bool isValidApiBase(const QString &text) {
    const QUrl url(text, QUrl::StrictMode);
    if (!isOrigin(url)) return false;
    const bool local = url.host() == "localhost" || url.host() == "127.0.0.1" || url.host() == "::1";
    return url.scheme() == "https" || (url.scheme() == "http" && local);
}

QUrl checkBackendAddress(const QString &text) {
    const QUrl url(text, QUrl::StrictMode);
    if (!isOrigin(url) || (url.scheme() != "https" && url.scheme() != "http"))
        throw std::invalid_argument("后台地址无效");
    return url;
}
