#pragma once

#include <QList>
#include <QString>

// One thing that goes otherwise than usual with a scripted host.
struct FakeSdkFault {
    enum Action {
        Delay,   // answers `value` ms later, in place of the time it takes usually
        Silent,  // never answers
        Refuse,  // answers that it failed
        Die,     // crashes
        Half,    // answers half of the picture
        Banner,  // says something before the answer that is none
        Endless, // a line without end
        Old,     // answers an older question first
        Unplug,  // the cable is pulled, and plugged in again after `value` ms, if that is not 0
    };

    QString step; // the command, such as "capture"
    Action action = Silent;
    int value = 0;
    int skip = 0; // how often the step goes well before
    int times = 1;
};

// Reads lines such as
//     capture silent              the first photo never comes
//     frame skip 30 die           crashes at the 31st live picture
//     capture skip 1 unplug 3000  the cable is pulled during the second shot, for three seconds
//     open times 2 refuse
// with comments behind a #. Throws std::runtime_error that names a line it doesn't understand.
QList<FakeSdkFault> readFakeSdkScript(const QString &text);
