/*
 * Runs the gphoto2 program against a scripted camera on a played USB device, and checks what it
 * prints and which pictures it leaves. Each run() starts the program anew in a temporary folder,
 * where picture() looks for the files. The camera lives on between the runs of one test.
 */
#include "camera_on_usb.h" // before Qt, whose keywords are names in GLib

#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// gphoto2 knows the real bodies and nothing of this system: what it can use speaks the real protocol.
class Gphoto2 : public testing::TestWithParam<const char *> {
protected:
    std::string run(const QStringList &arguments) {
        QProcess gphoto2;
        gphoto2.setWorkingDirectory(folder_.path());
        // Error messages land in the returned text too, which the checks print when they fail.
        gphoto2.setProcessChannelMode(QProcess::MergedChannels);
        gphoto2.start("gphoto2", arguments);
        EXPECT_TRUE(gphoto2.waitForFinished(60000));
        return gphoto2.readAll().toStdString();
    }
    QImage picture(const QString &name) { return QImage(folder_.filePath(name)); }

    QTemporaryDir folder_;
    // Must be declared before onUsb_, which is built from it.
    std::shared_ptr<ScriptedCamera> camera_ = makeScriptedCamera(GetParam(), {.pace = 0.2});
    CameraOnUsb onUsb_{camera_};
};

TEST_P(Gphoto2, SeesChangesAndShoots) {
    const std::string summary = run({"--summary"});
    EXPECT_NE(summary.find("Model: " + camera_->model()), std::string::npos) << summary;

    const std::string preview = run({"--capture-preview", "--force-overwrite", "--filename", "preview.jpg"});
    // gphoto2 puts "thumb_" before the name it was given.
    EXPECT_FALSE(picture("thumb_preview.jpg").isNull()) << preview;

    // One run sets the ISO, reads it back and shoots, so all three share a connection.
    const std::string shot = run({"--set-config", "iso=400", "--get-config", "iso", "--capture-image-and-download",
                                  "--force-overwrite", "--filename", "photo.jpg"});
    EXPECT_NE(shot.find("Current: 400"), std::string::npos) << shot;
    EXPECT_EQ(picture("photo.jpg").width(), 3000) << shot;
}

// Each value goes to makeScriptedCamera() and also ends the test's name, so it may hold only
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Camera, Gphoto2, testing::Values("nikon"),
                         [](const auto &maker) { return std::string(maker.param); });
