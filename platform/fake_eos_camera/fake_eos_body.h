#pragma once

#include "platform/fake_eos_camera/fake_eos_pictures.h"
#include "platform/fake_eos_camera/fake_eos_script.h"

#include <QMap>
#include <chrono>

// What a Canon EOS body does with PTP commands: its properties, its shutter, its events. One thread at a time.
class FakeEosBody {
public:
    using Clock = std::chrono::steady_clock;

    struct Answer {
        quint16 code = 0x2001;
        QByteArray data = {};
    };
    struct Photo {
        QByteArray bytes;
        bool raw = false;
        bool announced = false; // an answer to GetEvent has told of it
        bool fetched = false;   // read to its last byte
        bool confirmed = false;
        bool lost = false; // the cable was pulled before it was confirmed
    };

    // `pace` shortens the camera's own delays for tests.
    FakeEosBody(FakeEosPictures pictures, double pace);

    void switchOn() { pictures_.drawAhead(); }
    Answer handle(quint16 operation, const QList<quint32> &parameters, const QByteArray &dataOut);

    // What the next shot will do otherwise than usual.
    void setNextFocus(quint8 status) { nextFocus_ = status; }
    void setNextNotice(const FakeEosFault &fault) { nextNotice_ = fault; }

    void powerCycle();
    void turnDial(quint16 code, quint32 value); // somebody does, at the camera
    void pressByHand() { shoot(); }             // the same
    void setLight(const FakeEosLight &light) { light_ = light; }
    void undergo(const FakeEosFault &fault); // what happens around it, if that is what the fault says

    // Nobody holds it: not under remote control, no button pressed.
    bool isFree() const { return !remote_ && !halfPressed_ && !fullyPressed_ && !liveFocusing_; }
    const QMap<quint32, Photo> &photos() const { return photos_; }
    quint32 property(quint16 code) const { return properties_.value(code).current; }
    QList<quint32> choices(quint16 code) const { return properties_.value(code).choices; }
    int framesGiven() const { return framesGiven_; }

private:
    struct Property {
        quint32 current = 0;
        QList<quint32> choices = {};
    };
    struct Event {
        Clock::time_point due;
        QByteArray record;
        quint32 photo = 0;
    };

    Answer setProperty(const QByteArray &block);
    bool isAutomatic(quint16 code) const; // the camera chooses this value by itself now
    FakeEosGain gain(bool withFlash) const;
    Answer takeEvents();
    Answer viewFinder();
    Answer press(quint32 button);
    Answer readObject(quint32 handle, quint32 offset, quint32 length);
    void release(quint32 buttons);
    void reportProperty(quint16 code);
    void reportFocus();
    void shoot();
    void announce(quint32 handle, int afterMs, bool bare);
    void announceOnCard(quint32 handle, int afterMs);
    void announceCardCopy(quint32 handle, int afterMs);
    void queue(QByteArray record, int afterMs, quint32 photo = 0);

    const double pace_;
    FakeEosPictures pictures_;
    FakeEosLight light_;
    QMap<quint16, Property> properties_;
    QList<Event> events_;
    QMap<quint32, Photo> photos_;
    Clock::time_point nextFrameAt_;
    int framesGiven_ = 0;

    bool remote_ = false;
    bool halfPressed_ = false;
    bool fullyPressed_ = false;
    bool liveFocusing_ = false;
    quint8 nextFocus_ = 1;
    FakeEosFault nextNotice_{.action = FakeEosFault::Answer};
};
