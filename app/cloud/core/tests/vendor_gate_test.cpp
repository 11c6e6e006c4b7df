/*
 * Checks that one request tries an unreachable server for all the others, and that the pauses
 * between trials grow up to a limit. The requests are promises that a test settles by hand with
 * answer(), and the clock is a variable, so minutes of pause take no time. sent_ counts what the
 * gate has let through, as opposed to what was asked.
 */
#include "cloud/core/vendor_gate.h"

#include "base/wait.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

class VendorGateTest : public testing::Test {
protected:
    // Ends when `answer` is called, with the code of its problem or an answer.
    QFuture<HttpAnswer> ask() {
        const auto send = [this]() -> QCoro::Task<HttpAnswer> {
            ++sent_;
            open_.emplace_back().start();
            QFuture<HttpAnswer> answer = open_.back().future();
            // The future goes by value into a coroutine of its own, so it stays valid when
            // answer() takes the promises out of open_.
            return wait(answer);
        };
        return async::Shared<HttpAnswer>(gate_.pass("https://maker", send)).future();
    }
    static QCoro::Task<HttpAnswer> wait(QFuture<HttpAnswer> answer) { co_return co_await answer; }

    void answer(const char *problem = nullptr) {
        // open_ is emptied first, as finishing a promise may let the next request through, which
        // adds to open_ during the loop.
        for (QPromise<HttpAnswer> &promise : std::exchange(open_, {})) {
            if (problem)
                promise.setException(std::make_exception_ptr(Problem("", problem)));
            else
                promise.addResult(HttpAnswer{200});
            promise.finish();
        }
    }

    QString codeOf(QFuture<HttpAnswer> answer) {
        try {
            async::wait(wait(answer));
            return {};
        } catch (const Problem &problem) {
            return problem.code();
        }
    }

    VendorGate::Clock::time_point now_{1h};
    VendorGate gate_{[this] { return now_; }};
    std::vector<QPromise<HttpAnswer>> open_;
    int sent_ = 0;
};

TEST_F(VendorGateTest, OneTriesForAllWhetherTheServerIsThere) {
    std::vector<QFuture<HttpAnswer>> asked;
    for (int request = 0; request < 10; ++request)
        asked.push_back(ask());
    EXPECT_EQ(sent_, 1);
    answer(HttpClient::unreachable);
    // The nine that waited end with the first one's failure, without being sent themselves.
    for (const auto &one : asked)
        EXPECT_EQ(codeOf(one), VendorGate::away);
    EXPECT_EQ(sent_, 1);

    // Each silent trial doubles the pause: 5, 10, up to 160, then 300 instead of 320, and it stays
    // there. One millisecond before its end the gate still refuses without sending.
    for (int pause : {5, 10, 20, 40, 80, 160, 300, 300}) {
        now_ += std::chrono::seconds(pause) - 1ms;
        EXPECT_EQ(codeOf(ask()), VendorGate::away) << pause;
        now_ += 1ms;
        const int before = sent_;
        const auto trial = ask();
        EXPECT_EQ(sent_, before + 1) << pause;
        answer(HttpClient::timedOut);
        EXPECT_EQ(codeOf(trial), VendorGate::away);
    }

    gate_.retryNow("https://maker");
    // The first is the trial and the second waits for its outcome.
    asked = {ask(), ask()};
    answer();
    EXPECT_EQ(codeOf(asked[0]), "");
    while (open_.empty()) // the second one goes now
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    answer();
    EXPECT_EQ(codeOf(asked[1]), "");
}

TEST_F(VendorGateTest, OnlySilenceClosesIt) {
    const auto first = ask();
    answer(HttpClient::tooLarge);
    EXPECT_EQ(codeOf(first), HttpClient::tooLarge);
    // The clock has not moved, so this goes through only if the gate stayed open after an answer
    // that was too large.
    const auto second = ask();
    answer();
    EXPECT_EQ(codeOf(second), "");
}

} // namespace
