#include "platform/usb_bus/tests/usb_testbed.h"

#include <csignal>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// plug_watch as a child process, on a USB bus of its own.
class PlugWatch : public testing::Test {
protected:
    void TearDown() override {
        if (child_ > 0) stop();
    }

    void start() {
        int pipe[2];
        ASSERT_EQ(::pipe(pipe), 0);
        child_ = fork();
        if (child_ == 0) {
            dup2(pipe[1], STDOUT_FILENO);
            execl(PLUG_WATCH, PLUG_WATCH, nullptr);
            _exit(127);
        }
        close(pipe[1]);
        lines_ = fdopen(pipe[0], "r");
    }
    int stop() {
        kill(child_, SIGTERM);
        int status = -1;
        waitpid(child_, &status, 0);
        child_ = 0;
        fclose(lines_);
        return status;
    }
    std::string line() {
        char text[100] = "";
        pollfd ready{.fd = fileno(lines_), .events = POLLIN, .revents = 0};
        return poll(&ready, 1, 20000) == 1 && fgets(text, sizeof text, lines_) ? text : "nothing";
    }

    UsbTestbed bed_;
    pid_t child_ = 0;
    FILE *lines_ = nullptr;
};

} // namespace

TEST_F(PlugWatch, TellsOnlyTheFirstCameraThatComesAndTheLastThatGoes) {
    start();
    EXPECT_EQ(line(), "{\"event\":\"init\",\"present\":false}\n");
    const std::string mouse = bed_.plug("1-1", "04aa");
    const std::string canon = bed_.plug("1-2", "04a9");
    EXPECT_EQ(line(), "{\"event\":\"attached\"}\n");
    const std::string sony = bed_.plug("1-3", "054c");
    bed_.unplug(canon);
    bed_.unplug(mouse);
    bed_.unplug(sony);
    EXPECT_EQ(line(), "{\"event\":\"detached\"}\n");
    bed_.plug("1-2", "04a9");
    EXPECT_EQ(line(), "{\"event\":\"attached\"}\n");
    EXPECT_EQ(stop(), 0);
}

TEST_F(PlugWatch, SeesACameraThatWasThereBefore) {
    bed_.plug("1-2", "04a9");
    start();
    EXPECT_EQ(line(), "{\"event\":\"init\",\"present\":true}\n");
}
