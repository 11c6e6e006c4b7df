/*
 * Runs the system's microphones against a sound server of the test, which can be made to hang or
 * start anew. `addMicrophone` turns what is played into a source, so `listen` has something to
 * hear. The samples arrive in another thread, hence the atomic counters and the mutex; what that
 * thread uses is declared before `listening`, so that it outlives it.
 */
#include "platform/microphone/microphones.h"

#include "base/problem.h"
#include "testing/sound_server.h"
#include "testing/wait.h"

#include <gtest/gtest.h>
#include <mutex>
#include <thread>

using namespace std::chrono_literals;

// What is played comes back as a microphone.
static void addMicrophone() {
    // `devices` leaves out the monitor of a sink; the remapped one counts as a source of its own
    // and is listed.
    EXPECT_EQ(QProcess::execute("pactl", {"load-module", "module-remap-source", "master=@DEFAULT_MONITOR@",
                                          "source_name=microphone", "source_properties=device.description=内置音频"}),
              0);
}

// Nobody waits for it without an end, nor for the microphone that listens already.
TEST(SystemMicrophones, EndWhenTheSoundServerHangs) {
    const SoundServer server;
    ASSERT_TRUE(server.isReady());
    addMicrophone();
    const auto microphones = systemMicrophones();
    std::atomic<int> heard = 0;
    auto listening = microphones->listen({}, [&](const auto &, auto) { ++heard; });
    server.setHanging(true);
    EXPECT_THROW(microphones->devices(), Problem);
    // This fails while the devices are asked for, before a recorder starts, so the empty `Hear` is
    // not called.
    EXPECT_THROW(microphones->listen("microphone", {}), Problem);
    // Stops and joins the recording thread while the server still hangs; the test would get stuck
    // here if that thread waited for the server.
    listening.reset();
    server.setHanging(false);
    // The first listener's thread has ended, so a higher count later can only come from the new
    // one.
    const int before = heard;
    const auto isFound = [&] {
        try {
            return microphones->devices().size() == 1;
        } catch (const Problem &) { // a busy server may need longer than a guest's patience
            return false;
        }
    };
    EXPECT_TRUE(waitFor(isFound));
    listening = microphones->listen({}, [&](const auto &, auto) { ++heard; });
    EXPECT_TRUE(waitFor([&] { return heard > before; }));
    // Emits the signal by name, which sets `isEnding_`; `devices` then gives up at once instead of
    // after two seconds.
    ASSERT_TRUE(QMetaObject::invokeMethod(qApp, "aboutToQuit"));
    EXPECT_THROW(microphones->devices(), Problem) << "at the program's end nobody waits for an answer";
}

TEST(SystemMicrophones, GoOnWhenTheSoundServerStartsAnew) {
    SoundServer server;
    ASSERT_TRUE(server.isReady());
    addMicrophone();
    const auto microphones = systemMicrophones();
    std::atomic<int> heard = 0;
    const auto listening = microphones->listen({}, [&](const auto &, auto) { ++heard; });
    server.start();
    ASSERT_TRUE(server.isReady());
    // The name must be the same as before, since `listen` looked up the source only once and
    // `record` keeps asking for it.
    addMicrophone();
    EXPECT_TRUE(waitFor([&, before = heard.load()] { return heard > before + 5; }));
}

// What is played can be heard, and the moment is right: the voice must fit the lips.
TEST(SystemMicrophones, TellWhenTheyHaveHeardSomething) {
    const SoundServer server;
    ASSERT_TRUE(server.isReady());
    addMicrophone();
    const auto microphones = systemMicrophones();
    ASSERT_EQ(microphones->devices().size(), 1);
    EXPECT_EQ(microphones->devices().front().name, "内置音频");
    EXPECT_THROW(microphones->listen("unplugged", {}), Problem);

    std::mutex mutex;
    Microphones::Clock::time_point first, last;
    std::chrono::nanoseconds widestGap{};
    int loud = 0;
    const auto listening = microphones->listen({}, [&](const auto &samples, auto begin) {
        const std::lock_guard lock(mutex);
        if (first == Microphones::Clock::time_point()) first = last = begin;
        widestGap = std::max<std::chrono::nanoseconds>(widestGap, begin - last);
        last = begin + std::chrono::nanoseconds(1s) * qint64(samples.size()) / Microphones::rate;
        loud += int(std::count_if(samples.begin(), samples.end(), [](int16_t one) { return std::abs(one) > 3000; }));
    });
    QProcess player;
    player.start("sh", {"-c", "sox -n -t wav -r 48000 - synth 10 sine 880 gain -6 | paplay"});
    const auto isLoud = [&](int samples) {
        return waitFor([&] {
            const std::lock_guard lock(mutex);
            return loud > samples;
        });
    };
    EXPECT_TRUE(isLoud(10'000));
    // Pieces held up for 400 ms come late, but `SampleClock` accepts a gap only when they stay
    // late for over 500 ms, so their times should still join.
    server.setHanging(true);
    std::this_thread::sleep_for(400ms);
    server.setHanging(false);
    EXPECT_TRUE(isLoud(100'000));
    // Recording still goes on, so the values need the lock. It is declared after `listening` and
    // thus let go first; else the recording thread could wait for the mutex while its end is
    // waited for.
    const std::lock_guard lock(mutex);
    EXPECT_LT(widestGap, 100ms) << "what it heard meanwhile was there";
    EXPECT_LE(last, Microphones::Clock::now()) << "nothing is heard before it sounds";
    EXPECT_GT(last, first);
    player.kill();
    player.waitForFinished();
}
