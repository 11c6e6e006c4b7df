/*
 * Finds the machine's webcams through GStreamer and turns each into a feed. A monitor hears from
 * GStreamer that something changed and passes a word to its own thread, where the list is read
 * anew and compared with the last known one to tell what came and went. A feed remembers its
 * webcam by identity and looks up the device again at each start, so it outlives an unplugging.
 * The blocking work happens in the webcam's own thread, which the destructor gives a few seconds
 * to end.
 */
#include <gst/gst.h> // before Qt, whose keywords are names in GLib

#include "platform/capture_devices/capture_devices.h"
#include "platform/capture_devices/system_webcam.h"
#include "platform/capture_devices/webcam_identity.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QThread>
#include <algorithm>

namespace {

// What the program shows and remembers of a webcam, beside the GStreamer object that opens it; the
// shared pointer keeps that object alive even after the webcam has left the monitor's list.
struct Webcam {
    CaptureDevice about;
    SystemWebcam::Device device;
};

// Takes over the caller's reference to the device, which the shared pointer gives back at the end.
// The properties may be null; then both paths are empty strings and the identity rests on the
// name.
Webcam describe(GstDevice *device) {
    GstStructure *properties = gst_device_get_properties(device);
    const auto property = [&](const char *name) {
        return QString::fromUtf8(properties ? gst_structure_get_string(properties, name) : nullptr);
    };
    gchar *name = gst_device_get_display_name(device);
    const CaptureDevice about =
        describeWebcam(QString::fromUtf8(name), property("device.bus_path"), property("sysfs.path"));
    g_free(name);
    if (properties) gst_structure_free(properties);
    return {about, {device, gst_object_unref}};
}

// The webcams that GStreamer knows, and a word when one comes or goes.
class Monitor : public QObject {
public:
    // The filter has no caps, so a video source in any format is found. The bus handler is set
    // before the monitor starts, or the first changes could go unheard.
    explicit Monitor(std::function<void()> changed) : changed_(std::move(changed)), monitor_(gst_device_monitor_new()) {
        gst_device_monitor_add_filter(monitor_, "Video/Source", nullptr);
        // Runs in whatever thread posts the message, so it does no more than queue a call to the
        // monitor's thread. A call still waiting when the monitor is destroyed is dropped by Qt.
        const auto hear = [](GstBus *, GstMessage *message, gpointer self) {
            auto *monitor = static_cast<Monitor *>(self);
            // A handler that answers GST_BUS_DROP owns the message and has to release it. Nothing
            // reads this bus, so messages that were passed on would pile up.
            gst_message_unref(message);
            QMetaObject::invokeMethod(
                monitor, [monitor] { monitor->changed_(); }, Qt::QueuedConnection);
            return GST_BUS_DROP;
        };
        GstBus *bus = gst_device_monitor_get_bus(monitor_);
        gst_bus_set_sync_handler(bus, hear, this, nullptr);
        gst_object_unref(bus);
        gst_device_monitor_start(monitor_);
    }
    ~Monitor() override {
        // Stops first, since the bus handler holds a bare pointer to this object.
        gst_device_monitor_stop(monitor_);
        gst_object_unref(monitor_);
    }

    std::vector<Webcam> webcams() const {
        std::vector<Webcam> found;
        GList *devices = gst_device_monitor_get_devices(monitor_);
        for (const GList *entry = devices; entry; entry = entry->next)
            found.push_back(describe(GST_DEVICE(entry->data)));
        // Frees just the list: the references to its devices went to describe().
        g_list_free(devices);
        // Sorted by identity, so that the order doesn't depend on the order of plugging: a webcam
        // that leaves and returns gets its old place.
        std::ranges::sort(found, {}, [](const Webcam &webcam) { return webcam.about.uniqueId; });
        return found;
    }

private:
    const std::function<void()> changed_;
    GstDeviceMonitor *const monitor_;
};

// Joins a feed to a SystemWebcam that may outlive it. The webcam's callbacks hold a bare pointer
// to the feed, which is why the destructor must call end().
class SystemFeed : public CameraFeed {
public:
    using Find = std::function<SystemWebcam::Device()>; // null: it is gone

    SystemFeed(const CaptureDevice &device, Find find) : CameraFeed(device), find_(std::move(find)) {
        // When the feed finds that pictures stopped coming, the webcam has to know too: people may
        // be waiting for a photo that no picture will bring.
        connect(this, &CameraFeed::interrupted, this,
                [this](const QString &reason) { webcam_->pictureBrokeOff(reason); });
    }
    // Doesn't delete the webcam, which may be stuck in the driver; it deletes itself when its
    // thread has ended. After this call no callback reaches the feed.
    ~SystemFeed() override { webcam_->end(); }

    QThread *webcamThread() const { return webcam_->thread(); }

    // The promise is shared with the webcam's thread, which finishes it with a photo or an
    // exception. After the wait begins nothing here touches the feed, so the feed may be destroyed
    // while somebody still waits.
    QCoro::Task<QByteArray> takePhoto() override {
        const auto promise = std::make_shared<QPromise<QByteArray>>();
        promise->start();
        webcam_->takePhoto(promise);
        QFuture<QByteArray> photo = promise->future();
        co_return co_await photo;
    }

protected:
    void switchOn() override {
        // Looked up at each start: a webcam that was unplugged and plugged in again is a new
        // GStreamer device under the same identity.
        const auto device = find_();
        if (!device) return fail("摄像头已断开");
        webcam_->open(device);
    }
    void switchOff() override { webcam_->close(); }

private:
    const Find find_;
    SystemWebcam *const webcam_ = new SystemWebcam({.picture = [this](const QImage &picture) { deliver(picture); },
                                                    .failure = [this](const QString &problem) { fail(problem); }});
};

class SystemCaptureDevices : public CaptureDevices {
public:
    // The order of the members matters: known_ is filled by cameras(), which already needs
    // monitor_.
    SystemCaptureDevices() : monitor_(std::make_shared<Monitor>([this] { tellChanges(); })), known_(cameras()) {}

    // A webcam that still closes needs what ends with the program.
    ~SystemCaptureDevices() override {
        // One deadline for all threads together: if the first takes 2 seconds, the others have 1
        // left. A webcam that hangs thus delays the program's end by about 3 seconds, however many
        // there are.
        const QDeadlineTimer deadline(3000);
        for (const QPointer<QThread> &thread : threads_)
            if (thread) thread->wait(deadline);
    }

    std::vector<CaptureDevice> cameras() const override {
        std::vector<CaptureDevice> devices;
        for (const Webcam &webcam : monitor_->webcams())
            devices.push_back(webcam.about);
        return devices;
    }

    Permission permission() const override { return mayUseVideoDevices("/dev") ? Authorized : Denied; }

protected:
    std::shared_ptr<CameraFeed> makeFeed(const CaptureDevice &device) override {
        // Holds the monitor weakly, so a feed that outlives this object doesn't keep GStreamer's
        // search running; it then finds no device, as if the webcam were unplugged.
        const auto find = [monitor = std::weak_ptr(monitor_), id = device.uniqueId] {
            const auto present = monitor.lock();
            for (const Webcam &webcam : present ? present->webcams() : std::vector<Webcam>())
                if (webcam.about.uniqueId == id) return webcam.device;
            return SystemWebcam::Device();
        };
        const auto feed = std::make_shared<SystemFeed>(device, find);
        // Threads that have ended delete themselves, which empties their pointers here. Clearing
        // these out keeps the list from growing with each feed.
        std::erase_if(threads_, [](const QPointer<QThread> &thread) { return !thread; });
        threads_.emplace_back(feed->webcamThread());
        return feed;
    }

private:
    // Compares whole lists instead of trusting single messages, so a message that changed nothing
    // stays silent. With A and B before and B and C now, it tells that A is detached, then that C
    // is attached.
    void tellChanges() {
        const auto before = std::exchange(known_, cameras());
        const auto tellMissing = [](const auto &some, const auto &others, const auto &tell) {
            for (const auto &device : some)
                if (std::ranges::find(others, device) == others.end()) tell(device.uniqueId);
        };
        tellMissing(before, known_, [this](const QString &id) { emit detached(id); });
        tellMissing(known_, before, [this](const QString &id) { emit attached(id); });
    }

    const std::shared_ptr<Monitor> monitor_;
    std::vector<CaptureDevice> known_;
    std::vector<QPointer<QThread>> threads_;
};

} // namespace

std::unique_ptr<CaptureDevices> systemCaptureDevices() {
    // GStreamer's PipeWire source takes a picture's memory away while we read it. Without it GStreamer asks the kernel.
    const char *ranks = "GST_PLUGIN_FEATURE_RANK";
    // Has to come before gst_init(), which reads the variable. A value set from outside is
    // respected.
    if (!qEnvironmentVariableIsSet(ranks)) qputenv(ranks, "pipewiredeviceprovider:NONE");
    gst_init(nullptr, nullptr);
    return std::make_unique<SystemCaptureDevices>();
}
