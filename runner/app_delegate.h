#pragma once

#include "base/async.h"
#include "platform/channel/channels.h"

// Makes the machine's services, each of which sets its handlers on the channels, and releases the devices before the
// program ends.
//
// A service comes from its own room (runner_eos, runner_webcam, runner_printing) as a class that takes the channels. It
// stands here as a member; if it holds a device, its release() is added to releaseDevices().
class AppDelegate : public QObject {
    Q_OBJECT

public:
    explicit AppDelegate(Channels &channels);

    // Ends the program when the devices are released, after 3 s at the latest. Asking twice changes nothing.
    void terminate();

private:
    QCoro::Task<> releaseDevices();

    bool terminating_ = false;
};
