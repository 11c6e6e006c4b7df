/*
 * Runs shutterhost as a child and talks to it over two pipes: one line for each command, one for
 * each reply, and raw bytes behind a photo's reply. start() has to come first, as it makes the
 * child and both streams, and end() last, as it closes them and gives the exit status. The tests
 * compare replies word for word, so they pin the protocol.
 */
#include "camera_sdk_helper/tests/scripted_booth.h"

#include <fcntl.h>
#include <fstream>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// shutterhost as a child process. The booth is there for its bus.
class ShutterhostTest : public testing::Test {
protected:
    void start(const std::string &script = "") {
        const std::string file = testing::TempDir() + "shutterhost-" + std::to_string(getpid());
        std::ofstream(file) << script;
        // The child inherits the environment, so this has to be set before fork().
        setenv("BOOTH_CAMERA_SCRIPT", file.c_str(), 1);
        int in[2], out[2];
        // The sum is 0 only if both calls succeed. dup2() drops the close-on-exec flag from its
        // copies, so the child keeps nothing but its standard input and output.
        ASSERT_EQ(pipe2(in, O_CLOEXEC) + pipe2(out, O_CLOEXEC), 0);
        child_ = fork();
        if (child_ == 0) {
            dup2(in[0], STDIN_FILENO);
            dup2(out[1], STDOUT_FILENO);
            execl(SHUTTERHOST, SHUTTERHOST, nullptr);
            // Reached only if execl() failed. _exit() leaves the parent's copied stdio buffers
            // unwritten.
            _exit(127);
        }
        // If the parent kept out[1], reading would never see the end of the replies.
        close(in[0]);
        close(out[1]);
        commands_ = fdopen(in[1], "w");
        replies_ = fdopen(out[0], "r");
        EXPECT_EQ(line(), "READY shutterhost");
    }
    std::string line() {
        char *text = nullptr;
        size_t room = 0;
        const ssize_t length = getline(&text, &room, replies_);
        // The length counts the newline. At the end of the output it is -1, which gives an empty
        // line.
        const std::string line(text, size_t(std::max<ssize_t>(length - 1, 0)));
        free(text);
        return line;
    }
    std::string ask(const std::string &command) {
        std::fprintf(commands_, "%s\n", command.c_str());
        std::fflush(commands_);
        return line();
    }
    std::string bytes(size_t count) {
        std::string bytes(count, 0);
        bytes.resize(std::fread(bytes.data(), 1, count, replies_));
        return bytes;
    }
    int end() {
        // The end of its input lets the child finish, so this comes before the wait.
        fclose(commands_);
        int status = -1;
        waitpid(child_, &status, 0);
        fclose(replies_);
        unlink(getenv("BOOTH_CAMERA_SCRIPT"));
        return WEXITSTATUS(status);
    }

    ScriptedBooth booth_;

private:
    pid_t child_ = 0;
    FILE *commands_ = nullptr, *replies_ = nullptr;
};

} // namespace

TEST_F(ShutterhostTest, TakesAPhotoForWhoeverAsksInLines) {
    start();
    EXPECT_EQ(ask("open"), "ERR unknown command: open");
    // Two lines but one reply: the blank one is passed over, and the carriage return is dropped.
    EXPECT_EQ(ask(" \t\nlist\r"), "ERR EDSDK 未初始化");
    EXPECT_EQ(ask("init"), "OK");
    EXPECT_EQ(ask("list"), R"(OK [{"index":0,"portType":0,"batteryLevel":80,"model":"Canon EOS \"模拟\"",)"
                           R"("serial":"012345678901","firmware":"1.2","storageFreeMB":-1,"storageTotalMB":-1}])");
    EXPECT_EQ(ask("frame 0"), "ERR LiveView 未启动");
    EXPECT_EQ(ask("open 0"), "OK");
    EXPECT_EQ(ask("setprop 0 0x402 0x58"), "OK");
    EXPECT_EQ(ask("stat 0").substr(0, 40), R"(OK {"SaveTo":1,"CurrentStorage":null,"Cu)");
    EXPECT_EQ(ask("lvstart 0"), "OK");
    const std::string frame = ask("frame 0"), photo_start = "\xFF\xD8";
    ASSERT_TRUE(frame.starts_with("FRAME ")) << frame;
    // The count behind "FRAME " has to be read off in full, or the next reply would begin inside
    // the picture.
    EXPECT_TRUE(bytes(std::stoul(frame.substr(6))).starts_with(photo_start));
    const std::string image = ask("capture 0");
    ASSERT_TRUE(image.starts_with("IMAGE ")) << image;
    EXPECT_TRUE(bytes(std::stoul(image.substr(6))).ends_with("shot 00001"));
    EXPECT_EQ(ask("quit"), "BYE");
    EXPECT_EQ(end(), 0);
}

TEST_F(ShutterhostTest, EndsWhenTheSdkNeverReturns) {
    start("EdsCloseSession hang");
    EXPECT_EQ(ask("init"), "OK");
    EXPECT_EQ(ask("open 0"), "OK");
    EXPECT_EQ(ask("close 0"), "ERR close_timeout: EdsCloseSession 超过 3s 未完成（会话已坏）");
    // The host gives up by itself, with 2 where a normal end gives 0.
    EXPECT_EQ(end(), 2);
}
