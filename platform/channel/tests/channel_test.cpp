/*
 * Tests both kinds of channel: a method call ends with exactly one outcome, whether a value, an
 * error, no handler or a forgotten answer, and an event channel serves one listener and reports
 * each change to its source.
 */
#include "base/wait.h"
#include "platform/channel/channels.h"

#include <gtest/gtest.h>
#include <thread>

TEST(MethodChannel, AnswersEachCallOnce) {
    MethodChannel channel("booth/test");
    EXPECT_THROW(async::wait(channel.call("x")), NotImplemented);
    std::thread worker;
    channel.setHandler([&](const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
        if (method == "double")
            worker = std::thread([=] {
                // This thread works on its own copies of the answer and the arguments, as the
                // handler's references may be gone by now.
                answer.value(arguments.toLongLong() * 2);
                answer.error("LATE", "ignored");
            });
        else if (method == "busy")
            answer.error("BUSY", "相机忙");
        else if (method != "forget")
            answer.notImplemented();
    });
    EXPECT_EQ(async::wait(channel.call("double", 21)), QVariant(42));
    // Lets the late error run to its end; a thread destroyed unjoined would end the program.
    worker.join();
    EXPECT_THROW(async::wait(channel.call("unknown")), NotImplemented);
    for (const auto &[method, code] : {std::pair("busy", "BUSY"), std::pair("forget", "NO_ANSWER")})
        try {
            async::wait(channel.call(method));
            ADD_FAILURE() << method;
        } catch (const ChannelError &error) {
            EXPECT_EQ(error.code, code);
        }
}

TEST(EventChannel, HasOneListener) {
    EventChannel channel;
    QStringList log;
    channel.setSource({.listen = [&](const QVariant &arguments) { log << "listen " + arguments.toString(); },
                       .cancel = [&] { log << "cancel"; }});
    channel.send("nobody hears this");
    channel.listen([&](const QVariant &event) { log << "first " + event.toString(); }, "a");
    channel.listen([&](const QVariant &event) { log << "second " + event.toString(); }, "b");
    std::thread([&] { channel.send("1"); }).join();
    // The event from the other thread waits in this thread's queue until it is processed here.
    QCoreApplication::processEvents();
    channel.cancel();
    // Nobody listens any more, so this adds no second "cancel" to the log.
    channel.cancel();
    EXPECT_EQ(log, (QStringList{"listen a", "cancel", "listen b", "second 1", "cancel"}));
}
