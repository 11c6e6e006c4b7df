#pragma once

#include "platform/fake_sdk_host/fake_sdk_camera.h"

// What a Canon's own daemon does in place of a maker's host. It also records movies.
class FakeCanonDaemon {
public:
    explicit FakeCanonDaemon(FakeSdkCamera &camera) : camera_(camera) {}

    QJsonObject obey(const QString &command, const QJsonObject &request); // throws std::runtime_error when it refuses

private:
    QJsonObject startMovie(const QJsonObject &request);
    QJsonObject stopMovie();

    FakeSdkCamera &camera_;
    bool isConfigured_ = false, showsLive_ = false, isRecording_ = false;
};
