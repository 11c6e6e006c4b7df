/*
 * Joins a scripted camera on a simulated bus to the driver, the frame stream and the method
 * bridge, so that a test drives them by channel calls and reads what comes back. Pictures and
 * events share the live frames channel; the listener sorts them into frames, events and
 * latePhotos. Calls wait for their answer, and the fake camera itself can be asked what it was
 * told and what it photographed. A test closes with end(), which resets the camera, waits for what
 * still runs and checks that nothing is held.
 */
#pragma once

#include "base/files.h"
#include "base/wait.h"
#include "platform/channel/channels.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/eos/eos_cameras.h"
#include "testing/wait.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// The machine's side with a scripted camera, seen through the channels as the application sees it.
class EosBooth {
public:
    explicit EosBooth(double pace = 1, const QString &photoFolder = {})
        : camera(bus.add({.photoFolder = photoFolder, .pace = pace})),
          cameras({.makeBrowser = [this] { return bus.makeBrowser(); }, .dataFolder = folder.path(), .pace = pace}),
          stream(cameras, channels.liveFrames), bridge(channels.cameraMethods) {
        addEosCameraMethods(bridge, cameras);
        channels.liveFrames.listen([this](const QVariant &event) {
            if (event.typeId() == QMetaType::QByteArray)
                frames << event.toByteArray();
            else
                keep(event.toMap());
        });
    }

    void keep(const QVariantMap &event) {
        events << event["event"].toString();
        if (events.last() == "iccPhotoRescued") latePhotos << event;
    }

    // Leaves the camera as a person would want to find it.
    void end() {
        EXPECT_TRUE(async::wait(cameras.resetCameraBeforeExit()));
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(20)));
        EXPECT_TRUE(camera.isFree());
        EXPECT_TRUE(camera.inspect([](const FakeEosBody &body) { return body.isFree(); }));
    }

    QVariant call(const QString &method, const QVariantMap &arguments = {}) {
        return async::wait(channels.cameraMethods.call(method, arguments));
    }
    // The answer of a call that succeeds is dropped and "none" returned. An exception that is no
    // ChannelError goes on to the test.
    std::string failureOf(const QString &method, const QVariantMap &arguments = {}) {
        try {
            call(method, arguments);
        } catch (const ChannelError &error) {
            return error.code.toStdString() + ": " + error.what();
        }
        return "none";
    }
    // Counts from the moment of the call, so earlier frames prove nothing: with 10 frames so far
    // it waits for the 14th.
    bool isLive() {
        return waitFor([this, before = frames.size()] { return frames.size() > before + 3; });
    }

    // Without what repeats while we wait for something.
    std::string trace() const {
        QStringList commands = camera.trace();
        commands.removeAll("9116");
        commands.removeAll("9153 [1048576]");
        return commands.join("; ").toStdString();
    }
    QList<QByteArray> photosTaken() { return photosOf(camera); }
    static QList<QByteArray> photosOf(FakeEosCamera &camera) {
        return camera.inspect([](const FakeEosBody &body) {
            QList<QByteArray> photos;
            for (const FakeEosBody::Photo &photo : body.photos())
                photos << photo.bytes;
            return photos;
        });
    }
    // Empty also when the folder does not exist yet or a plain file stands in its place.
    QList<QByteArray> photosOnDisk() const {
        QList<QByteArray> photos;
        const QDir saved(folder.filePath("snapkiosk_raw"));
        for (const QString &name : saved.entryList(QDir::Files))
            photos << readFile(saved.filePath(name));
        return photos;
    }

    const QString deviceId = "iccptp:SIMULATED-1";
    // These members are built from top to bottom and destroyed in reverse. The bus must come
    // before the camera reference into it, and the channels and cameras before the stream and the
    // bridge that use them.
    QTemporaryDir folder;
    QList<QByteArray> frames;
    QStringList events;
    QList<QVariantMap> latePhotos;
    FakeEosBus bus;
    FakeEosCamera &camera;
    Channels channels;
    ICPtpLiveView cameras;
    ICPtpFrameStreamHandler stream;
    CameraMethodBridge bridge;
};
