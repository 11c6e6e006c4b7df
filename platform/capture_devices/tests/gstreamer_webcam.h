#pragma once

#include <atomic>
#include <chrono>
#include <gst/gst.h>
#include <thread>

// A webcam that GStreamer believes in, so that Qt Multimedia finds, opens and loses it like one on a cable.
namespace gstreamer_webcam {

inline std::atomic<bool> hangs = false; // when it is closed
inline std::atomic<bool> silent = false;
inline std::atomic<int> open = 0;
inline GstDeviceProvider *provider = nullptr;
inline GstDevice *device = nullptr;

// The source: a test picture as JPEG, like most webcams', in a bin that notices when it starts and ends.
using Source = GstBin;
using SourceClass = GstBinClass;
G_DEFINE_TYPE(Source, source, GST_TYPE_BIN)

inline GstStateChangeReturn change(GstElement *element, GstStateChange change) {
    if (change == GST_STATE_CHANGE_READY_TO_PAUSED) ++open;
    const auto result = GST_ELEMENT_CLASS(source_parent_class)->change_state(element, change);
    if (change == GST_STATE_CHANGE_PAUSED_TO_READY) {
        while (hangs)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        --open;
    }
    return result;
}
inline void source_class_init(SourceClass *type) { GST_ELEMENT_CLASS(type)->change_state = change; }
inline void source_init(Source *source) {
    GstElement *picture = gst_element_factory_make("videotestsrc", nullptr);
    g_object_set(picture, "is-live", TRUE, nullptr);
    GstElement *jpeg = gst_element_factory_make("jpegenc", nullptr);
    gst_bin_add_many(source, picture, jpeg, nullptr);
    gst_element_link(picture, jpeg);
    GstPad *pad = gst_element_get_static_pad(jpeg, "src");
    const auto pass = [](GstPad *, GstPadProbeInfo *, gpointer) {
        return silent ? GST_PAD_PROBE_DROP : GST_PAD_PROBE_OK;
    };
    gst_pad_add_probe(pad, GST_PAD_PROBE_TYPE_BUFFER, pass, nullptr, nullptr);
    gst_element_add_pad(GST_ELEMENT(source), gst_ghost_pad_new("src", pad));
    gst_object_unref(pad);
}

using Webcam = GstDevice;
using WebcamClass = GstDeviceClass;
G_DEFINE_TYPE(Webcam, webcam, GST_TYPE_DEVICE)
inline void webcam_init(Webcam *) {}
inline void webcam_class_init(WebcamClass *type) {
    type->create_element = [](GstDevice *, const gchar *name) {
        return GST_ELEMENT(g_object_new(source_get_type(), "name", name, nullptr));
    };
}

using Provider = GstDeviceProvider;
using ProviderClass = GstDeviceProviderClass;
G_DEFINE_TYPE(Provider, provider, GST_TYPE_DEVICE_PROVIDER)
inline void provider_init(Provider *) {}

inline void plug() {
    GstCaps *caps = gst_caps_from_string("image/jpeg,width=1280,height=720,framerate=30/1");
    device = GST_DEVICE(g_object_new(webcam_get_type(), "display-name", "测试摄像头", "device-class", "Video/Source",
                                     "caps", caps, nullptr));
    gst_caps_unref(caps);
    gst_device_provider_device_add(provider, device);
}
inline void unplug() { gst_device_provider_device_remove(provider, device); }

inline void provider_class_init(ProviderClass *type) {
    gst_device_provider_class_set_static_metadata(type, "Test webcam", "Source/Video", "A webcam for tests", "booth");
    type->start = [](GstDeviceProvider *self) -> gboolean {
        provider = self;
        plug();
        return TRUE;
    };
    type->stop = [](GstDeviceProvider *) {};
}

inline void install() {
    gst_init(nullptr, nullptr);
    gst_device_provider_register(nullptr, "boothtest", GST_RANK_PRIMARY, provider_get_type());
}

} // namespace gstreamer_webcam
