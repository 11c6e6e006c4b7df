#include <csignal>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/wait.h>
#include <umockdev.h>
#include <unistd.h>

namespace {

// plug_watch as a child process, on a USB bus of its own.
class PlugWatch : public testing::Test {
protected:
    void TearDown() override {
        if (child_ > 0) stop();
        g_object_unref(bed_);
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
    std::string plug(const char *port, const char *vendor) {
        char *path = umockdev_testbed_add_device(bed_, "usb", port, nullptr, "idVendor", vendor, nullptr, "DEVTYPE",
                                                 "usb_device", nullptr);
        std::string name = path;
        g_free(path);
        return name;
    }
    void unplug(const std::string &path) {
        umockdev_testbed_uevent(bed_, path.c_str(), "remove");
        umockdev_testbed_remove_device(bed_, path.c_str());
    }

    UMockdevTestbed *bed_ = umockdev_testbed_new();
    pid_t child_ = 0;
    FILE *lines_ = nullptr;
};

} // namespace

TEST_F(PlugWatch, TellsOnlyTheFirstCameraThatComesAndTheLastThatGoes) {
    start();
    EXPECT_EQ(line(), "{\"event\":\"init\",\"present\":false}\n");
    const std::string mouse = plug("1-1", "04aa");
    const std::string canon = plug("1-2", "04a9");
    EXPECT_EQ(line(), "{\"event\":\"attached\"}\n");
    const std::string sony = plug("1-3", "054c");
    unplug(canon);
    unplug(mouse);
    unplug(sony);
    EXPECT_EQ(line(), "{\"event\":\"detached\"}\n");
    plug("1-2", "04a9");
    EXPECT_EQ(line(), "{\"event\":\"attached\"}\n");
    EXPECT_EQ(stop(), 0);
}

TEST_F(PlugWatch, SeesACameraThatWasThereBefore) {
    plug("1-2", "04a9");
    start();
    EXPECT_EQ(line(), "{\"event\":\"init\",\"present\":true}\n");
}
