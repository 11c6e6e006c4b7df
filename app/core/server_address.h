#pragma once

#include <QUrl>

// The maker's server, by the names under which settings may know it.
struct MakerServer {
    QString apiBase = "https://192.0.2.10";
    QString address = "192.0.2.10";
    QString webHost = "snapkiosk.example";
};

// Whether the text is the maker's server, in its present form or one of its older ones.
bool isMakerServerBase(const QString &text, const MakerServer &maker = {});

// The maker's server in its present form; any other address stays as it is.
QString canonicalServerAddress(const QString &text, const MakerServer &maker = {});

// Whether the operator's address can serve as the API's base: https, or http on this machine.
bool isValidApiBase(const QString &text);

// The address of a back end as a plain origin; throws std::invalid_argument for anything else.
QUrl checkBackendAddress(const QString &text);
