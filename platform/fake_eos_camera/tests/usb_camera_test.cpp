#include "platform/fake_eos_camera/fake_eos_body.h"
#include "platform/ptp_cameras/usb_ptp_camera.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <cstring>
#include <deque>
#include <gtest/gtest.h>

namespace {

// The scripted body at the end of a USB cable: containers in, containers out.
struct Wire {
    std::mutex mutex;
    FakeEosBody body{FakeEosPictures(""), 0.01};
    std::deque<PtpBytes> outgoing;
    PtpBytes command;
    std::atomic<bool> silent = false;
    int claims = 0;
    int cancelled = 0;
};

class WirePipe : public PtpPipe {
public:
    explicit WirePipe(Wire &wire) : wire_(wire) { ++wire.claims; }
    ~WirePipe() override { --wire_.claims; }

    int write(PtpView bytes, Limit) override {
        const std::lock_guard lock(wire_.mutex);
        const auto header = PtpContainer::parse(bytes);
        if (header.type == PtpContainer::Command) wire_.command.assign(bytes.begin(), bytes.end());
        const bool dataFollows = header.type == PtpContainer::Command && header.code == 0x9110;
        if (!wire_.silent && !dataFollows) answer(bytes);
        return int(bytes.size());
    }
    int read(std::span<uint8_t> bytes, Limit limit) override {
        const std::lock_guard lock(wire_.mutex);
        if (wire_.outgoing.empty()) return std::this_thread::sleep_for(limit / 20), 0;
        PtpBytes &next = wire_.outgoing.front();
        const size_t count = std::min({bytes.size(), next.size(), size_t(512)}); // a packet at a time
        std::memcpy(bytes.data(), next.data(), count);
        next.erase(next.begin(), next.begin() + qptrdiff(count));
        if (next.empty()) wire_.outgoing.pop_front();
        return int(count);
    }
    void cancelTransaction(uint32_t) override {
        const std::lock_guard lock(wire_.mutex);
        ++wire_.cancelled;
        wire_.outgoing.clear();
    }

private:
    void answer(PtpView last) {
        const auto command = PtpContainer::parse(wire_.command);
        const auto parameters = ptpParameters(wire_.command);
        const bool session = command.code == 0x1002 || command.code == 0x1003;
        QByteArray data;
        if (PtpContainer::parse(last).type == PtpContainer::Data)
            data = QByteArray(reinterpret_cast<const char *>(last.data()) + 12, qsizetype(last.size()) - 12);
        const auto reply = session ? FakeEosBody::Answer{}
                                   : wire_.body.handle(command.code, {parameters.begin(), parameters.end()}, data);
        if (!reply.data.isEmpty()) {
            PtpBytes container = ptpDataHeader(command.code, command.transactionId, size_t(reply.data.size()));
            container.insert(container.end(), reply.data.begin(), reply.data.end());
            wire_.outgoing.push_back(container);
        }
        PtpBytes response = ptpCommand(reply.code, command.transactionId);
        response[4] = PtpContainer::Response;
        wire_.outgoing.push_back(response);
    }

    Wire &wire_;
};

class UsbCamera : public testing::Test {
protected:
    static void waitFor(const std::function<bool()> &condition) {
        const QDeadlineTimer deadline(20000);
        while (!condition() && !deadline.hasExpired())
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        ASSERT_TRUE(condition());
    }
    void open() {
        bool done = false;
        camera_.openSession([&](const QString &error) { done = error.isEmpty(); });
        waitFor([&] { return done; });
    }
    PtpReply send(uint16_t operation, const std::vector<uint32_t> &parameters = {}) {
        const PtpBytes command = ptpCommand(operation, 1, parameters);
        std::promise<PtpReply> answer;
        camera_.sendCommand({reinterpret_cast<const char *>(command.data()), qsizetype(command.size())}, {},
                            [&](const PtpReply &reply) { answer.set_value(reply); });
        return answer.get_future().get();
    }

    Wire wire_;
    UsbPtpCamera camera_{"uid", 1, [this] { return std::make_unique<WirePipe>(wire_); }};
};

} // namespace

TEST_F(UsbCamera, TellsItsModelAndIsFreeUntilASessionOpens) {
    bool done = false;
    camera_.identify("Canon Digital Camera", [&] { done = true; });
    waitFor([&] { return done; });
    EXPECT_EQ(camera_.name(), "Canon EOS R100");
    EXPECT_EQ(wire_.claims, 0);
    EXPECT_TRUE(send(0x9114, {1}).error) << "no session yet";
    open();
    EXPECT_EQ(wire_.claims, 1);
    EXPECT_FALSE(send(0x9115, {1}).error);
    EXPECT_GT(send(0x9116).data.size(), 512) << "more than a packet";
    done = false;
    camera_.closeSession([&](const QString &) { done = true; });
    waitFor([&] { return done; });
    EXPECT_EQ(wire_.claims, 0);
}

TEST_F(UsbCamera, DropsACommandThatHangsWhenTheNextOneComes) {
    open();
    wire_.silent = true;
    const PtpBytes command = ptpCommand(0x9153, 1);
    camera_.sendCommand({reinterpret_cast<const char *>(command.data()), 12}, {},
                        [](const PtpReply &) { ADD_FAILURE() << "an answer nobody gave"; });
    waitFor([&] {
        const std::lock_guard lock(wire_.mutex);
        return PtpContainer::parse(wire_.command).code == 0x9153;
    });
    wire_.silent = false;
    EXPECT_FALSE(send(0x9116).error);
    EXPECT_EQ(wire_.cancelled, 1);
    camera_.leaveBus();
    EXPECT_EQ(send(0x9116).error->code, PtpReply::sessionEndedCode);
}

TEST(FakeEosScript, NamesTheLineItDoesNotUnderstand) {
    const auto faults = readFakeEosScript("# nothing\n0x9153 skip 2 times 75 code 0xA102\nnotice raw");
    ASSERT_EQ(faults.size(), 2);
    EXPECT_EQ(faults[0].times, 75);
    EXPECT_EQ(faults[0].value, 0xA102);
    EXPECT_EQ(faults[1].step, FakeEosFault::Notice);
    EXPECT_THROW(readFakeEosScript("0x9153 explode"), std::runtime_error);
    EXPECT_THROW(readFakeEosScript("9z silent"), std::runtime_error);
}
