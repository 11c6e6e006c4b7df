#pragma once

#include "platform/channel/event_channel.h"
#include "platform/channel/method_channel.h"

#include <map>

// Views that the machine's side draws, such as a camera's own picture. The application creates them by type name.
class PlatformViews {
public:
    using Factory = std::function<QObject *(const QVariantMap &arguments)>;

    void add(const QString &type, Factory factory) { factories_[type] = std::move(factory); }
    QObject *create(const QString &type, const QVariantMap &arguments) const {
        const auto factory = factories_.find(type);
        return factory == factories_.end() ? nullptr : factory->second(arguments);
    }

private:
    std::map<QString, Factory> factories_;
};

// All roads between the runner and the application. The runner owns them and sets their handlers before the application
// starts.
struct Channels {
    MethodChannel cameraMethods{"booth/camera/method"};
    EventChannel cameraEvents; // booth/camera/events
    EventChannel liveFrames;   // booth/camera/icc_lv
    MethodChannel video{"booth/video/method"};
    MethodChannel printer{"com.qinglanstudio/printer"};
    PlatformViews views; // booth/camera/preview
};
