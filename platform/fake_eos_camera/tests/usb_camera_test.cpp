/*
 * Drives the USB camera class against a played body, from identifying it through a session to
 * commands that hang or come too late. The fixture puts both at the same bus address, and its
 * helpers turn the asynchronous calls into blocking ones. Two tests stand apart from it: one reads
 * fault scripts, the other lets an independent program take a photo from the played body.
 */
#include "eos_on_usb.h" // before Qt, whose keywords are names in GLib

#include "platform/fake_eos_camera/fake_eos_script.h"
#include "platform/ptp_cameras/usb_ptp_camera.h"
#include "testing/wait.h"

#include <QCoreApplication>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <future>
#include <gtest/gtest.h>

namespace {

class UsbCamera : public testing::Test {
protected:
    // Counts only an opening without an error as done, so a refused session shows up as a wait
    // that fails.
    void open() {
        bool done = false;
        camera_.openSession([&](const QString &error) { done = error.isEmpty(); });
        ASSERT_TRUE(waitFor([&] { return done; }));
    }
    PtpReply send(uint16_t operation, const std::vector<uint32_t> &parameters = {}) {
        const PtpBytes command = ptpCommand(operation, 1, parameters);
        std::promise<PtpReply> answer;
        camera_.sendCommand({reinterpret_cast<const char *>(command.data()), qsizetype(command.size())}, {},
                            [&](const PtpReply &reply) { answer.set_value(reply); });
        // Blocks this thread until the reply is there, so the callback has to run on another one.
        // The wait also keeps the promise alive, which the callback holds by reference.
        return answer.get_future().get();
    }

    // Declared before the camera, so it is destroyed after it and the cable outlives its user. The
    // 9 is the address that the pipe below opens.
    EosOnUsb eos_{9};
    UsbPtpCamera camera_{"uid", {}, [] { return std::make_unique<PtpUsbPipe>(1, 9); }};
};

} // namespace

// Identifying must give the interface back: no claim is left after it, one is held during a
// session, and none after closing.
TEST_F(UsbCamera, TellsItsModelAndIsFreeUntilASessionOpens) {
    bool done = false;
    camera_.identify("Canon Digital Camera", [&] { done = true; });
    ASSERT_TRUE(waitFor([&] { return done; }));
    EXPECT_EQ(camera_.name(), "Canon EOS R100");
    EXPECT_EQ(camera_.identity().serialNumber, "000000000001");
    EXPECT_EQ(eos_.claims(), 0);
    EXPECT_TRUE(send(0x9114, {1}).error) << "no session yet";
    open();
    EXPECT_EQ(eos_.claims(), 1);
    EXPECT_FALSE(send(0x9115, {1}).error);
    EXPECT_GT(send(0x9116).data.size(), 512) << "more than a packet";
    done = false;
    camera_.closeSession([&](const QString &) { done = true; });
    ASSERT_TRUE(waitFor([&] { return done; }));
    EXPECT_EQ(eos_.claims(), 0);
}

TEST_F(UsbCamera, IsAnUnknownEosOnlyWhenAnotherProgramHasItAndNothingSpeaksAgainstIt) {
    const struct {
        // A pointer to a member lets each row choose which trouble set() switches on.
        bool PlayedUsbDevice::*state;
        const char *usbName, *name;
    } cases[] = {
        {&EosOnUsb::heldByAnother, "Canon Digital Camera", "Canon EOS 相机"},
        {&EosOnUsb::heldByAnother, "Canon Digital Rebel XT", "Canon EOS 相机"},
        {&EosOnUsb::heldByAnother, "Canon EOS 5D", "Canon EOS 5D"},
        {&EosOnUsb::heldByAnother, "Canon PowerShot A520", "Canon PowerShot A520"},
        {&EosOnUsb::heldByAnother, "CanoScan LiDE", "CanoScan LiDE"},
        {&EosOnUsb::unplugged, "Canon Digital Camera", "Canon Digital Camera"},
    };
    // The rows share one camera and one body, so each trouble is switched off again at the end of
    // its round. A USB name that already tells a model, or another kind of device, has to survive;
    // only the vague ones turn into the unknown EOS, and only while another program holds the
    // body.
    for (const auto &[state, usbName, name] : cases) {
        bool done = false;
        eos_.set(state);
        camera_.identify(usbName, [&] { done = true; });
        ASSERT_TRUE(waitFor([&] { return done; }));
        EXPECT_EQ(camera_.name(), name);
        eos_.set(state, false);
    }
}

// As when a booth was killed while a photo came over.
TEST_F(UsbCamera, IsAnUnknownEosWhileItIsSilent) {
    bool done = false;
    eos_.silent = true;
    eos_.trace();
    camera_.identify("Canon Digital Camera", [&] { done = true; });
    ASSERT_TRUE(waitFor([&] { return done; }));
    EXPECT_EQ(camera_.name(), "Canon EOS 相机");
    EXPECT_NE(eos_.trace().find("request 100; "), std::string::npos) << "what it may hang in is cancelled";
    eos_.silent = false;
    open();
    EXPECT_EQ(camera_.name(), "Canon EOS R100");
}

TEST_F(UsbCamera, DropsACommandThatHangsWhenTheNextOneComes) {
    open();
    eos_.silent = true;
    // This result is dropped; the check below expects the cancelling at the very start of what is
    // traced from here on.
    eos_.trace();
    const PtpBytes command = ptpCommand(0x9153, 1);
    camera_.sendCommand({reinterpret_cast<const char *>(command.data()), 12}, {},
                        [](const PtpReply &) { ADD_FAILURE() << "an answer nobody gave"; });
    ASSERT_TRUE(waitFor([&] { return eos_.lastOperation == 0x9153; }));
    eos_.silent = false;
    EXPECT_FALSE(send(0x9116).error);
    EXPECT_TRUE(eos_.trace().starts_with("request 100; ")) << "the hung one is cancelled";
    camera_.leaveBus();
    EXPECT_EQ(send(0x9116).error->code, PtpReply::sessionEndedCode);
}

TEST(FakeEosScript, NamesTheLineItDoesNotUnderstand) {
    // Three lines give two faults, since the first is only a comment.
    const auto faults = readFakeEosScript("# nothing\n0x9153 skip 2 times 75 code 0xA102\nnotice raw");
    ASSERT_EQ(faults.size(), 2);
    EXPECT_EQ(faults[0].times, 75);
    EXPECT_EQ(faults[0].value, 0xA102);
    EXPECT_EQ(faults[1].step, FakeEosFault::Notice);
    EXPECT_THROW(readFakeEosScript("0x9153 explode"), std::runtime_error);
    EXPECT_THROW(readFakeEosScript("9z silent"), std::runtime_error);
}

// An independent program that knows hundreds of cameras takes the played one for real.
TEST(PlayedEos, ShootsForOthersToo) {
    const EosOnUsb eos;
    const QTemporaryDir folder;
    QProcess gphoto2;
    gphoto2.setWorkingDirectory(folder.path());
    // The wrapper lets the child process see the played device in place of the real bus. The
    // relative file name puts the photo into the temporary folder.
    gphoto2.start("umockdev-wrapper", {"gphoto2", "--set-config", "iso=400", "--get-config", "iso", "--filename",
                                       "shot.jpg", "--capture-image-and-download"});
    EXPECT_TRUE(gphoto2.waitForFinished(60000));
    const QByteArray said = gphoto2.readAllStandardOutput() + gphoto2.readAllStandardError();
    EXPECT_TRUE(said.contains("Current: 400")) << said.toStdString();
    // An image that can't be loaded has width 0, so a missing photo fails here too.
    EXPECT_EQ(QImage(folder.filePath("shot.jpg")).width(), 3000) << said.toStdString();
}
