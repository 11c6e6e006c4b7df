#include "eos_booth.h"

#include <iostream>
#include <map>
#include <random>

// Everything that can happen to a camera, in any order. By hand: EOS_WALK_STEPS=2000 EOS_WALK_SEED=5.

namespace {

constexpr const char *faults[] = {
    "0x9153 silent",      "0x9153 times 80 code 0xA102", "0x9153 times 3 short", "0x9116 silent", "0x9116 delay 4000",
    "0x9128 code 0x2019", "0x9128 skip 1 silent",        "0x9129 silent",        "0x101B silent", "0x101B code 0x2002",
    "0x101B short",       "0x101B delay 2000",           "0x101B unplug 300",    "0x9117 silent", "0x9117 code 0x2002",
    "0x9114 code 0x2019", "0x9115 unplug 100",           "0xD1B0 code 0x2005",   "0xD11C silent", "0x1002 code 0x2002",
    "0x1003 silent",      "0x1003 code 0x2002",          "focus code 2",         "notice raw",    "notice bare",
    "notice silent",
};

class Walk {
public:
    explicit Walk(unsigned seed) : random_(seed), booth_(0.05) {}

    void step() {
        const int dice = int(random_() % 100);
        if (dice < 14) return start("iccConnectCamera", {{"deviceId", booth_.deviceId}});
        if (dice < 24) return start("iccStartLiveView");
        if (dice < 30) return start("iccStopLiveView");
        if (dice < 36) return start("iccPreFocus");
        if (dice < 38) return start("iccCancelPreFocus");
        if (dice < 58) return shoot();
        if (dice < 64) return start("iccSetProperty", {{"propCode", 0xD103}, {"value", 0x48 + 8 * int(random_() % 5)}});
        if (dice < 67) return start("iccGetProperty", {{"propCode", 0xD1FF}});
        if (dice < 71) return start("iccDisconnectCamera");
        if (dice < 73) return booth_.bus.unplug(booth_.camera);
        if (dice < 82) return booth_.bus.plug(booth_.camera);
        if (dice < 83) return start("iccUsbPresence", {{"present", false}});
        if (dice < 87) return start("iccUsbPresence", {{"present", true}});
        if (dice < 88) return booth_.bus.raiseFalseAlarm(booth_.camera);
        booth_.camera.addFault(readFakeEosScript(faults[random_() % std::size(faults)]).first());
    }

    // Sometimes at once, sometimes when all is quiet.
    void pause() {
        const unsigned dice = random_() % 10;
        if (dice < 6) {
            QDeadlineTimer moment(int(random_() % 40));
            while (!moment.hasExpired())
                QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
        } else if (dice < 9) {
            settle();
        }
    }

    void settle() {
        ASSERT_TRUE(EosBooth::waitFor([this] { return running_ == 0; })) << "a call hangs";
    }

    void end() {
        settle();
        booth_.camera.clearFaults();
        booth_.call("iccUsbPresence", {{"present", true}});
        booth_.bus.plug(booth_.camera);
        // The last one to give up may still be a recovery that a fault has struck.
        const auto isBack = [this] {
            return booth_.failureOf("iccConnectCamera", {{"deviceId", booth_.deviceId}}) == "none" &&
                   booth_.failureOf("iccStartLiveView") == "none";
        };
        EXPECT_TRUE(EosBooth::waitFor(isBack));
        EXPECT_TRUE(booth_.isLive());
        EXPECT_EQ(booth_.failureOf("iccCapturePhoto"), "none");
        EXPECT_TRUE(EosBooth::waitFor([this] { return lostPhotos() == 0; })) << lostPhotos() << " photos lost";
        booth_.end();
        std::cout << "photos: " << delivered_.size() << '\n';
        for (const auto &[failure, times] : failures_)
            std::cout << times << " × " << failure << '\n';
    }

private:
    void start(const QString &method, const QVariantMap &arguments = {}) { run(method, arguments); }

    QCoro::Task<> run(QString method, QVariantMap arguments) {
        ++running_;
        try {
            co_await booth_.channels.cameraMethods.call(method, arguments);
        } catch (const ChannelError &error) {
            EXPECT_NE(error.code, "NO_ANSWER") << method.toStdString();
        }
        --running_;
    }

    void shoot() { capture(); }

    QCoro::Task<> capture() {
        ++running_;
        const qsizetype before = booth_.photosTaken().size();
        const QString method = "iccCapturePhoto";
        const QString connect = "iccConnectCamera";
        const QVariant camera = QVariantMap{{"deviceId", booth_.deviceId}};
        const QVariant none;
        try {
            co_await booth_.channels.cameraMethods.call(connect, camera);
            const QVariant answer = co_await booth_.channels.cameraMethods.call(method, none);
            const QString path = answer.toMap()["rawPath"].toString();
            const qsizetype index = booth_.photosTaken().indexOf(readFile(path));
            EXPECT_GE(index, before) << "a photo of an earlier shot, or none";
            EXPECT_FALSE(delivered_.contains(index)) << "the same photo twice";
            delivered_ << index;
        } catch (const ChannelError &error) {
            ++failures_[error.what()];
        }
        --running_;
    }

    // JPEGs that the camera announced, and still could have given us, but that are not on the disk.
    qsizetype lostPhotos() {
        const QList<QByteArray> saved = booth_.photosOnDisk();
        return booth_.camera.inspect([&](const FakeEosBody &body) {
            return std::ranges::count_if(body.photos(), [&](const FakeEosBody::Photo &photo) {
                return photo.announced && !photo.lost && !photo.raw && !saved.contains(photo.bytes);
            });
        });
    }

    std::mt19937 random_;
    EosBooth booth_;
    int running_ = 0;
    QList<qsizetype> delivered_;
    std::map<std::string, int> failures_;
};

class EosRandomWalk : public testing::TestWithParam<unsigned> {};

} // namespace

TEST_P(EosRandomWalk, NeitherHangsNorLosesAPhoto) {
    const int steps = qEnvironmentVariableIntValue("EOS_WALK_STEPS");
    const unsigned seed = qEnvironmentVariableIsSet("EOS_WALK_SEED")
                              ? unsigned(qEnvironmentVariableIntValue("EOS_WALK_SEED"))
                              : GetParam();
    Walk walk(seed);
    for (int step = 0; step < (steps ? steps : 60) && !HasFatalFailure(); ++step) {
        walk.step();
        walk.pause();
    }
    walk.end();
}

INSTANTIATE_TEST_SUITE_P(Seeds, EosRandomWalk, testing::Values(1, 2, 3));
