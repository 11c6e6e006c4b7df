/*
 * Checks the rules that need no webcam: which format is chosen from those offered, how a JPEG
 * without Huffman tables is completed, how a webcam gets its identity, and when video devices
 * count as usable. Caps written as text, a JPEG made here and temporary folders stand for the
 * hardware.
 */
#include <gst/gst.h> // before Qt, whose keywords are names in GLib

#include "platform/capture_devices/webcam_identity.h"
#include "platform/capture_devices/webcam_stream.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(WebcamFormat, MovesInTheLivePictureAndIsLargestInThePhoto) {
    gst_init(nullptr, nullptr);
    // A live format has to be fast enough: 2592 wide at 15 a second loses to 640 at 30, but serves
    // for photos, as JPEG rather than as raw pictures of the same size. H.264 is passed over, a
    // missing frame rate is accepted, and a range counts with its upper end. A width of 0 means
    // that nothing fits.
    const struct {
        const char *offered;
        int liveWidth, photoWidth;
        bool isPhotoJpeg;
    } cases[] = {
        {"image/jpeg,width=1920,height=1080,framerate={30/1,15/1};image/jpeg,width=3840,height=2160,framerate=30/1",
         3840, 3840, true},
        {"video/x-raw,format=YUY2,width=640,height=480,framerate=30/1;"
         "video/x-raw,format=YUY2,width=2592,height=1944,framerate=2/1;"
         "image/jpeg,width=2592,height=1944,framerate=15/1",
         640, 2592, true},
        {"video/x-raw,format=NV12,width=1920,height=1080,framerate=30/1;"
         "video/x-raw,format=NV12,width=3840,height=2160,framerate=30/1",
         1920, 3840, false},
        {"video/x-h264,width=1920,height=1080,framerate=30/1;video/x-raw,format=NV12,width=800,height=600", 800, 800,
         false},
        {"video/x-raw,format=YUY2,width=[32,1280],height=[32,720],framerate=[1/1,60/1]", 1280, 1280, false},
        {"video/x-h264,width=1920,height=1080,framerate=30/1", 0, 0, false},
    };
    for (const auto &one : cases) {
        GstCaps *offered = gst_caps_from_string(one.offered);
        EXPECT_EQ(liveFormat(offered).width, one.liveWidth) << one.offered;
        EXPECT_EQ(photoFormat(offered).width, one.photoWidth) << one.offered;
        EXPECT_EQ(photoFormat(offered).isJpeg, one.isPhotoJpeg) << one.offered;
        gst_caps_unref(offered);
    }
}

TEST(WebcamStream, CompletesThePhotosOfWebcams) {
    QImage picture(64, 64, QImage::Format_RGB32);
    picture.fill(Qt::red);
    const QByteArray whole = encodeLiveFrame(picture);
    QByteArray sent = whole;
    // Cuts out each table segment. Its two length bytes, high one first, count themselves but not
    // the marker, hence the 2: a length of 0x001F removes 33 bytes.
    for (qsizetype at; (at = sent.indexOf("\xFF\xC4")) >= 0;)
        sent.remove(at, 2 + (uchar(sent[at + 2]) << 8 | uchar(sent[at + 3])));
    // The four standard tables take at least 420 bytes, so a smaller loss would mean that the loop
    // missed some, and the next check would prove little.
    ASSERT_LT(sent.size(), whole.size() - 400);
    EXPECT_EQ(withHuffmanTables(sent), whole);
    // A JPEG that has its tables must not get them twice, and one that ends after its first bytes
    // comes back as it is.
    EXPECT_EQ(withHuffmanTables(whole), whole);
    EXPECT_EQ(withHuffmanTables("\xFF\xD8\xFF"), "\xFF\xD8\xFF");
}

TEST(WebcamIdentity, IsItsSerialNumberAndItsPlace) {
    const QTemporaryDir system;
    const QDir usb(system.filePath("usb1/1-4"));
    const QString video = usb.filePath("1-4:1.0/video4linux/video0");
    ASSERT_TRUE(QDir().mkpath(video));
    // These files lie in the USB device's folder, above the video node's, so the description has
    // to climb up to it. Their line ends mustn't get into the identity.
    for (const auto &[file, text] : {std::pair{"idVendor", "046d\n"}, {"serial", "A7\n"}, {"manufacturer", "Logi\n"}}) {
        QFile written(usb.filePath(file));
        ASSERT_TRUE(written.open(QFile::WriteOnly));
        written.write(text);
    }
    const CaptureDevice webcam = describeWebcam("C920", "pci-usb-0:4:1.0", video);
    EXPECT_EQ(webcam.uniqueId, "C920 A7 pci-usb-0:4:1.0");
    EXPECT_EQ(webcam.serialNumber + '@' + webcam.usbPort + " by " + webcam.manufacturer, "A7@1-4 by Logi");
    // Without a USB device above it, the name and the bus path have to do; in the next case the
    // empty parts leave no stray spaces behind.
    EXPECT_EQ(describeWebcam("Virtual", "video9", system.path()).uniqueId, "Virtual video9");
    EXPECT_EQ(describeWebcam("Unknown", "", "").uniqueId, "Unknown");
}

// No device at all counts as allowed, and one usable device is enough; the answer is no when there
// are devices and none of them can be used.
TEST(WebcamIdentity, OneUnreadableDeviceForbidsNoOther) {
    const QTemporaryDir devices;
    EXPECT_TRUE(mayUseVideoDevices(devices.path())) << "none is there";
    ASSERT_TRUE(QFile::link("/nowhere", devices.filePath("video0"))); // nobody can read this one, not even root
    EXPECT_FALSE(mayUseVideoDevices(devices.path()));
    // The mode lets its owner read it. Opening a fifo for reading normally blocks until somebody
    // writes, so a check that simply opened it would hang here.
    ASSERT_EQ(mkfifo(qPrintable(devices.filePath("video1")), 0600), 0);
    EXPECT_TRUE(mayUseVideoDevices(devices.path()));
}
