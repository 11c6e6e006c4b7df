/*
 * Tests cameras that are reached over the network: how an mDNS answer is read, how a PTP/IP link
 * copes with arbitrary bytes, and how the driver finds, shows and shoots with a scripted camera.
 * Hand-built and damaged packets go straight to the readers, while the later tests talk to a
 * WifiCamera or a ScriptedNetworkPlug over sockets. The tests with a driver set
 * BOOTH_NETWORK_CAMERAS before they build it, wait until the camera is there and call
 * async::finishAll while the driver still exists.
 */
#include "base/wait.h"
#include "base/worker.h"
#include "platform/scripted_cameras/scripted_network_plug.h"
#include "ptp/ptpip_driver.h"
#include "testing/wait.h"
#include "testing/wifi_camera.h"

#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>
#include <sys/socket.h>

using namespace std::chrono_literals;

namespace {

// In milliseconds, as QProcess::waitForFinished takes them.
constexpr int patience = 60'000; // on a busy machine

// Each label follows its own length and a zero byte ends the name, so _ptp, _tcp, local takes 5 +
// 5 + 6 + 1 = 17 bytes. Labels have to stay below 64 bytes, since a length byte with its two top
// bits set marks a pointer.
QByteArray dnsName(const QByteArrayList &labels) {
    QByteArray name;
    for (const QByteArray &label : labels)
        name += char(label.size()) + label;
    return name + '\0';
}

// Between type and data stand the class 1, a lifetime of 0x78 = 120 seconds and the length of the
// data. The upper byte of that length is the fixed zero at the end of the literal, so `data` has
// to stay below 256 bytes.
QByteArray record(const QByteArray &name, char type, const QByteArray &data) {
    return name + '\0' + type + QByteArray("\0\1\0\0\0\x78\0", 7) + char(data.size()) + data;
}

// As a camera answers: pointer, service, texts and address. `service` is a pointer to the name in the first record.
QByteArray answerOf(const QByteArray &instance) {
    // 0xC00C points to offset 12, just behind the DNS header, where the first record's name
    // begins.
    const QByteArray service("\xC0\x0C", 2), name = char(instance.size()) + instance + service;
    const QByteArray host = dnsName({"eosr6", "local"});
    // The last byte set in the header, byte 7, counts the four answers. Their types are 12 for the
    // pointer, 33 for the service, 16 for the texts and 1 for the address. The service holds
    // priority, weight and then the port, 0x3D7C = 15740; the address is 10.0.0.7.
    return QByteArray("\0\0\x84\0\0\0\0\4\0\0\0\0", 12) + record(dnsName({"_ptp", "_tcp", "local"}), 12, name) +
           record(name, 33, QByteArray("\0\0\0\0\x3D\x7C", 6) + host) + record(name, 16, QByteArray("\5id=R6\2on", 9)) +
           record(host, 1, QByteArray("\x0A\0\0\7", 4));
}

} // namespace

TEST(MdnsCameraAnswer, TellsWhereACameraIs) {
    const QHostAddress sender("10.0.0.9");
    const MdnsCameraAnswer expected{"EOS R6 婚礼", QHostAddress("10.0.0.7"), 15740, {{"id", "R6"}, {"on", ""}}};
    const QByteArray answer = answerOf("EOS R6 婚礼");
    EXPECT_EQ(readMdnsCameraAnswer(answer, sender), QList{expected});
    EXPECT_TRUE(readMdnsCameraAnswer(mdnsCameraQuestion(), sender).isEmpty());
    // Lowers the count in byte 7 from 4 to 3, so the reader stops before what is left of the
    // address record. Without an address in the answer, the sender's has to step in.
    const QByteArray withoutAddress = answer.chopped(25).replace(7, 1, "\3");
    EXPECT_EQ(readMdnsCameraAnswer(withoutAddress, sender).value(0).address, sender);

    // A name that goes on at its own beginning would have the booth read it for minutes.
    const QByteArray part(60, 'a'), start("\xC0\x0C", 2), itself("\xC0\x27", 2);
    // With its pointer intact a name of 60 letters is read, so the empty result below comes from
    // the loop alone.
    EXPECT_EQ(readMdnsCameraAnswer(answerOf(part), sender).size(), 1);
    // The instance's name begins at 12 + 17 + 10 = 39 = 0x27: the header, the service's name and
    // the fixed fields of the first record. 0xC027 behind the letters thus leads back to their own
    // length byte, and following it would never end.
    EXPECT_TRUE(readMdnsCameraAnswer(answerOf(part).replace(part + start, part + itself), sender).isEmpty());

    // Whatever a stranger sends, reading it ends.
    std::mt19937 random(1);
    for (int round = 0; round < 20'000; ++round) {
        // Keeps at least one byte, since the damage below takes a remainder by the size.
        QByteArray damaged = answer.first(1 + qsizetype(random() % size_t(answer.size())));
        for (int i = 0; i < 4; ++i)
            damaged[qsizetype(random() % size_t(damaged.size()))] = char(random());
        // The result doesn't matter: the test passes if each call comes back.
        readMdnsCameraAnswer(damaged, sender);
    }
    EXPECT_EQ(cameraMakerOf("X-T4"), "Fuji");
    EXPECT_EQ(cameraMakerOf("ILCE-7M4"), "Unknown");
}

// Whatever comes from the network, reading it ends, and never waits for more than was sent.
TEST(PtpIp, SurvivesWhatIsNoCamera) {
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        int ends[2];
        ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends), 0);
        // The link is given ends[0]; the test itself closes only the other end.
        PtpIpLink link(ends[0]);
        PtpBytes sent;
        while (random() % 4 != 0) {
            // A packet is a length, a type and up to 39 bytes of content that needn't agree with
            // the length. Most lengths stay below 40, so that some packets pass as whole, and
            // about one in eight is any 32-bit number.
            ptpAppend32(sent, random() % 8 == 0 ? uint32_t(random()) : uint32_t(random() % 40));
            ptpAppend32(sent, uint32_t(random() % 15));
            sent.resize(sent.size() + random() % 40);
        }
        ::send(ends[1], sent.data(), sent.size(), 0);
        ::close(ends[1]);
        // The sender has closed its end by now, so after the last byte the link meets the end of
        // the stream.
        size_t received = 0;
        try {
            while (const auto packet = link.receive(1ms))
                received += 8 + packet->content.size();
        } catch (const Problem &) {
        }
        EXPECT_LE(received, sent.size());
    }
}

TEST(PtpIp, ACameraOnTheNetworkAppearsShowsItselfAndShoots) {
    qputenv("BOOTH_NETWORK_CAMERAS", "1");
    WifiCamera nikon({}, "ptpip");
    PtpIpDriver driver;
    driver.start();
    const QString key = nikon.deviceKey();
    // Asks the driver anew each time and returns a copy, because findCamera points into a list
    // that dies with this call.
    const auto listed = [&] {
        const CameraList cameras = async::wait(driver.listDevices());
        const CameraDescriptor *camera = findCamera(cameras, key);
        return camera ? std::optional(*camera) : std::nullopt;
    };
    ASSERT_TRUE(waitFor([&] { return listed().has_value(); }));
    EXPECT_TRUE(listed()->name.startsWith("Nikon Z 6 模拟"));
    EXPECT_TRUE(listed()->body.isEmpty()); // nobody has connected it

    // As the booth does it: a live picture that fails is started anew.
    const auto showsItself = [&] {
        std::unique_ptr<LiveFrames> frames;
        QByteArray frame;
        bool isNeeded = true;
        // std::exchange clears the flag before the stream is made, so each failure or end leads to
        // one new stream at the next poll. The slots only set the flag: replacing `frames` inside
        // them would destroy the object whose signal is being delivered.
        const auto hasFrame = [&] {
            if (std::exchange(isNeeded, false)) {
                frames = driver.liveViewFrames(key);
                QObject::connect(frames.get(), &LiveFrames::frame, [&](const QByteArray &jpeg) { frame = jpeg; });
                QObject::connect(frames.get(), &LiveFrames::failed, [&] { isNeeded = true; });
                QObject::connect(frames.get(), &LiveFrames::ended, [&] { isNeeded = true; });
            }
            return !frame.isEmpty();
        };
        return waitFor(hasFrame) && !QImage::fromData(frame).isNull();
    };
    EXPECT_TRUE(showsItself());
    const QByteArray first = async::wait(driver.capture(key, {.id = "1"}));
    EXPECT_EQ(QImage::fromData(first).width(), 3000);
    EXPECT_NE(async::wait(driver.capture(key, {.id = "2"})), first);
    EXPECT_TRUE(showsItself());
    // The body was empty before the first connection and is filled in now that the camera has been
    // used.
    EXPECT_TRUE(listed()->body.startsWith("nikon "));
    async::finishAll(30s);
}

// Carried out of the Wi-Fi, and back at another address, in the middle of whatever the camera does.
TEST(PtpIp, EachPhotoGoesToItsOwnShotWhereverTheCameraIsCarried) {
    qputenv("BOOTH_NETWORK_CAMERAS", "1");
    PhotosOfShots photos;
    WifiCamera nikon(photos.folder(), "ptpip");
    PtpIpDriver driver;
    // A photo may arrive after its capture() has failed, and then comes by this signal with the id
    // of its shot. `photos` is declared before the driver and so outlives the connection.
    QObject::connect(&driver, &CameraDriver::photoCameLate,
                     [&](const LatePhoto &photo) { photos.addLate(photo.shotId, photo.jpeg); });
    driver.start();
    const QString key = nikon.deviceKey();
    const auto isConnected = [&] {
        try {
            async::wait(driver.connectCamera(key));
            return true;
        } catch (const Problem &) {
            return false;
        }
    };
    std::mt19937 random(5);
    // An unset, unreadable or zero variable gives 0, for which ?: takes 5.
    const int rounds = qEnvironmentVariableIntValue("WIFI_WALK_ROUNDS") ?: 5;
    QByteArray photo;
    // Goes on past the set rounds until a capture brings a photo, so the test can't pass on
    // failures alone. The ASSERT_LT below allows 19 further rounds.
    for (int round = 1; round <= rounds || photo.isEmpty(); ++round) { // then the camera has its peace
        ASSERT_TRUE(waitFor(isConnected)) << round;
        ASSERT_LT(round, rounds + 20);
        // In about half of the rounds live view runs beside the capture.
        const auto frames = random() % 2 ? driver.liveViewFrames(key) : nullptr;
        // The walk begins up to 899 ms from now, at whatever point the capture has reached by
        // then.
        if (round <= rounds) QTimer::singleShot(int(random() % 900), [&] { nikon.goWrong("away 100"); });
        // The camera's own count tells whether it fired, since a capture can fail after the
        // shutter has gone.
        const int before = nikon.shots();
        photo.clear();
        try {
            photo = async::wait(driver.capture(key, {.id = QString::number(round)}));
        } catch (const Problem &) {
        }
        nikon.goWrong("count");
        // Notes how often the camera fired for this id together with the photo, which is empty if
        // capture() failed. A late photo is matched by the same id.
        photos.add(QString::number(round), nikon.shots() - before, photo);
    }
    EXPECT_EQ(photos.problem().toStdString(), "");
    async::finishAll(30s);
}

TEST(PtpIp, ADeviceFromBeforeTheStandardShowsItselfAndShoots) {
    const auto camera = makeScriptedCamera("nikon", {.pace = 0.1, .isOld = true});
    ScriptedNetworkPlug plug(camera);
    ASSERT_TRUE(plug.listen(QHostAddress::LocalHost));
    // The session's calls block, so they run in a thread of their own and leave this one to
    // async::wait. The port is copied, so that thread doesn't touch the plug.
    auto using_ = async::inOwnThread([port = plug.serverPort()] {
        const PtpIpGuest booth{QUuid::createUuid(), "booth"};
        const auto session = PtpSession::open(connectPtpIp(QHostAddress::LocalHost, port, booth, {}), {});
        session->startLiveView();
        const auto deadline = std::chrono::steady_clock::now() + 30s;
        while (!session->liveFrame())
            if (std::chrono::steady_clock::now() > deadline) return PtpBytes();
        session->stopLiveView();
        session->setProperty(0x500F, 400);
        session->settle([](const PtpBytes &) {});
        session->fire();
        return session->awaitPhoto(30s).value_or(PtpBytes());
    });
    const PtpBytes photo = async::wait(std::move(using_));
    const QByteArray taken = camera->latestPhoto();
    // Where char is signed, the byte 0xFF would be -1 and not equal to 255, so the camera's bytes
    // are converted first.
    EXPECT_TRUE(std::ranges::equal(photo, taken, {}, {}, [](char byte) { return uint8_t(byte); }));
    // Two empty arrays would be equal as well, so the photo has to have content.
    EXPECT_FALSE(taken.isEmpty());
}

// gphoto2 knows the real protocol and nothing of this system.
TEST(PtpIp, AnotherProgramSetsTheScriptedCameraAndShoots) {
    const WifiCamera nikon({}, "ptpip");
    const QTemporaryDir folder;
    QProcess gphoto2;
    gphoto2.setWorkingDirectory(folder.path());
    gphoto2.setProcessChannelMode(QProcess::MergedChannels);
    // Both places of %1 receive the same port.
    gphoto2.start("gphoto2", {"--port", QString("ptpip:127.0.0.1:%1:%1").arg(nikon.port()), "--set-config", "iso=400",
                              "--get-config", "iso", "--capture-image-and-download", "--filename", "photo.jpg"});
    ASSERT_TRUE(gphoto2.waitForFinished(patience));
    const QByteArray said = gphoto2.readAll();
    // With the channels merged, `said` holds gphoto2's errors too, and a failure prints them.
    EXPECT_TRUE(said.contains("Current: 400")) << said.toStdString();
    EXPECT_EQ(QImage(folder.filePath("photo.jpg")).width(), 3000) << said.toStdString();
}
