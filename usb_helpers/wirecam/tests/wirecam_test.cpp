#include "platform/fake_eos_camera/tests/eos_on_usb.h" // before Qt, whose keywords are names in GLib

#include <QProcess>
#include <gtest/gtest.h>

namespace {

struct Program : QProcess {
    explicit Program(const QString &way = {}) {
        setProcessChannelMode(QProcess::ForwardedErrorChannel);
        start("python3", {WIRECAM_SCRIPT, WIRECAM_LIBRARY, way});
    }
    std::string end() {
        EXPECT_TRUE(waitForFinished(60000));
        return readAll().toStdString();
    }
};

} // namespace

TEST(Wirecam, ServesAProgramInAnotherLanguageAlsoAfterACrash) {
    for (const uint16_t product : {EosOnUsb::usual, EosOnUsb::deafOnceClosed}) {
        EosOnUsb eos(0, product);
        EXPECT_EQ(Program().end(), "all done\n");
        EXPECT_EQ(eos.claims(), 0);
        Program("crash").end();
        EXPECT_EQ(Program().end(), "all done\n");
        EXPECT_EQ(eos.photos(), 2);
    }
}

TEST(Wirecam, TellsSilenceFromAnAnswer) {
    EosOnUsb eos;
    eos.asked = [](const EosOnUsb::Request &, const PtpBytes &) { return PtpBytes(); }; // takes commands there, too
    Program program("silence");
    ASSERT_TRUE(program.waitForReadyRead(60000));
    eos.silent = true;
    program.write("\n");
    EXPECT_EQ(program.end(), "it may fall silent\n-1 bulk IN: LIBUSB_ERROR_TIMEOUT\n"
                             "-1 bulk IN after ctrl: LIBUSB_ERROR_TIMEOUT\n1\n");
}
