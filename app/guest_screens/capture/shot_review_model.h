#pragma once

#include "session/session_flow.h"

#include <QtQml/qqmlregistration.h>

// The shot that the guest decides about, or a kept one at which the guest looks again.
class ShotReviewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool shown READ isShown NOTIFY changed)
    Q_PROPERTY(int shot READ shot NOTIFY changed) // from 1
    Q_PROPERTY(int total READ total NOTIFY changed)
    Q_PROPERTY(bool last READ isLast NOTIFY changed)         // all others are kept: the print comes next
    Q_PROPERTY(QVariant picture READ picture NOTIFY changed) // a QImage
    Q_PROPERTY(
        QVariant look READ look NOTIFY changed) // a colour matrix to show it through; null when it has its colours
    Q_PROPERTY(bool retouched READ isRetouched NOTIFY changed) // there is an unretouched one to compare with
    Q_PROPERTY(bool comparing READ isComparing WRITE compare NOTIFY changed)
    Q_PROPERTY(bool decidable READ isDecidable NOTIFY changed) // the photo is ready, and no answer has been given
    Q_PROPERTY(int secondsLeft READ secondsLeft NOTIFY changed)

public:
    ShotReviewModel(SessionFlow &flow, std::function<bool()> isFree); // whether a kept photo may be looked at now

    bool isShown() const { return isReview() || isViewing(); }
    bool isViewing() const { return viewed_.has_value(); } // a kept one
    int shot() const { return slot() + 1; }
    int total() const { return int(flow_.shots().size()); }
    bool isLast() const;
    QImage picture() const;
    QVariant look() const;
    bool isRetouched() const;
    bool isComparing() const { return comparing_ && isRetouched(); }
    void compare(bool comparing);
    bool isDecidable() const { return isViewing() || flow_.isReviewOpen(); }
    int secondsLeft() const { return flow_.reviewSecondsLeft(); }

    Q_INVOKABLE void view(int slot);
    Q_INVOKABLE void keep();
    Q_INVOKABLE void retake();
    Q_INVOKABLE void pictureShown();

signals:
    void changed();

private:
    void update();
    bool isReview() const { return flow_.stage() == SessionFlow::Stage::Review; }
    int slot() const { return viewed_.value_or(flow_.currentSlot()); }
    SessionShotPtr shownShot() const; // none while it is still on its way

    SessionFlow &flow_;
    const std::function<bool()> isFree_;
    std::optional<int> viewed_;
    bool comparing_ = false;
    bool timed_ = false; // the first picture of this review is on the screen
};
