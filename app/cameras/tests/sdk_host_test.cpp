/*
 * Drives simulated SDK hosts through what goes right and wrong between booth, host process and
 * camera: listing, live view, settings, photos, crashes, malformed answers and a change to the
 * native PTP road. Scripts from play() make a host fail at a chosen command. Some tests talk to
 * SdkHostProcess alone, others to SdkHostDriver or through BoothCameras. Tests with a driver,
 * ports or booth of their own call finishAll() at the end, because those locals die before the
 * fixture's destructor waits.
 */
#include "sdk_host_booth.h"

#include "base/json.h"
#include "booth_cameras.h"
#include "cameras/makers/ports_beside_hosts.h"
#include "testing/wait.h"

#include <QProcess>
#include <QSignalSpy>
#include <csignal>
#include <random>

using namespace std::chrono_literals;

TEST_F(SdkHostTest, ASonyIsListedSeenLiveSetAndShot) {
    SdkHostDriver &driver = makeDriver();
    const CameraList cameras = async::wait(driver.listDevices());
    ASSERT_EQ(idsOf(cameras), QStringList("sony_sdk:0"));
    EXPECT_EQ(cameras[0].body, "sony 77");

    const auto live = driver.liveViewFrames("sony_sdk:0");
    QSignalSpy frames(live.get(), &LiveFrames::frame);
    ASSERT_TRUE(waitFor([&] { return frames.size() > 3; }));

    const QList<BrandParam> params = async::wait(driver.parameters("sony_sdk:0"));
    ASSERT_EQ(params[0].name, "iso");
    EXPECT_EQ(async::wait(driver.setParameter("sony_sdk:0", "iso", 1600)).current, 1600);
    // The camera doesn't take 1601; the driver notices when it reads the value back, and fails.
    EXPECT_EQ(failureOf(driver.setParameter("sony_sdk:0", "iso", 1601)), "相机参数写入未通过读回确认");
    EXPECT_EQ(failureOf(driver.setParameter("sony_sdk:0", "tone", 1)), "相机未提供此参数");

    const QImage photo = QImage::fromData(async::wait(driver.capture("sony_sdk:0", {})));
    EXPECT_EQ(photo.size(), QSize(3000, 2000));
    // Frames from before the photo don't count: the live view has to go on by itself after the
    // shot.
    frames.clear();
    EXPECT_TRUE(waitFor([&] { return frames.size() > 3; }));

    plug({{.path = "b", .vendorId = 0x054C, .interfaceClasses = {255}}}); // a photo printer
    EXPECT_TRUE(async::wait(driver.listDevices()).empty());
}

TEST_F(SdkHostTest, SurvivesWhatAHostDoesWrong) {
    const struct {
        const char *script, *problem;
        // True where the fault costs the host process; after a mere refusal the same process goes
        // on.
        bool endsIt = true;
    } cases[] = {
        {"prepare silent", "相机SDK操作超时：prepare；未重发拍摄命令"},
        {"prepare die", "相机SDK进程退出：6"},
        {"prepare banner", "相机SDK响应格式无效"},
        {"prepare endless", "相机SDK响应超出大小限制"},
        {"prepare refuse", "the camera is busy", false},
        {"prepare old", "", false},
    };
    for (const auto &one : cases) {
        play(one.script);
        SdkHostProcess host(SdkHostPackage(sony(), simulatedHost("sony")).program());
        const auto ask = [&host](const char *command, std::chrono::milliseconds limit = 20s) {
            return failureOf(
                host.request(command, {}, limit,
                             command == QByteArray("discover") ? SdkHostProcess::IfNeeded : SdkHostProcess::Never));
        };
        const auto open = [&] {
            const QString problem = ask("discover");
            return problem + failureOf(host.request("open", {{"device", 0}}));
        };
        ASSERT_EQ(open(), "");
        EXPECT_EQ(ask("prepare", one.script == QByteArray("prepare silent") ? 500ms : 20s), one.problem);
        // After a lost process the next command isn't carried out but reports the reconnection;
        // discover and open come again before prepare works. After a refusal it works at once.
        EXPECT_EQ(ask("prepare"), one.endsIt ? "相机刚刚重新连接，请再试一次" : "") << one.script;
        if (one.endsIt) open();
        EXPECT_EQ(ask("prepare"), "") << one.script;
    }
}

TEST_F(SdkHostTest, ReadsPicturesHoweverAHostWritesThem) {
    const std::pair<QByteArray, QByteArray> cases[] = {
        {R"("jpeg":"/9iqu//Z")", "ffd8aabbffd9"},
        {R"("jpeg" : "/9iqu8z/2Q==")", "ffd8aabbccffd9"},
        {R"("jpeg":"\/9iqu8zd\/9k=")", "ffd8aabbccddffd9"},
        {R"("jpeg":"/9iq*//Z")", ""},
        {R"("jpeg":"/9iqu/Z")", ""},
        {R"("jpeg":7)", ""},
    };
    // The good texts have no, two or one padding sign, and JSON may write a slash as \/. A foreign
    // character, a length of 7 or a number instead of a string gives an empty picture and no
    // exception.
    for (const auto &[written, picture] : cases) {
        replaceFile(folder.filePath("answer"), R"({"id":1,"ok":true,"result":{)" + written + "}}\n");
        // The answer is fixed to id 1, so each case needs a new process, which answers one request
        // and ends.
        SdkHostProcess host({.path = "/bin/sh", .arguments = {"-c", "read line; cat answer"}, .folder = folder.path()});
        EXPECT_EQ(async::wait(host.request("capture")).jpeg.toHex(), picture) << written.constData();
    }
}

TEST_F(SdkHostTest, ThePictureComesBackAfterACrashWithoutATouch) {
    play("frame skip 5 die");
    bool hasCrashed = false; // perhaps before the first frame was decoded
    SdkHostDriver &driver = makeDriver();
    BoothCameras booth;
    booth.registry.add(driver);
    DriverPreview &preview = booth.service.previewSession("sony_sdk:0", driver);
    preview.acquire();
    // A crash shows as an empty picture. The flag is kept, because the picture may be back before
    // waitFor() looks again.
    QObject::connect(&preview, &DriverPreview::pictureChanged, [&] { hasCrashed |= preview.picture().isNull(); });
    ASSERT_TRUE(waitFor([&] { return hasCrashed; }));
    ASSERT_TRUE(waitFor([&] { return !preview.picture().isNull(); }));
    // Nobody has called discover() or rebuild(): the camera must still be listed and able to
    // shoot.
    EXPECT_NE(findCamera(booth.service.devices(), "sony_sdk:0"), nullptr);
    EXPECT_FALSE(async::wait(booth.hub.capture("sony_sdk:0")).isEmpty());
    preview.release();
    async::finishAll(20s);
}

// The other road: whatever the maker's software can't drive.
TEST_F(SdkHostTest, ACameraIsOnOneRoadAtATime) {
    ScriptedPorts ports;
    const auto camera = makeScriptedCamera("sony", {.serial = "77", .pace = 0.1});
    ports.add(camera);
    plug(ports.cameras());
    // Asks the host's driver first and then the native one until either lists something, and
    // returns the part before the colon: sony_sdk:0 becomes sony_sdk.
    const auto whoHasIt = [&](SdkHostDriver &host, NativePtpDriver &other) {
        QStringList ids;
        const auto look = [&] {
            ids = idsOf(async::wait(host.listDevices())) + idsOf(async::wait(other.listDevices()));
            return !ids.isEmpty();
        };
        EXPECT_TRUE(waitFor(look));
        return ids.join(' ').section(':', 0, 0);
    };
    const auto isEos = [](QString) -> QCoro::Task<std::optional<bool>> { co_return false; };
    {
        // A host whose package is refused can't drive the camera, so the native road has to get
        // it.
        PortsBesideHosts free(ports, claims);
        SdkHostDriver &refused = makeDriver({sony(), "/nowhere"});
        free.add(refused);
        NativePtpDriver other(free, isEos);
        other.start();
        EXPECT_EQ(failureOf(refused.listDevices()), "索尼SDK来源记录或辅助程序版本无效");
        EXPECT_TRUE(waitFor([&] { return !async::wait(other.listDevices()).empty(); }));
    }

    play("discover refuse");
    SdkHostDriver &host = makeDriver();
    PortsBesideHosts free(ports, claims);
    free.add(host);
    NativePtpDriver other(free, isEos);
    other.start();
    EXPECT_TRUE(async::wait(other.listDevices()).empty()); // the host is asked first
    EXPECT_NE(failureOf(host.listDevices()), "");
    EXPECT_EQ(whoHasIt(host, other), "native_ptp");
    const QString key = async::wait(other.listDevices())[0].id;
    const QByteArray photo = async::wait(other.capture(key, {}));
    EXPECT_TRUE(photo == camera->latestPhoto());
    EXPECT_TRUE(async::wait(host.discover()).empty()); // it would answer now, but nobody may disturb the other road
    EXPECT_EQ(whoHasIt(host, other), "native_ptp");

    ports.unplug(*camera);
    // While the native road has the camera, the host stays away. That claim has to end with the
    // unplugging before the camera comes back, or the host would still find it taken.
    ASSERT_TRUE(waitFor([&] { return !claims.isTaken("Sony", host.id()); }));
    ports.plug(*camera);
    plug(ports.cameras());
    EXPECT_EQ(whoHasIt(host, other), "sony_sdk");
    EXPECT_FALSE(async::wait(host.capture("sony_sdk:0", {})).isEmpty());
    // It holds in the other direction, too: with the host in charge, opening the camera through
    // PortsBesideHosts is refused.
    EXPECT_THROW(free.open(usb[0]), PtpCameraTaken);
    async::finishAll(20s);
}

TEST_F(SdkHostTest, APhotoThatNeverCameIsAPersonsMatter) {
    for (const char *script : {"capture die", "capture half", "capture refuse"}) {
        play(script);
        SdkHostDriver &driver = makeDriver();
        async::wait(driver.listDevices());
        EXPECT_NE(failureOf(driver.capture("sony_sdk:0", {})), "");
        // A rebuild doesn't settle whether the shutter fired, so the next capture is still
        // refused. The discovery below, which stands for a person's refresh, lifts that.
        async::wait(driver.rebuild("sony_sdk:0")); // the booth's own recovery
        EXPECT_EQ(failureOf(driver.capture("sony_sdk:0", {})),
                  "上一张照片尚未确认完成，请核对照片后手动刷新设备；未重复触发快门");
        async::wait(driver.discover());
        EXPECT_EQ(failureOf(driver.capture("sony_sdk:0", {})), "") << script;
    }
    play("open refuse"); // nothing was fired
    SdkHostDriver &driver = makeDriver();
    async::wait(driver.listDevices());
    EXPECT_EQ(failureOf(driver.capture("sony_sdk:0", {})), "the camera is busy");
    EXPECT_EQ(failureOf(driver.capture("sony_sdk:0", {})), "");
}

// A host that goes wrong wherever it can, while cables are pulled: each request ends, the shutter fires once for each
// shot, and nobody gets the photo of another one.
TEST_F(SdkHostTest, SurvivesARandomWalk) {
    const bool isLong = qEnvironmentVariableIsSet("SDK_WALK_STEPS"); // silence takes its time
    const int steps = isLong ? qEnvironmentVariableIntValue("SDK_WALK_STEPS") : 40;
    QList<QByteArray> faults{"refuse", "die", "half", "banner", "old", "unplug 100"};
    if (isLong) faults << "silent";
    // A fixed seed makes the walk the same on each run with the same number of steps.
    std::minstd_rand random(23);
    QByteArray script;
    // Each command gets faults at counts of its own, starting at 2 and then 3 to 12 further on: a
    // draw of 14 adds 3 + 4, so 2 is followed by 9.
    for (const char *command : {"discover", "open", "prepare", "capture", "startPreview", "frame", "parameters"})
        for (int at = 2; at < steps; at += 3 + int(random() % 10))
            script += QByteArray(command) + " skip " + QByteArray::number(at) + ' ' +
                      faults[qsizetype(random() % faults.size())] + '\n';
    play(script);
    // The simulated camera keeps its memory in the temporary folder, where shotsFired() reads it.
    // The variable has to be set before the driver starts a host.
    qputenv("TMPDIR", folder.path().toUtf8());
    const auto restore = qScopeGuard([] { qunsetenv("TMPDIR"); });
    const auto shotsFired = [this] { // as the camera itself remembers
        const QStringList memory = QDir(folder.path()).entryList({"scripted_sony*"});
        const auto told = memory.isEmpty() ? std::nullopt : json::parseObject(readFile(folder.filePath(memory[0])));
        return told ? int(json::integer(*told, u"photos")) : 0;
    };

    const SdkHostPackage package(sony(), simulatedHost("sony"));
    SdkHostDriver driver(package, claims, usbDevices(), isLong ? SdkHostLimits{2s, 3s} : SdkHostLimits());
    const QString key = "sony_sdk:0";
    std::unique_ptr<LiveFrames> live;
    bool owesAPhoto = false;
    int photos = 0;
    const auto shoot = [&] {
        // The camera's own count is compared before and after, since a failed capture may have
        // fired all the same.
        const int before = shotsFired();
        QByteArray photo;
        try {
            photo = async::wait(driver.capture(key, {}));
        } catch (const Problem &) {
        }
        const int fired = shotsFired() - before;
        // One shot at most, and none while an earlier photo is still owed.
        EXPECT_LE(fired, owesAPhoto ? 0 : 1);
        const auto picture = [](const QByteArray &jpeg) { return QImage::fromData(jpeg); };
        // The picture depends on the number of the shot: with 7 shots behind it, the photo must
        // show number 8. An older photo handed out by mistake would differ.
        EXPECT_TRUE(photo.isEmpty() || picture(photo) == picture(FakeEosPictures({}, before + 1).shoot(asTaken)));
        // Fired, but no photo came: from now on the driver must refuse until a discovery.
        owesAPhoto |= fired && photo.isEmpty();
        photos += !photo.isEmpty();
        return !photo.isEmpty();
    };
    for (int step = 0; step < steps; ++step) {
        switch (random() % 12) {
        case 0:
            live = driver.liveViewFrames(key);
            break;
        case 1:
            live.reset();
            break;
        case 2:
            failureOf(driver.prepareCapture(key));
            break;
        case 3:
            failureOf(driver.setParameter(key, "iso", 400));
            break;
        case 4:
            failureOf(driver.rebuild(key));
            break;
        // The cable stays out until case 6 or 7 plugs it in again, so the steps between meet a
        // missing camera.
        case 5:
            plug({});
            failureOf(driver.listDevices());
            break;
        case 6:
        case 7:
            plug({aSony});
            failureOf(driver.discover());
            // Cleared even if the discovery failed, so a shot is then allowed but not demanded.
            owesAPhoto = false;
            break;
        default:
            shoot();
        }
    }
    plug({aSony});
    // Faults left in the script may spoil some attempts, so discovery and shot are repeated until
    // a photo comes.
    EXPECT_TRUE(waitFor([&] {
        failureOf(driver.discover());
        owesAPhoto = false;
        return shoot();
    }));
    // With 40 steps at least 3 photos must have come, so a walk of mere failures doesn't pass.
    EXPECT_GT(photos, steps / 20);
    live.reset();
    async::finishAll(20s);
}

// Started by the next test. Tells its hosts, and is killed.
TEST_F(SdkHostTest, DISABLED_Booth) {
    SdkHostDriver &driver = makeDriver();
    async::wait(driver.listDevices());
    // pgrep prints the process id of the child named sony to the output that the next test reads.
    // SIGKILL then leaves no destructor a chance to stop the host.
    QProcess::execute("pgrep", {"-P", QString::number(QCoreApplication::applicationPid()), "sony"});
    std::raise(SIGKILL);
}

TEST_F(SdkHostTest, AHostDiesWithTheBooth) {
    QProcess booth;
    // Runs this same test program again as a second process, limited to the disabled test.
    booth.start(QCoreApplication::applicationFilePath(),
                {"--gtest_filter=SdkHostTest.DISABLED_Booth", "--gtest_also_run_disabled_tests"});
    ASSERT_TRUE(booth.waitForFinished(60000));
    // Among the output of the test framework, a line of digits alone is the host's process id.
    const auto host = QRegularExpression("^\\d+$", QRegularExpression::MultilineOption).match(booth.readAll());
    ASSERT_TRUE(host.hasMatch());
    const QString commandLine = "/proc/" + host.captured() + "/cmdline"; // empty: nobody has asked how it ended
    EXPECT_TRUE(waitFor([&] { return readFile(commandLine).isEmpty(); }));
}
