/*
 * Passes events to a single listener on this object's thread, and tells the source when listening
 * begins and ends.
 */
#include "platform/channel/event_channel.h"

#include <QThread>

void EventChannel::listen(Listener listener, const QVariant &arguments) {
    cancel();
    listener_ = std::move(listener);
    // The listener is in place by now, so a source may send its first event from within this call.
    if (source_.listen) source_.listen(arguments);
}

void EventChannel::cancel() {
    if (!listener_) return;
    listener_ = {};
    if (source_.cancel) source_.cancel();
}

void EventChannel::send(const QVariant &event) {
    if (QThread::currentThread() != thread()) {
        QMetaObject::invokeMethod(this, [this, event] { send(event); });
        return;
    }
    const Listener listener = listener_; // it may cancel itself
    if (listener) listener(event);
}
