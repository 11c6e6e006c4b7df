#pragma once

#include <QUrl>

inline const QString makerServerBase = "https://192.0.2.10", makerWebHost = "snapkiosk.example";

// Whether the text is the maker's server, in its present form or one of its older ones.
bool isMakerServerBase(const QString &text);

// The maker's server in its present form; any other address stays as it is.
QString canonicalServerAddress(const QString &text);

// Whether the operator's address can serve as the API's base: https, or http on this machine.
bool isValidApiBase(const QString &text);

// Whether something can be fetched there over http or https, from anybody's server.
bool isWebAddress(const QUrl &address);
