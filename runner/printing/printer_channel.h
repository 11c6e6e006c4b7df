#pragma once

#include "platform/channel/method_channel.h"
#include "platform/serial_queue/serial_queue.h"

// Answers the application's calls about the machine's printers. Submissions run one at a time, in order; a question
// does not wait for them.
class PrinterChannel {
public:
    explicit PrinterChannel(MethodChannel &channel);
    ~PrinterChannel();

    void handle(const QString &method, const QVariant &arguments, const ChannelAnswer &answer);

private:
    MethodChannel &channel_;
    SerialQueue submissions_, questions_;
};
