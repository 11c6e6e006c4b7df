/*
 * Records real videos through Mp4FileWriter and judges them with ffprobe and ffmpeg, whose output
 * is filtered down to the few values that matter. The tests cover the timing of sound against
 * pictures, the quality of a first picture and the removal of unfinished files. A video is
 * examined only after finish() has returned, as it isn't complete before.
 */
#include "platform/mp4_file_writer/mp4_file_writer.h"

#include "testing/full_disk.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace std::chrono_literals;

struct Mp4FileWriterTest : testing::Test {
    const std::string file = std::filesystem::temp_directory_path() / ("video" + std::to_string(::getpid()) + ".mp4");
    ~Mp4FileWriterTest() override { std::filesystem::remove(file); }

    static std::string output(const std::string &command) {
        std::string text(10'000, 0);
        FILE *pipe = ::popen(command.c_str(), "r");
        text.resize(std::fread(text.data(), 1, text.size(), pipe));
        ::pclose(pipe);
        return text;
    }
    // Waits for a free slot, so that no picture is left out however slow the encoder is. `bytes`
    // must cover the whole picture, or stale content would remain.
    static void add(Mp4FileWriter &writer, int grey, std::chrono::microseconds time, size_t bytes) {
        uint8_t *picture = nullptr;
        while (!(picture = writer.nextPicture()))
            std::this_thread::sleep_for(1ms);
        std::memset(picture, grey, bytes);
        writer.addPicture(time);
    }
};

// A flash and a beep in the same moment stay together, however irregular the pictures are and though sound is missing
// before: in the first second and in the last.
TEST_F(Mp4FileWriterTest, KeepsSoundAndPicturesTogether) {
    const int width = 320, height = 480;
    const std::vector<std::chrono::microseconds> flashes{700ms, 5300ms};
    {
        Mp4FileWriter writer({file, width, height, true});
        auto heard = 0us;
        // Both steps leave 2 when divided by 3, so the gaps repeat as 29, 41 and 41 ms: pictures
        // come at 0, 29, 70, 111 and 140 ms.
        for (auto time = 0us; time < 6s; time += time.count() % 3 ? 41'000us : 29'000us) {
            const bool isFlash = std::any_of(flashes.begin(), flashes.end(),
                                             [=](auto flash) { return time >= flash && time < flash + 200ms; });
            add(writer, isFlash ? 255 : 20, time, size_t(width * height * 4));
            for (; heard < time; heard += 20ms) {
                // heard still moves on, so the next samples arrive with a time one second after
                // the last ones ended.
                if (heard >= 3s && heard < 4s) continue; // the microphone was away
                std::vector<int16_t> samples(960);
                for (size_t i = 0; i < samples.size(); ++i)
                    for (const auto flash : flashes)
                        if (heard >= flash && heard < flash + 200ms)
                            samples[i] = int16_t(20'000 * std::sin(double(i) * 0.13));
                writer.addSound(samples, heard);
            }
        }
        writer.finish(6s, 20s);
    }
    // Phones play it while it loads: the index stands before the pictures.
    const std::string order = output("ffprobe -v trace " + file + " 2>&1 | grep -oE \"type:'(moov|mdat)'\" | head -1");
    EXPECT_NE(order.find("moov"), std::string::npos) << order;
    const std::string tracks =
        output("ffprobe -v error -show_entries stream=codec_name,profile,width,height,sample_rate "
               "-of csv=p=0 " +
               file);
    EXPECT_EQ(tracks, "h264,High,320,480\naac,LC,48000\n") << tracks;

    // Darkness ends where a flash begins, so black_end gives the times of the flashes. silence_end
    // does the same for the beeps.
    const std::string light = output("ffmpeg -v error -i " + file +
                                     " -vf blackdetect=d=0.1:pix_th=0.3,metadata=print:file=- "
                                     "-f null - 2>&1 | grep -oE 'black_end=[0-9.]+' | cut -d= -f2");
    const std::string sound = output("ffmpeg -v info -i " + file +
                                     " -af silencedetect=n=-30dB:d=0.1 -f null - 2>&1 | "
                                     "grep -oE 'silence_end: [0-9.]+' | cut -d' ' -f2");
    double seen[2] = {}, beeps[2] = {};
    ASSERT_EQ(std::sscanf(light.c_str(), "%lf %lf", seen, seen + 1), 2) << light;
    ASSERT_EQ(std::sscanf(sound.c_str(), "%lf %lf", beeps, beeps + 1), 2) << sound;
    for (int i = 0; i < 2; ++i) {
        // Pictures are at most 41 ms apart, so a flash can show up to that much late.
        EXPECT_NEAR(seen[i], double(flashes[i].count()) / 1e6, 0.045); // the next picture shows it
        EXPECT_NEAR(beeps[i], seen[i], 0.045);
    }
}

// The encoder can't know how many pictures will come. It mustn't save on the first ones, which would be grey.
TEST_F(Mp4FileWriterTest, IsSharpFromTheFirstPicture) {
    const int width = 960, height = 640;
    Mp4FileWriter writer({file, width, height, false});
    uint8_t *const picture = writer.nextPicture();
    // Squares of 16 × 16 pixels with unrelated greys: the first two in the top row are 0 and 7,919
    // % 256 = 239. Such hard edges suffer visibly when bits are short.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            std::memset(picture + (y * width + x) * 4, (x / 16 * 7919 + y / 16 * 104'729) % 256, 4);
    writer.addPicture(0us);
    writer.finish(40ms, 20s);
    const std::string range = output("ffmpeg -v error -i " + file +
                                     " -vf signalstats,metadata=print:file=- -f null - | "
                                     "grep -oE 'Y(LOW|HIGH)=[0-9]+' | cut -d= -f2");
    int darkest = 0, lightest = 0;
    ASSERT_EQ(std::sscanf(range.c_str(), "%d %d", &darkest, &lightest), 2) << range;
    // YLOW and YHIGH are the 10th and 90th percentiles of brightness. Greys spread evenly over the
    // limited range of 16 to 235 would put them about 175 apart.
    EXPECT_GT(lightest - darkest, 150);
}

TEST_F(Mp4FileWriterTest, LeavesNoHalfVideo) {
    {
        Mp4FileWriter writer({file, 64, 64, false});
        add(writer, 100, 0us, 64 * 64 * 4);
    }
    EXPECT_FALSE(std::filesystem::exists(file));
    const FullDisk disk(1 << 20);
    // The failure may surface in any of these calls, depending on when the encoder ends, so all of
    // them stand in the try block. "File too large" is the system's text for EFBIG: the encoder's
    // own reason has to come through.
    try {
        Mp4FileWriter writer({file, 64, 64, false});
        for (int i = 0; i < 100; ++i)
            add(writer, i, i * 33ms, 64 * 64 * 4);
        writer.finish(4s, 20s);
        FAIL() << "the disk is full";
    } catch (const std::runtime_error &problem) {
        EXPECT_NE(std::string(problem.what()).find("File too large"), std::string::npos) << problem.what();
    }
    EXPECT_FALSE(std::filesystem::exists(file));
}
