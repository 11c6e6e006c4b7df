#pragma once

#include "runner/eos/eos_preview.h"

#include <QSize>

// A photo that somebody wants. Until the shutter fires it can be taken back, from any thread; then it comes.
class EosShot {
public:
    struct Wish {
        QString id;                 // as whoever asks for it calls it
        bool copyOnCard = false;    // where the camera offers it
        bool stopsLiveView = false; // it goes on afterwards
    };
    explicit EosShot(Wish wish) : wish(std::move(wish)) {}

    const Wish wish;

    bool takeBack() { return leaveWaiting(State::TakenBack); } // false: too late
    bool fire() { return leaveWaiting(State::Fired); }         // false: nobody wants it any more

private:
    enum class State { Waiting, Fired, TakenBack };
    bool leaveWaiting(State next) {
        State waiting = State::Waiting;
        return state_.compare_exchange_strong(waiting, next);
    }
    std::atomic<State> state_ = State::Waiting;
};

// One photo: what must hold before the shutter may fire (photos go to the computer, the camera believes that there is
// room, and it has focused), then from the press on the shutter to the file. Runs on the PTP queue only.
class EosShutter {
public:
    struct Photo {
        QString path;
        QSize size; // 0 × 0: not known
        QDateTime takenAt;
        bool isOnCard = false; // as well
    };
    EosShutter(EosLink &link, EosSession &session, EosPreview &preview, const EosLiveState &live)
        : link_(link), session_(session), preview_(preview), live_(live) {}

    void prepareAhead(); // of a photo that may never follow
    void release();      // the focus, when no photo follows
    void forgetFocus() { focus_ = {}; }
    Photo shoot(EosShot &shot);

private:
    using FocusOutcome = EosSession::FocusOutcome;

    // One attempt to focus, from its start to its release.
    struct Focus {
        std::optional<quint64> epoch;
        double startedAt = 0;
        bool usesLiveView = false; // else a half press of the shutter
    };
    struct Undo; // what a shot has to undo at its end

    void prepare();
    bool isFocusing() const { return focus_.epoch == link_.epoch(); }
    void chooseDestination(bool copyOnCard);
    void blameCard(bool hasRefused);
    void announceCapacity();
    bool chooseLiveFocus();
    void startFocus(bool usesLiveView);
    void awaitFocus();
    void settleEarlierShot();
    void press(EosShot &shot, Undo &undo);
    void awaitPhoto();
    void end(const Undo &undo);

    EosLink &link_;
    EosSession &session_;
    EosPreview &preview_;
    const EosLiveState &live_;
    Focus focus_;
    quint32 destination_ = CanonDestination::Computer;
    static constexpr int mostFailures = 2;
    int cardFailures_ = 0;                       // one after the other: there may be no card
    std::optional<QSet<quint16>> operations_;    // of this body, once asked for
    std::optional<quint64> capacityAnnouncedIn_; // epoch
};
