#pragma once

#include "cloud/core/vendor_api.h"

// What the AI's answer holds: the picture itself, or where it lies. Throws if it is neither. Blocking.
struct StyledAnswer {
    QByteArray picture;
    QUrl address;
};
StyledAnswer readStyledAnswer(const HttpAnswer &answer);

// Has the maker's AI paint photos in a style. Each order costs the store money, so none is repeated by itself. Fetching
// what has been painted is free.
class StyleRequests {
public:
    StyleRequests(VendorApi &api, HttpClient &http) : api_(api), http_(http) {}

    // The picture as it came, in a size and format of the service's own; empty if there is none. Never fails.
    QCoro::Task<QByteArray> stylize(QByteArray jpeg, QString style);
    const QString &problem() const { return problem_; } // why the latest that failed has none, for the operator

    int connection() { return api_.connection(); } // who keeps pictures keeps them for this one

private:
    QCoro::Task<QByteArray> paint(QByteArray jpeg, QString style);
    QCoro::Task<StyledAnswer> order(QByteArray jpeg, QString style);
    QCoro::Task<QByteArray> fetch(QUrl address); // empty: it is no longer there

    VendorApi &api_;
    HttpClient &http_;
    QString problem_;
    QHash<QByteArray, QUrl> unfetched_; // by photo, style and who has paid: pictures that the line kept from us
};
