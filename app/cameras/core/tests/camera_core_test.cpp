#include "base/wait.h"
#include "cameras/core/camera_config.h"
#include "cameras/core/camera_op_log.h"
#include "cameras/core/host_lease.h"
#include "cameras/core/live_frame_cache.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

CameraDescriptor listed(const QString &id, const QString &name = {}) {
    CameraDescriptor descriptor;
    descriptor.id = id;
    descriptor.name = name;
    return descriptor;
}

QByteArray content(const QString &path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
}

template <class Error>
std::exception_ptr failure(const Error &error) {
    return std::make_exception_ptr(error);
}

} // namespace

TEST(CameraConfig, ReadsWhatIsThereAndRefusesWrongTypes) {
    EXPECT_EQ(cameraConfigFromJson("{}"), CameraConfig());
    EXPECT_EQ(cameraConfigFromJson(R"({"PhotoRotation": 90.7, "CameraName": null})")->photoRotation, 90);
    EXPECT_FALSE(cameraConfigFromJson(R"({"SaveToCard": "yes"})"));
    EXPECT_FALSE(cameraConfigFromJson("[1]"));

    CameraConfig changed;
    changed.cameraName = "佳能 \"R6\"";
    changed.saveToCard = false;
    EXPECT_EQ(cameraConfigFromJson(toJson(changed)), changed);
    EXPECT_TRUE(toJson({}).startsWith(R"({"ConfigNo":0,"CameraName":"","AutoISO":false,)"));
}

TEST(CameraConfig, AChangeKeepsWhatTheFileHeld) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Configs/camera.cfg");
    QueuedFileWriter writer;
    async::wait(CameraConfigStore(path, writer).change([](auto &config) { config.cameraName = "EOS R6"; }));

    CameraConfigStore store(path, writer);
    async::wait(store.change([](auto &config) { config.photoRotation = 90; }));
    EXPECT_EQ(async::wait(CameraConfigStore(path, writer).load()).cameraName, "EOS R6");
}

TEST(CameraConfig, ADamagedFileIsKept) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("camera.cfg"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("{\"CameraName\": \"EOS") > 0);
    file.close();
    QueuedFileWriter writer;
    CameraConfigStore store(file.fileName(), writer);
    async::wait(store.change([](auto &config) { config.autoIso = true; }));

    const QStringList names = QDir(folder.path()).entryList(QDir::Files);
    ASSERT_EQ(names.size(), 2);
    EXPECT_TRUE(content(folder.filePath(names[0])).contains("EOS") ||
                content(folder.filePath(names[1])).contains("EOS"));
}

TEST(PickSessionCamera, PrefersTheAskedOneThenTheKindThenTheOperatorsChoiceThenTheName) {
    const CameraList both{listed("uvc:1", "Logi"), listed("canon:2", "EOS")};
    const CameraList webcams{listed("webcam:1", "LOGI"), listed("webcam:2", "Logi")};
    CameraList bodies{listed("iccptp:1", "EOS"), listed("iccptp:2", "EOS"), listed("webcam:1", "Logi")};
    bodies[1].body = "canon 7";
    const CameraList network{listed("ptpip:1", "EOS"), listed("webcam:1", "Logi")}; // anybody may call himself so
    CameraList strangers = network;
    strangers[0].body = "canon 8";
    const struct {
        const CameraList &cameras;
        QString preferred;
        CameraConfig config;
        QString expected;
    } cases[] = {
        {both, "uvc:1", {}, "uvc:1"},
        {both, "gone", {}, ""},
        {both, "", {.cameraName = "Logi"}, "canon:2"},
        {webcams, "", {.cameraName = "Logi"}, "webcam:2"},
        {webcams, "", {.cameraName = "logi"}, "webcam:1"},
        {webcams, "", {.cameraName = "other"}, ""},
        {webcams, "", {}, "webcam:1"},
        {webcams, "", {.cameraName = "LOGI", .cameraId = "webcam:2"}, "webcam:2"},
        {bodies, "", {.cameraName = "EOS", .cameraId = "iccptp:2"}, "iccptp:2"},
        {bodies, "", {.cameraName = "EOS", .cameraId = "iccptp:of another port", .cameraBody = "canon 7"}, "iccptp:2"},
        {bodies, "", {.cameraName = "Logi", .cameraId = "webcam:1"}, "iccptp:1"},
        {network, "", {}, "webcam:1"},
        {network, "", {.cameraName = "EOS"}, ""}, // one on a cable was called so
        {network, "", {.cameraName = "EOS", .cameraId = "ptpip:of yesterday"}, "ptpip:1"},
        {network, "", {.cameraName = "EOS", .cameraId = "ptpip:1", .cameraBody = "canon 7"}, "ptpip:1"},
        {strangers, "", {.cameraName = "EOS", .cameraId = "ptpip:1", .cameraBody = "canon 7"}, ""},
        {network, "", {.cameraName = "R6", .cameraId = "ptpip:1"}, ""}, // one on a cable has served since
    };
    for (const auto &one : cases) {
        const auto *picked = pickSessionCamera(one.cameras, one.preferred, one.config);
        EXPECT_EQ(picked ? picked->id : QString(), one.expected)
            << qPrintable(one.preferred + "/" + one.config.cameraName + "/" + one.config.cameraId);
    }
}

TEST(BodyOf, IsTheSameOnEveryRoad) {
    EXPECT_EQ(bodyOf("Canon Inc.", " 0A7 ", "1-2"), bodyOf("CANON", "0a7", ""));
    EXPECT_NE(bodyOf("Canon", "", "1-2"), bodyOf("Canon", "", "1-3"));
    EXPECT_EQ(bodyOf("Canon", "", ""), "");
}

TEST(CameraErrors, AreClassifiedByTheirCode) {
    const struct {
        std::exception_ptr error;
        QString code;
        camera::ErrorKind kind;
    } cases[] = {
        {failure(async::TimedOut("late")), "TIMEOUT", camera::ErrorKind::timeout},
        {failure(Problem("忙", deviceBusy)), deviceBusy, camera::ErrorKind::busy},
        {failure(Problem("失败", "0x2019")), "NATIVE_0x2019", camera::ErrorKind::unknown},
        {failure(std::runtime_error("Device is busy")), "NATIVE_StateError", camera::ErrorKind::unknown},
        {failure(CameraError("A", camera::ErrorKind::protocol, "x", false, "")), "A", camera::ErrorKind::protocol},
    };
    for (const auto &one : cases) {
        const CameraError error = classify(one.error, "shutter");
        EXPECT_EQ(error.code(), one.code);
        EXPECT_EQ(error.category, one.kind) << qPrintable(one.code);
    }
    EXPECT_EQ(shortMessage(failure(std::runtime_error(std::string(120, 'a')))).size(), 120);
    EXPECT_TRUE(shortMessage(failure(std::runtime_error(std::string(121, 'a')))).endsWith("a..."));
}

TEST(HostLease, OneOwnerAtATime) {
    QDateTime now = QDateTime::currentDateTimeUtc();
    HostLease leases([&] { return now; });
    const auto kind = camera::HostKind::systemApi;
    const auto first = leases.acquire("a", "one", kind);
    now = now.addSecs(20);
    EXPECT_EQ(leases.acquire("a", "one", kind).acquiredAt, first.acquiredAt);
    EXPECT_THROW(leases.acquire("a", "two", kind), HostLeaseConflict);
    EXPECT_THROW(leases.checkHeld("a", "two"), HostLeaseConflict);
    EXPECT_FALSE(leases.release("a", "two"));
    now = now.addSecs(31);
    leases.acquire("a", "two", kind, true);
    now = now.addDays(1);
    EXPECT_THROW(leases.acquire("a", "one", kind), HostLeaseConflict); // pinned
    EXPECT_TRUE(leases.release("a", "two"));
}

TEST(LiveFrameCache, GivesNoOldPictureAndNoneOfALostCamera) {
    std::chrono::milliseconds now = 0ms;
    LiveFrameCache cache([&] { return now; });
    cache.setListed({"a"});
    cache.put("a", "1");
    EXPECT_EQ(cache.frame("a"), "1");
    now = 1999ms;
    EXPECT_EQ(cache.frame("a"), "1");
    now = 2000ms;
    EXPECT_EQ(cache.frame("a"), "");
    cache.put("b", "2");
    EXPECT_EQ(cache.frame("b"), ""); // not in the list

    cache.put("a", "3");
    EXPECT_TRUE(cache.isFresh("a"));
    cache.drop("a");
    EXPECT_EQ(cache.frame("a"), "");
}
