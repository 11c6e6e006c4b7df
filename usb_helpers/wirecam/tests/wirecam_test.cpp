#include "platform/fake_eos_camera/tests/eos_on_usb.h" // before Qt, whose keywords are names in GLib

#include <QProcess>
#include <gtest/gtest.h>

TEST(Wirecam, ServesAProgramInAnotherLanguage) {
    EosOnUsb eos;
    QProcess python;
    python.setProcessChannelMode(QProcess::MergedChannels);
    python.start("python3", {WIRECAM_SCRIPT, WIRECAM_LIBRARY});
    ASSERT_TRUE(python.waitForFinished(60000));
    EXPECT_EQ(python.readAll().toStdString(), "all done\n");
    EXPECT_EQ(eos.claims(), 0);
    EXPECT_EQ(eos.photos(), 1);
}
