/*
 * Checks the driver for Canon cameras on the Wi-Fi against WifiCamera, a simulated camera that can
 * be told by goWrong() to lose, cut, delay or refuse answers. The main rule is that a photo
 * belongs to the shot that caused it: it comes back from capture(), or later through photoCameLate
 * with the id of its shot, and never as somebody else's. Late photos are looked for when
 * discover() runs, so the tests call it again and again. The camera has to be added before it can
 * be listed, shown or shot with. A table test of the value codes stands apart from all this.
 */
#include "base/wait.h"
#include "cameras/ccapi_driver.h"
#include "cameras/ccapi_values.h"
#include "testing/wait.h"
#include "testing/wifi_camera.h"

#include <QNetworkProxy>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;

namespace {

struct CanonOnTheWifi : testing::Test {
    // Declared before the camera, which is given this folder when it is constructed.
    PhotosOfShots photos;
    WifiCamera canon{photos.folder()};
    CanonCcapiDriver driver;
    const QString key = canon.deviceKey();
    std::vector<LatePhoto> late;

    CanonOnTheWifi() {
        canon.goWrong("storing 30");
        // The signal is the only way a photo arrives after its capture() has failed, so the tests
        // collect it here.
        QObject::connect(&driver, &CameraDriver::photoCameLate,
                         [this](const LatePhoto &photo) { late.push_back(photo); });
    }
    // The body runs while the members still exist, so outstanding work can end before the driver
    // and the camera go.
    ~CanonOnTheWifi() override { async::finishAll(60s); }

    bool add() { return async::wait(driver.add("127.0.0.1", canon.port())); }
    QByteArray shoot(const QString &id) { return async::wait(driver.capture(key, {.id = id})); }
    // Calls discover() in each round and compares for equality, so one photo too many fails as
    // well. With 0 it succeeds after a single look, if nothing has come.
    bool getsLate(size_t photos) { // whenever it looks at the camera
        return waitFor([&] { return async::wait(driver.discover()), late.size() == photos; });
    }
    bool showsItself() {
        QByteArray frame;
        const auto frames = driver.liveViewFrames(key);
        QObject::connect(frames.get(), &LiveFrames::frame, [&](const QByteArray &jpeg) { frame = jpeg; });
        // A frame counts only if it decodes to an image. The stream ends with this function, since
        // nobody else owns it.
        return waitFor([&] { return !frame.isEmpty(); }) && !QImage::fromData(frame).isNull();
    }
};

} // namespace

TEST(CcapiValues, StandForTheCamerasWords) {
    using namespace ccapi;
    // An empty code means that the word has no value here. The case matters ("auto" is -1, "AUTO"
    // is nothing), and so does the property: 0x407 takes not even "1".
    const struct {
        quint32 property;
        const char *word;
        std::optional<int> code;
    } read[] = {{iso, "auto", -1},
                {iso, "AUTO", {}},
                {iso, "125", 72},
                {iso, "16000", 10240},
                {aperture, "f5.6", 28},
                {aperture, "1.3", {}},
                {shutterSpeed, "0\"5", 27},
                {shutterSpeed, "1/125", 48},
                {whiteBalance, "shade", 6},
                {whiteBalance, "none", {}},
                {0x407, "1", {}}};
    for (const auto &[property, word, code] : read)
        EXPECT_EQ(codeOf(property, word), code) << word;
    // Reading "auto" gives -1, yet 80 is written as "auto" too, so the two directions aren't exact
    // mirrors.
    EXPECT_EQ(wordFor(iso, 80), "auto");
    EXPECT_EQ(wordFor(iso, 72), "125");
    // 48 is 1/125, but 47 has no word. Such a code must give nothing rather than the nearest
    // speed.
    EXPECT_EQ(wordFor(shutterSpeed, 47), std::nullopt);
    EXPECT_EQ(wordFor(whiteBalance, 8), std::nullopt);
}

TEST_F(CanonOnTheWifi, IsListedShowsItselfShootsAndIsSet) {
    ASSERT_TRUE(add());
    const CameraList cameras = async::wait(driver.listDevices());
    ASSERT_EQ(cameras.size(), 1);
    EXPECT_EQ(cameras[0].name, "Canon EOS R6");
    EXPECT_EQ(cameras[0].body, "canon simulated-wifi");
    EXPECT_EQ(cameras[0].batteryPercent, -1);

    EXPECT_TRUE(showsItself());
    const QByteArray photo = shoot("1");
    EXPECT_EQ(QImage::fromData(photo).width(), 300);
    EXPECT_NE(shoot("2"), photo);
    EXPECT_TRUE(showsItself());

    // The camera's spelling differs from the driver's own, so reading the value back as 24 shows
    // that both are understood.
    async::wait(driver.setProperty(key, ccapi::aperture, 24)); // which it writes as "f4.0"
    EXPECT_EQ(async::wait(driver.getProperty(key, ccapi::aperture)).current, 24);
    EXPECT_EQ(async::wait(driver.getProperty(key, ccapi::iso)).options, (std::vector<qint64>{-1, 64, 93, 125, 10240}));
}

TEST_F(CanonOnTheWifi, GivesEachPhotoToItsOwnShot) {
    ASSERT_TRUE(add());
    // A lost answer to the shutter button fails the shot although the camera fired: one shot, and
    // its photo comes late. Both refusals are a 503, but a busy camera is asked again until the
    // one shot succeeds, while a missing focus fails at once with no shot and no photo.
    const struct {
        const char *fault;
        const char *code; // of the failed shot; empty: it goes well
        int shots;
        bool isLate; // its photo comes later
    } cases[] = {
        {"shutterbutton lost", "CAMERA_UNREACHABLE", 1, true},
        {"IMG_ short", "CAMERA_UNREACHABLE", 1, true},
        {"IMG_ login", "FOREIGN_ANSWER", 1, true},
        {"shutterbutton times 3 refuse 503 Device busy", "", 1, false},
        {"shutterbutton refuse 503 Out of focus", "CAMERA_REFUSED", 0, false},
        {"raw jpeg", "", 1, false},
    };
    QByteArray before;
    for (const auto &[fault, code, shots, isLate] : cases) {
        SCOPED_TRACE(fault);
        late.clear();
        // The camera counts its shots over the whole test, so a case looks at the difference.
        const int fired = canon.shots();
        canon.goWrong(fault);
        QString problem;
        QByteArray photo;
        try {
            photo = shoot("first");
        } catch (const Problem &failure) {
            problem = failure.code();
        }
        EXPECT_EQ(problem, code);
        EXPECT_EQ(canon.shots() - fired, shots);
        // The next shot must get a photo of its own, not the one still owed to the failed shot.
        const QByteArray next = shoot("next");
        EXPECT_NE(next, photo);
        EXPECT_NE(next, before);
        // Has to be an ASSERT, because late[0] is read right after it.
        ASSERT_TRUE(getsLate(isLate ? 1 : 0));
        if (isLate) {
            EXPECT_EQ(late[0].shotId, "first");
            EXPECT_NE(late[0].jpeg, next);
            EXPECT_NE(late[0].jpeg, before);
        }
        // Carried into the next case, so a photo left over from this one would be noticed there.
        before = next;
    }
}

TEST_F(CanonOnTheWifi, ShootsOnWhileAnEarlierPhotoIsStuck) {
    ASSERT_TRUE(add());
    // Both faults name the first photo, so they hold up its first transfer and then the later
    // attempt to fetch it, while the second photo is free.
    canon.goWrong("IMG_0001 short");
    canon.goWrong("IMG_0001 silent");
    EXPECT_THROW(shoot("stuck"), Problem);
    async::wait(driver.discover());
    QTest::qWait(200); // now it is fetched again
    QElapsedTimer time;
    time.start();
    const QByteArray next = shoot("next");
    EXPECT_LT(time.elapsed(), 10'000);
    // The stuck photo is still missing here, so the new shot didn't get through by waiting for it.
    EXPECT_TRUE(late.empty());
    ASSERT_TRUE(getsLate(1));
    EXPECT_EQ(late[0].shotId, "stuck");
    EXPECT_NE(late[0].jpeg, next);
}

TEST_F(CanonOnTheWifi, KeepsNobodyWaitingForASlowPhoto) {
    // With a limit of 500 ms the driver gives up on a photo that takes 2000 ms, and the shot
    // fails.
    CanonCcapiDriver hasty(500ms);
    QObject::connect(&hasty, &CameraDriver::photoCameLate, [this](const LatePhoto &photo) { late.push_back(photo); });
    ASSERT_TRUE(async::wait(hasty.add("127.0.0.1", canon.port())));
    canon.goWrong("IMG_0001 times 9 late 2000");
    EXPECT_THROW(async::wait(hasty.capture(key, {.id = "slow"})), Problem);
    QElapsedTimer time;
    time.start();
    EXPECT_FALSE(async::wait(hasty.capture(key, {.id = "next"})).isEmpty());
    // Less than the 2000 ms of the slow photo, so the second guest can't have waited for the first
    // one's transfer.
    EXPECT_LT(time.elapsed(), 1500);
    async::wait(hasty.discover());
    ASSERT_TRUE(waitFor([this] { return late.size() == 1; })) << "now it has all the time it needs";
    EXPECT_EQ(late[0].shotId, "slow");
}

TEST_F(CanonOnTheWifi, GivesEachPhotoToItsOwnShotWhateverTheWifiDoes) {
    ASSERT_TRUE(add());
    // A fixed seed repeats the same choice of faults and delays in every run, though not the exact
    // timing on the network.
    std::mt19937 random(11);
    int shot = 0;
    const auto shootAmong = [&](const std::vector<const char *> &faults) {
        // WIFI_WALK_ROUNDS makes the walk longer; unset or 0 it is 12.
        const int last = shot + (qEnvironmentVariableIntValue("WIFI_WALK_ROUNDS") ?: 12);
        QByteArray photo;
        // With 12 rounds, shots 1 to 12 may meet a fault. If the last of them brought no photo,
        // the loop goes on without new faults until one does.
        while (shot < last || photo.isEmpty()) { // in the end the camera has its peace
            const QString id = QString::number(++shot);
            const auto frames = random() % 2 ? driver.liveViewFrames(key) : nullptr;
            const QString fault = faults[random() % faults.size()];
            // The fault strikes 0 to 59 ms later, so it can hit any phase of the shot. It is
            // captured by value because the timer may fire after this round is over.
            if (shot <= last) QTimer::singleShot(int(random() % 60), [this, fault] { canon.goWrong(fault); });
            const int before = canon.shots();
            photo.clear();
            try {
                photo = shoot(id);
            } catch (const Problem &) {
                QTest::qWait(20); // while it is out of the Wi-Fi
            }
            canon.goWrong("raw off");
            // A failed shot is entered too, with an empty photo and the number of times the camera
            // really fired, so that a late photo can be matched to it.
            photos.add(id, canon.shots() - before, photo);
        }
    };
    const auto problem = [&](bool mayMiss) {
        async::wait(driver.discover());
        // Empties the list while reading it, so that a late photo is entered once even though this
        // runs repeatedly.
        for (const LatePhoto &photo : std::exchange(late, {}))
            photos.addLate(photo.shotId, photo.jpeg);
        return photos.problem(mayMiss);
    };
    shootAmong({"shutterbutton lost", "IMG_ short", "IMG_ login", "IMG_ lost", "IMG_ late 50", "polling login",
                "liveview login", "raw jpeg"});
    // Here no photo may be missing in the end, so the check is repeated until the late ones are
    // in.
    EXPECT_TRUE(waitFor([&] { return problem(false).isEmpty(); })) << photos.problem().toStdString();
    // The camera tells once only that a photo is there. If that is lost on the way, the photo stays on its card.
    shootAmong({"away 200", "polling lost", "IMG_ short"});
    EXPECT_EQ(problem(true).toStdString(), "");
}

// Between the guests, and before the first of them: it stays on the card.
TEST_F(CanonOnTheWifi, GivesNobodyWhatSomebodyTakesAtTheCamera) {
    ASSERT_TRUE(add());
    canon.goWrong("storing 0");
    for (int guest = 0; guest < 3; ++guest) {
        canon.goWrong("press");
        // Entered with no bytes, so that a guest who is given this photo can be recognised.
        photos.add(QString("by hand %1").arg(guest), 1, {});
        const QString id = QString("guest %1").arg(guest);
        photos.add(id, 1, shoot(id));
    }
    EXPECT_EQ(photos.problem(true).toStdString(), "");
    EXPECT_TRUE(late.empty());
    // Three by hand and three for the guests: no shot was fired twice.
    EXPECT_EQ(canon.shots(), 6);
}

TEST_F(CanonOnTheWifi, IsReachedWithoutTheComputersProxy) {
    // The proxy holds for the whole program, so the guard below must remove it even if the check
    // fails, or later tests would go through it.
    QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, "127.0.0.1", 1}); // nobody answers there
    const auto restore = qScopeGuard([] { QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy); });
    EXPECT_TRUE(async::wait(driver.add("0.0.0.0", canon.port()))); // Qt asks no proxy for 127.0.0.1
}

TEST_F(CanonOnTheWifi, IsNoHotelsLoginPage) {
    // A login page answers the request, but it isn't a camera. Adding must fail and leave nothing
    // in the list.
    canon.goWrong("deviceinformation login");
    EXPECT_FALSE(add());
    EXPECT_TRUE(async::wait(driver.listDevices()).empty());
}

TEST_F(CanonOnTheWifi, ComesBackAfterItWasCarriedOut) {
    ASSERT_TRUE(add());
    const auto frames = driver.liveViewFrames(key);
    bool hasFailed = false;
    QObject::connect(frames.get(), &LiveFrames::failed, [&] { hasFailed = true; });
    // Each call makes the driver look again, so waiting on it is also what brings the camera back.
    const auto isListed = [&] { return !async::wait(driver.discover()).empty(); };
    canon.goWrong("away 2500");
    // Both have to happen: the open stream reports its failure, and the camera leaves the list.
    EXPECT_TRUE(waitFor([&] { return hasFailed && !isListed(); }));
    EXPECT_TRUE(waitFor(isListed));
    EXPECT_TRUE(showsItself());
    EXPECT_FALSE(shoot("1").isEmpty());
}
