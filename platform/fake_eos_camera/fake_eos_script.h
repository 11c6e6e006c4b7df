#pragma once

#include "platform/fake_eos_camera/fake_eos_light.h"

#include <QList>
#include <QString>
#include <optional>

// One thing that goes otherwise than usual with a scripted camera.
struct FakeEosFault {
    // Where it happens: at a PTP operation, at the writing of a property, or at one of these.
    enum Step : quint32 { Focus = 1, Notice = 2, OpenSession = 0x1002, CloseSession = 0x1003 };
    enum Action {
        Delay,  // answers `value` ms later
        Silent, // never answers; no notice of the photo
        Answer, // answers the code `value` and does nothing else; focus: reports the status `value`
        Short,  // answers half of the data
        Unplug, // the cable is pulled, and plugged in again after `value` ms, if that is not 0
        Raw,  // notice: announces a RAW file first, and the JPEG `value` ms later (0: half a second; -1: it takes none)
        Bare, // notice: tells neither size nor name of the photo
        Twice, // notice: tells them in a second one, half a second later
        Turn,  // somebody turns a wheel or the dial at the camera: `property` becomes `value`; the step goes well
        Light, // the light changes; the step goes well
    };

    quint32 step = 0;
    Action action = Silent;
    int value = 0;
    int skip = 0; // how often the step goes well before
    int times = 1;
    quint16 property = 0;
    FakeEosLight light = {};
};

// What goes wrong at this step now, if anything does. It has happened then.
std::optional<FakeEosFault> takeFault(QList<FakeEosFault> &faults, quint32 step);

// Reads lines such as
//     0x9128 code 0x2019            the shutter is refused as busy, once
//     0x9153 skip 200 times 75 code 0xA102
//     0x101B skip 1 unplug 3000     the cable is pulled during a download, for three seconds
//     0xD1B0 code 0x2005            a property write; 0x1002 and 0x1003 open and close the session
//     focus code 2                  the camera can't focus
//     notice raw 3000               also: notice silent, notice bare, notice twice
//     0x9128 turn 0xD103 0x60       somebody turns a wheel meanwhile: the ISO becomes 800; 0xD105 is the mode dial
//     0x9128 skip 3 light -2,3200   the lamps change, to these stops and kelvin; a third number is the flash
// with comments behind a #. Throws std::runtime_error that names a line it doesn't understand.
QList<FakeEosFault> readFakeEosScript(const QString &text);
