#pragma once

#include "ai_styles/ai_choice.h"
#include "ai_styles/kept_pictures.h"
#include "cloud/core/style_requests.h"

// Guests' photos, painted by the maker's AI. A photo in one style is paid for once, however many frames and pages show
// it, until the next guest comes.
class AiStyle {
public:
    explicit AiStyle(StyleRequests &requests) : requests_(requests) {}

    // A JPEG in the service's own size; empty if there is none. Never fails: the log tells why.
    QCoro::Task<QByteArray> stylizePhoto(QByteArray photo, QString style);

    struct Frames {
        QMap<QString, QByteArray> pictures; // by the frame's id
        QStringList failed;
    };
    // All at the same time. `styles` are those of frameStyles().
    QCoro::Task<Frames> stylizeFrames(Template design, QList<QByteArray> photos, QMap<QString, QString> styles);

    const QString &problem() const { return problem_; } // of the latest that failed, for the operator

    void clear(); // for the next guest
    bool isRunning() const { return running_ > 0; }

private:
    QCoro::Task<QByteArray> paint(QByteArray photo, QString digest, QString style);

    StyleRequests &requests_;
    KeptPictures prepared_{32}, painted_{16};
    int running_ = 0;
    QString problem_;
};
