/*
 * Checks what becomes of a command whose answer arrives, arrives late or never arrives. The
 * fixture runs exchange on a thread of its own while the test thread processes events, because the
 * command is submitted through gui_, which lives there. Quarantine, reset and epochs are then
 * observed on the shared gate_.
 */
#include "runner/eos/ic_camera_ptp_transport.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;
using ICCameraPTPTransport::Answer;
using ICCameraPTPTransport::Result;

namespace {

class CommandGate : public testing::Test {
protected:
    // The GUI thread goes on while another one waits for the camera.
    Result exchange(const std::function<void(Answer)> &submit, std::chrono::milliseconds limit = 10s,
                    bool guiRuns = true) {
        Result result;
        std::atomic<bool> ended = false;
        std::thread queue([&] {
            result = ICCameraPTPTransport::exchange(gate_, gate_->generation(), limit, &gui_, submit);
            ended = true;
        });
        // Without this loop the submission stays in the event queue until exchange gives up, which
        // is how a busy GUI thread is played.
        while (guiRuns && !ended)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        queue.join();
        return result;
    }

    std::shared_ptr<ICCameraCommandGate> gate_ = std::make_shared<ICCameraCommandGate>();
    QObject gui_;
};

} // namespace

TEST_F(CommandGate, BringsAnAnswer) {
    const Result result = exchange([](const Answer &answer) { EXPECT_TRUE(answer(0x2001, "data")); });
    EXPECT_EQ(result.code, 0x2001);
    EXPECT_EQ(result.data, "data");
    EXPECT_FALSE(result.timedOut);
}

TEST_F(CommandGate, GoesIntoQuarantineAfterSilence) {
    Answer late;
    const Result result = exchange([&](const Answer &answer) { late = answer; }, 500ms);
    EXPECT_TRUE(result.timedOut);
    EXPECT_TRUE(result.submitted);
    EXPECT_TRUE(gate_->quarantined());
    // The answer can still be called after the wait is over; false tells its caller that nobody
    // took it.
    EXPECT_FALSE(late(0x2001, {}));
    // In quarantine the command is not even submitted. Only the reset below opens the gate again.
    EXPECT_EQ(exchange([](const Answer &) { ADD_FAILURE(); }).code, ICPtpCode::NoAnswer);
    gate_->reset();
    EXPECT_EQ(exchange([](const Answer &answer) { answer(0x2001, {}); }).code, 0x2001);
}

TEST_F(CommandGate, SendsNothingLateWhenTheGuiThreadWasBusy) {
    const Result result = exchange([](const Answer &) { ADD_FAILURE(); }, 30ms, false);
    EXPECT_TRUE(result.timedOut);
    EXPECT_FALSE(result.submitted);
    EXPECT_FALSE(gate_->quarantined());
    // The submission left over from the exchange is delivered only now. It must notice that its
    // time is up and not call the lambda.
    QCoreApplication::processEvents();
}

TEST_F(CommandGate, EndsWhatIsOnItsWayWhenTheSessionEnds) {
    const Result result = exchange([this](const Answer &answer) {
        // A reset under way ends the exchange as Stale, not as a timeout, and the answer that
        // follows is refused.
        gate_->reset();
        EXPECT_FALSE(answer(0x2001, {}));
    });
    EXPECT_EQ(result.code, ICPtpCode::Stale);
    EXPECT_FALSE(result.timedOut);
    EXPECT_FALSE(gate_->begin(0, {})) << "an epoch that is over";
    // One reset has moved the gate from epoch 0 to 1. The ticket holds the gate until it expires,
    // and it can expire only once.
    const auto ticket = gate_->begin(1, {});
    EXPECT_FALSE(gate_->begin(1, {})) << "one at a time";
    EXPECT_TRUE(gate_->expire(*ticket));
    EXPECT_FALSE(gate_->expire(*ticket));
}
