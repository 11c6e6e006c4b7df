/*
 * Runs the program in this process against a played USB device that answers from a list, which
 * allows checks of the exact commands, messages and exit codes. A test changes an answer or a
 * state of the device, often through a callback that fires at a chosen command, then runs an order
 * and looks at what was said and what was sent. The callback stays in place from one run to the
 * next until it is replaced.
 */
#include "platform/played_usb/played_usb_device.h" // before Qt, whose keywords are names in GLib

#include "dyesub_backend/queue_lookup.h"
#include "dyesub_backend/tests/tool_run.h"

#include <csignal>

using namespace dyesub;

namespace {

// Answers from a list and notes all other commands. It knows nothing of printing.
class Answers : public PlayedUsbDevice {
public:
    // Vendor, product and serial number are what the program searches for. The one interface is of
    // the printer class with a bulk pipe each way, out at 0x01 and in at 0x82, and its protocol is
    // not the one that is passed over as IPP.
    Answers()
        : PlayedUsbDevice({.vendor = 0x1452,
                           .product = 0x8B01,
                           .maker = "Dai Nippon Printing",
                           .model = "DS620",
                           .serial = serial,
                           .interfaces = {{7, 1, 2, {{0x01}, {0x82}}}}}) {
        received = [this](uint8_t, const Bytes &bytes) { take(bytes); };
    }

    std::map<std::string, std::string> answers{
        {"FVER", "DS620 01.40"},       {"SERIAL_NUMBER", serial},
        {"MEDIA", "MED0310"},          {"MEDIA_EXT_CODE", "0000000000"},
        {"MQTY_DEFAULT", "MQTY0200"},  {"STATUS", "00000"},
        {"MQTY", "MQTY0150"},          {"PQTY", "PQTY0000"},
        {"PANORAMA_PRINT", "00000"},   {"FREE_PBUFFER", "FBP02"},
        {"COUNTER_LIFE", "L=0001000"}, {"COUNTER_P", "P=0000500"},
    };
    // Called when the command has been answered or noted, so what it changes takes effect from the
    // next one on.
    std::function<void(const std::string &command)> then = [](const std::string &) {}; // after each command
    std::string commands;

private:
    // A transfer need not match a command: a plane comes in several and may end in the middle. The
    // bytes are collected until the head and the announced content are there.
    void take(const Bytes &bytes) {
        stream_.insert(stream_.end(), bytes.begin(), bytes.end());
        while (stream_.size() >= command_size) {
            const std::string length(stream_.begin() + 24, stream_.begin() + 32);
            const size_t size = command_size + size_t(std::atoi(length.c_str()));
            if (stream_.size() < size) return;
            std::string name(stream_.begin() + 8, stream_.begin() + 24);
            // The name is filled up with blanks. If there is nothing else, npos + 1 is 0 and the
            // name becomes empty.
            name.erase(name.find_last_not_of(' ') + 1);
            if (const auto answer = answers.find(name); answer != answers.end()) {
                // Eight digits with the length, then the text with its carriage return, which is
                // counted in the length. This is the order in which UsbPrinter::ask reads them.
                const std::string text = answer->second + "\r";
                // Eight digits and the closing zero.
                char head[9];
                std::snprintf(head, sizeof head, "%08zu", text.size());
                send(0x82, Bytes(head, head + 8));
                send(0x82, Bytes(text.begin(), text.end()));
            } else {
                commands += name + " ";
            }
            stream_.erase(stream_.begin(), stream_.begin() + ptrdiff_t(size));
            then(name);
        }
    }

    Bytes stream_;
};

class PanoramaTool : public ToolRun {
protected:
    // As the counters of a printer that has cut a panorama.
    void cutAfter(int panels) {
        // Set back to the start, so that a second call in the same test begins from known
        // counters.
        printer_.answers["COUNTER_LIFE"] = "L=0001000";
        printer_.answers["COUNTER_P"] = "P=0000500";
        // The count lives in the callback and begins at 0 with each call.
        printer_.then = [this, panels, sent = 0](const std::string &command) mutable {
            // Only START is counted, and only the last panel of a panorama moves the counters.
            // With 2 panels the fourth START makes them 1008 and 502.
            if (command != "START" || ++sent % panels) return;
            printer_.answers["COUNTER_LIFE"] = "L=000" + std::to_string(1000 + 2 * sent);
            printer_.answers["COUNTER_P"] = "P=0000" + std::to_string(500 + sent / panels);
        };
    }

    Answers printer_;
};

} // namespace

TEST_F(PanoramaTool, PrintsAndProvesEachCut) {
    cutAfter(2);
    EXPECT_EQ(print("2", "2"), "preparing sending printing sending printing completed ");
    EXPECT_EQ(exit_status_, 0);
    EXPECT_EQ(last_["completedCopies"], 2);
    EXPECT_EQ(last_["submittedPanels"], 4);
    // MULTICUT stands only before the last of two panels, while QTY and OVERCOAT are sent before
    // both. With three panels, as below, they come once for all.
    const std::string first = "QTY OVERCOAT CONT_PANORAMA YPLANE MPLANE CPLANE START ",
                      last = "QTY OVERCOAT MULTICUT CONT_PANORAMA YPLANE MPLANE CPLANE START ";
    EXPECT_EQ(printer_.commands, first + last + first + last);
    // The interface has been given back by the end of the program.
    EXPECT_EQ(printer_.claims(), 0);

    printer_.commands.clear();
    cutAfter(3);
    printer_.answers["STATUS"] = "00900"; // asleep
    EXPECT_EQ(print("3"), "preparing sending printing completed ");
    const std::string panel = "CONT_PANORAMA YPLANE MPLANE CPLANE START ";
    EXPECT_EQ(printer_.commands, "QTY OVERCOAT " + panel + panel + panel);
}

TEST_F(PanoramaTool, TellsThePaperThatIsLeft) {
    // The driver of the system has the interface, so it must be detached for the questions and
    // come back afterwards.
    printer_.set(&PlayedUsbDevice::heldByKernel);
    EXPECT_EQ(run({"status"}), "status ");
    EXPECT_TRUE(printer_.heldByKernel) << "again";
    // A QJsonObject sorts its keys, which makes the compact text comparable as a whole.
    EXPECT_EQ(
        QJsonDocument(last_["evidence"].toObject()).toJson(QJsonDocument::Compact).toStdString(),
        R"({"counterL":1000,"counterP":500,"deviceStatus":65537,"mediaRemaining":150,"mediaUnit":"6x8","mostPanels":3,)"
        R"("panoramaStatus":0,"pendingQuantity":0,"status":0,"transport":"macos-usb"})");
    // Nothing, a prefix without digits, and digits broken by a letter: none of them may pass for a
    // number of sheets.
    for (const char *garbage : {"", "MQTY", "MQTY01x0"}) {
        printer_.answers["MQTY"] = garbage;
        EXPECT_EQ(run({"status"}), "waiting failed ");
        EXPECT_EQ(message(), "无法读取完整 DS620 硬件状态");
    }
}

TEST_F(PanoramaTool, SendsNothingToAPrinterThatCantFinish) {
    struct {
        const char *question, *answer, *message;
    } cases[] = {
        {"FVER", "DS620 01.31", "需要支持连续全景的 DS620 固件及普通 6×8 相纸"},
        {"MEDIA", "MED0300", "需要支持连续全景的 DS620 固件及普通 6×8 相纸"},
        {"MEDIA_EXT_CODE", "0000000001", "需要支持连续全景的 DS620 固件及普通 6×8 相纸"},
        {"SERIAL_NUMBER", "DS6OTHER", "打印机序列号与所选系统队列不一致"},
        {"MQTY", "MQTY0003", "DS620 尚未就绪、环境不适合全景或相纸不足"},
        {"STATUS", "01100", "DS620 尚未就绪、环境不适合全景或相纸不足"},
        {"STATUS", "nonsense", "DS620 尚未就绪、环境不适合全景或相纸不足"},
    };
    for (const auto &[question, answer, text] : cases) {
        // The good answer is kept and put back after the run, so each case has one fault only.
        // MQTY0003 is one short, as two panels need 4.
        const std::string sound = std::exchange(printer_.answers[question], answer);
        EXPECT_TRUE(print("2").ends_with("failed ")) << answer;
        EXPECT_EQ(message(), text) << answer;
        EXPECT_EQ(exit_status_, 1);
        printer_.answers[question] = sound;
    }
    {
        // Lives only in this block, which frees the printer for the cases below.
        const PrinterLock other(serial);
        ASSERT_TRUE(other.is_held());
        EXPECT_EQ(print("2"), "failed ");
        EXPECT_EQ(message(), "DS620 正由其他全景任务使用");
    }
    printer_.set(&PlayedUsbDevice::heldByAnother);
    EXPECT_EQ(print("2"), "failed ");
    EXPECT_EQ(message(), "DS620 USB 接口被占用，请等待其他打印任务完成");
    printer_.set(&PlayedUsbDevice::heldByAnother, false);

    // A disabled queue keeps its job waiting, so there is surely one when the order comes.
    ASSERT_EQ(std::system("cupsdisable ds620 && lp -d ds620 /etc/hostname > /dev/null"), 0);
    EXPECT_EQ(print("2"), "failed ");
    EXPECT_EQ(message(), "DS620 的系统队列仍有任务，请完成后再提交全景");
    ASSERT_EQ(std::system("cancel -a ds620 && cupsenable ds620"), 0);
    // Over all these cases only questions were asked; no other command reached the printer.
    EXPECT_EQ(printer_.commands, "");
}

// Once the first panel is on its way, nothing is a plain failure any more.
TEST_F(PanoramaTool, IsUncertainOnceItHasBegun) {
    // Replaces the callback of the case before, so just one event is armed at a time.
    const auto at = [this](const char *command, std::function<void()> what) {
        printer_.then = [=](const std::string &name) {
            if (name == command) what();
        };
    };
    // The first panel is not complete and counts as 0, but part of it has left, and that is enough
    // for uncertain.
    at("MPLANE", [this] { printer_.set(&PlayedUsbDevice::unplugged); });
    EXPECT_EQ(print("2"), "preparing sending printing uncertain ");
    EXPECT_EQ(message(), "全景传输中断，请核对出纸后处理");
    EXPECT_EQ(last_["submittedPanels"], 0);
    printer_.set(&PlayedUsbDevice::unplugged, false);

    at("START", [this] { printer_.answers["STATUS"] = "01300"; });
    EXPECT_TRUE(print("2").ends_with("uncertain "));
    EXPECT_EQ(last_["submittedPanels"], 1) << "it jams with the first panel";
    printer_.answers["STATUS"] = "00000";

    // Nothing goes wrong here, but the counters don't move, so the cut is never confirmed within
    // the limit.
    at("", [] {});
    EXPECT_TRUE(print("2").ends_with("uncertain "));
    EXPECT_EQ(message(), "未获得完整切纸确认，请核对成品，禁止自动重打");

    // The wish to cancel comes after the first START, when the paper can't be called back.
    at("START", [this] { QFile(cancel_).open(QIODevice::WriteOnly); });
    EXPECT_TRUE(print("2").ends_with("uncertain "));
    EXPECT_EQ(exit_status_, 12);
    QFile::remove(cancel_);

    at("START", [this] { printer_.set(&PlayedUsbDevice::busy); });
    // The printer takes nothing more, so the time for sending is what ends the run.
    limits_.sending = Time(300);
    EXPECT_TRUE(print("2").ends_with("uncertain "));
    EXPECT_EQ(exit_status_, 10);
    EXPECT_TRUE(last_["evidence"].toObject()["timeout"].toBool());
}

TEST_F(PanoramaTool, StopsBeforeItHasBegun) {
    // Not a refusal but a reason to wait, which keeps the program asking long enough for the
    // events below.
    printer_.answers["PANORAMA_PRINT"] = "10001"; // too warm
    printer_.then = [this](const std::string &name) {
        if (name == "PANORAMA_PRINT") QFile(cancel_).open(QIODevice::WriteOnly);
    };
    EXPECT_TRUE(print("2").ends_with("cancelled "));
    QFile::remove(cancel_);
    printer_.then = [](const std::string &name) {
        // Raised in the test's own process: the program has to catch it and report a failure
        // instead of ending the tests.
        if (name == "PANORAMA_PRINT") std::raise(SIGTERM);
    };
    EXPECT_TRUE(print("2").ends_with("failed "));
    EXPECT_EQ(printer_.commands, "");
}
