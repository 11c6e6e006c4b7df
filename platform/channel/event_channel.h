#pragma once

#include <QObject>
#include <QVariant>
#include <functional>

// Events from a service of the machine to its one listener in the application. The service sees when somebody listens.
class EventChannel : public QObject {
    Q_OBJECT

public:
    using Listener = std::function<void(const QVariant &event)>;
    struct Source {
        std::function<void(const QVariant &arguments)> listen;
        std::function<void()> cancel;
    };

    void setSource(Source source) { source_ = std::move(source); }

    // A new listener takes the place of the old one.
    void listen(Listener listener, const QVariant &arguments = {});
    void cancel();

    // From any thread; the listener is called on this object's. Without a listener the event is dropped.
    void send(const QVariant &event);

private:
    Source source_;
    Listener listener_;
};
