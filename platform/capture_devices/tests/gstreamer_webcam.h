/*
 * Registers a GStreamer device provider whose webcams are test pictures. Tests call install()
 * first; once a monitor starts the provider, plug() and unplug() add and remove devices as a cable
 * would. The JPEG webcams are bins that count how many are open and obey the switches below, which
 * the tests set from their own thread while GStreamer's threads read them, hence the atomics.
 */
#pragma once

#include <atomic>
#include <chrono>
#include <gst/gst.h>
#include <thread>

// Webcams that GStreamer believes in, so that the program finds, opens and loses them like those on a cable.
namespace gstreamer_webcam {

inline std::atomic<bool> hangs = false; // when it is closed
inline std::atomic<bool> silent = false;
inline std::atomic<int> open = 0;
inline std::atomic<int> widest = 0; // 0: it keeps what it promises; else larger pictures fail
inline GstDeviceProvider *provider = nullptr;

// The source: a test picture as JPEG, like most webcams', in a bin that notices when it starts and ends.
using Source = GstBin;
using SourceClass = GstBinClass;
G_DEFINE_TYPE(Source, source, GST_TYPE_BIN)

inline GstStateChangeReturn change(GstElement *element, GstStateChange change) {
    // Counted before the start and given back after the end, even after a hang, so that 0 means
    // that closing is really over.
    if (change == GST_STATE_CHANGE_READY_TO_PAUSED) ++open;
    const auto result = GST_ELEMENT_CLASS(source_parent_class)->change_state(element, change);
    if (change == GST_STATE_CHANGE_PAUSED_TO_READY) {
        // Blocks the thread that closes the webcam, like a driver that doesn't return, until a
        // test clears the flag.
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
    // Sees each encoded picture on its way out. With widest at 1280, a picture 2560 wide raises an
    // error and is dropped, while one 1280 wide passes. With silent set, pictures vanish without
    // an error, like those of a camera that stalls.
    const auto pass = [](GstPad *pad, GstPadProbeInfo *, gpointer source) {
        GstCaps *caps = gst_pad_get_current_caps(pad);
        int width = 0;
        gst_structure_get_int(gst_caps_get_structure(caps, 0), "width", &width);
        gst_caps_unref(caps);
        const bool fails = widest && width > widest;
        if (fails) GST_ELEMENT_ERROR(source, RESOURCE, SETTINGS, ("too large"), (nullptr));
        return silent || fails ? GST_PAD_PROBE_DROP : GST_PAD_PROBE_OK;
    };
    gst_pad_add_probe(pad, GST_PAD_PROBE_TYPE_BUFFER, pass, source, nullptr);
    // The bin shows the encoder's output as its own, since elements outside can't link to a pad
    // inside.
    gst_element_add_pad(GST_ELEMENT(source), gst_ghost_pad_new("src", pad));
    gst_object_unref(pad);
}

using Webcam = GstDevice;
using WebcamClass = GstDeviceClass;
G_DEFINE_TYPE(Webcam, webcam, GST_TYPE_DEVICE)
inline void webcam_init(Webcam *) {}
inline void webcam_class_init(WebcamClass *type) {
    // The first format decides what is built. A raw webcam is a bare test source, so it isn't
    // counted in open, and hangs, silent and widest don't affect it.
    type->create_element = [](GstDevice *device, const gchar *name) {
        GstCaps *formats = gst_device_get_caps(device);
        const bool sendsJpeg = gst_structure_has_name(gst_caps_get_structure(formats, 0), "image/jpeg");
        gst_caps_unref(formats);
        if (sendsJpeg) return GST_ELEMENT(g_object_new(source_get_type(), "name", name, nullptr));
        GstElement *picture = gst_element_factory_make("videotestsrc", name);
        g_object_set(picture, "is-live", TRUE, nullptr);
        return picture;
    };
}

using Provider = GstDeviceProvider;
using ProviderClass = GstDeviceProviderClass;
G_DEFINE_TYPE(Provider, provider, GST_TYPE_DEVICE_PROVIDER)
inline void provider_init(Provider *) {}

// The place becomes the bus path and so part of the webcam's identity: the same place gives the
// same webcam again, another place a twin. The formats are GStreamer caps, separated by
// semicolons. Works only after the provider has started; the provider owns the device, so the
// pointer is good until unplug().
inline GstDevice *plug(const char *place, const char *formats = "image/jpeg,width=1280,height=720,framerate=30/1") {
    GstCaps *caps = gst_caps_from_string(formats);
    GstStructure *properties = gst_structure_new("webcam", "device.bus_path", G_TYPE_STRING, place, nullptr);
    auto *device = GST_DEVICE(g_object_new(webcam_get_type(), "display-name", "测试摄像头", "device-class",
                                           "Video/Source", "caps", caps, "properties", properties, nullptr));
    gst_structure_free(properties);
    gst_caps_unref(caps);
    gst_device_provider_device_add(provider, device);
    return device;
}
inline void unplug(GstDevice *device) { gst_device_provider_device_remove(provider, device); }
inline GstDevice *first = nullptr;

inline void provider_class_init(ProviderClass *type) {
    gst_device_provider_class_set_static_metadata(type, "Test webcam", "Source/Video", "A webcam for tests", "booth");
    type->start = [](GstDeviceProvider *self) -> gboolean {
        // Set before plug(), which adds its device to this provider. One webcam is thus there from
        // the start, and first points to it.
        provider = self;
        first = plug("usb-1");
        return TRUE;
    };
    type->stop = [](GstDeviceProvider *) {};
}

inline void install() {
    gst_init(nullptr, nullptr);
    // The rank matters: GStreamer leaves out providers with too low a rank when it looks for
    // devices.
    gst_device_provider_register(nullptr, "boothtest", GST_RANK_PRIMARY, provider_get_type());
}

} // namespace gstreamer_webcam
