#pragma once

#include "cloud/core/vendor_api.h"

// One of the maker's little animations, as its server names it.
struct AnimationWish {
    QString file; // its name in the cache
    QString address;
    bool isDrawn = false; // a Lottie animation; else it is a picture

    bool operator==(const AnimationWish &) const = default;
};
std::optional<AnimationWish> readAnimationWish(const QJsonObject &wish); // none if it lacks something

// The maker's animations for the page on which guests are photographed, asked for once in a run of the booth. Without
// them that page has its own signs.
class CaptureAnimations : public QObject {
    Q_OBJECT

public:
    CaptureAnimations(VendorApi &api, HttpClient &http, QString folder)
        : api_(api), http_(http), folder_(std::move(folder)) {}

    // Addresses of moving pictures; empty: none.
    const QString &wait() const { return wait_; }           // while a photo is taken
    const QString &celebrate() const { return celebrate_; } // when it is there

    QCoro::Task<> load(); // never fails; after the first time nothing happens

signals:
    void changed();

private:
    QCoro::Task<> fetch();
    QCoro::Task<QString> pictureFor(QString role, QJsonObject wish);
    QCoro::Task<bool> download(QString address, QString file);

    VendorApi &api_;
    HttpClient &http_;
    const QString folder_;
    bool isAsked_ = false;
    QString wait_, celebrate_;
};
