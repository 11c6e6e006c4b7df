/*
 * Runs a GStreamer pipeline from the camera to a fakesink, whose handoff signal gives each buffer
 * to read, which makes a picture of it and calls the listener. JPEGs pass the pipeline as they are
 * and are decoded in read; other formats are converted to BGRx on the way. Failures of the setup
 * and errors on the bus both reach the listener's failure callback, which may therefore be called
 * before the constructor has returned.
 */
#include <gst/gst.h> // before Qt, whose keywords are names in GLib

#include "platform/capture_devices/webcam_stream.h"
#include "platform/live_jpeg/live_jpeg.h"

namespace {

struct Segment {
    int code = 0;
    qsizetype start = 0, length = 0; // with its marker
};

// The headers of a JPEG up to its first scan, which is the last one here. Fewer if they are damaged.
std::vector<Segment> headersOf(const QByteArray &jpeg) {
    constexpr int startOfScan = 0xDA;
    const auto byte = [&](qsizetype place) { return int(uchar(jpeg[place])); };
    std::vector<Segment> headers;
    // Begins behind the two bytes that open a JPEG. A segment's length counts its own two bytes
    // but not the marker's: 00 43 means 67, so the segment takes 69. The loop's condition keeps
    // these four reads inside the data.
    for (qsizetype at = 2; at + 4 <= jpeg.size() && byte(at) == 0xFF;) {
        const Segment found{byte(at + 1), at, 2 + (byte(at + 2) << 8 | byte(at + 3))};
        if (found.start + found.length > jpeg.size()) break;
        headers.push_back(found);
        if (found.code == startOfScan) break;
        at += found.length;
    }
    return headers;
}

constexpr int huffmanTables = 0xC4;

QByteArray commonTables() {
    QImage any(16, 16, QImage::Format_RGB32);
    any.fill(Qt::gray);
    const QByteArray jpeg = encodeLiveFrame(any);
    QByteArray tables;
    for (const Segment &segment : headersOf(jpeg))
        if (segment.code == huffmanTables) tables += jpeg.mid(segment.start, segment.length);
    return tables;
}

GstElement *make(GstElement *pipeline, const char *kind) {
    GstElement *element = gst_element_factory_make(kind, nullptr);
    // The pipeline owns the element from here on. It is null if the plugin for this kind isn't
    // installed.
    if (element) gst_bin_add(GST_BIN(pipeline), element);
    return element;
}

GstElement *makeFilter(GstElement *pipeline, GstCaps *caps) {
    GstElement *filter = make(pipeline, "capsfilter");
    g_object_set(filter, "caps", caps, nullptr);
    return filter;
}

} // namespace

QByteArray withHuffmanTables(const QByteArray &jpeg) {
    const auto headers = headersOf(jpeg);
    if (headers.empty() || std::ranges::count(headers, huffmanTables, &Segment::code) > 0) return jpeg;
    static const QByteArray tables = commonTables();
    // In an undamaged JPEG the last header is the start of the scan, and the tables have to be
    // defined before it. The array is copied first, so the caller's stays as it was.
    return QByteArray(jpeg).insert(headers.back().start, tables);
}

WebcamStream::WebcamStream(GstDevice *device, const WebcamFormat &format, Listener listener)
    : format_(format), listener_(std::move(listener)), pipeline_(gst_pipeline_new(nullptr)) {
    GstBus *bus = gst_element_get_bus(pipeline_);
    const auto hear = [](GstBus *, GstMessage *message, gpointer self) {
        if (GST_MESSAGE_TYPE(message) == GST_MESSAGE_ERROR) {
            GError *error = nullptr;
            gst_message_parse_error(message, &error, nullptr);
            static_cast<WebcamStream *>(self)->listener_.failure(QString::fromUtf8(error->message));
            g_error_free(error);
        }
        gst_message_unref(message);
        // Nobody reads this bus, so messages are dropped here instead of piling up. A handler that
        // drops a message has to release it itself.
        return GST_BUS_DROP;
    };
    // A sync handler runs at once in the thread that posts the message, so no main loop is needed.
    gst_bus_set_sync_handler(bus, hear, this, nullptr);
    gst_object_unref(bus);

    GstElement *source = format_.caps ? gst_device_create_element(device, nullptr) : nullptr;
    if (!source) {
        listener_.failure("没有可用的画面格式");
        return;
    }
    gst_bin_add(GST_BIN(pipeline_), source);
    // The filter lets only the chosen format through and so makes the camera send it.
    GstElement *last = makeFilter(pipeline_, format_.caps.get());
    bool isLinked = gst_element_link(source, last);
    if (!format_.isJpeg) {
        GstElement *convert = make(pipeline_, "videoconvert");
        GstCaps *pixels = gst_caps_new_simple("video/x-raw", "format", G_TYPE_STRING, "BGRx", nullptr);
        GstElement *converted = makeFilter(pipeline_, pixels);
        gst_caps_unref(pixels);
        isLinked = isLinked && convert && gst_element_link_many(last, convert, converted, nullptr);
        last = converted;
    }
    GstElement *sink = make(pipeline_, "fakesink");
    // Handoffs are off by default. Without sync a picture is passed on as it arrives instead of
    // waiting for its time, and without the last sample the sink doesn't hold on to a buffer.
    g_object_set(sink, "signal-handoffs", TRUE, "sync", FALSE, "enable-last-sample", FALSE, nullptr);
    const auto take = [](GstElement *, GstBuffer *buffer, GstPad *, gpointer self) {
        static_cast<const WebcamStream *>(self)->read(buffer);
    };
    g_signal_connect(sink, "handoff", G_CALLBACK(+take), this);
    if (isLinked && gst_element_link(last, sink))
        gst_element_set_state(pipeline_, GST_STATE_PLAYING); // what goes wrong comes as a message
    else
        listener_.failure("没有可用的画面格式");
}

WebcamStream::~WebcamStream() {
    // This waits for the streaming threads to stop, so no callback can use the object once its
    // members go.
    gst_element_set_state(pipeline_, GST_STATE_NULL);
    gst_object_unref(pipeline_);
}

void WebcamStream::read(GstBuffer *buffer) const {
    GstMapInfo bytes;
    if (!gst_buffer_map(buffer, &bytes, GST_MAP_READ)) return;
    QImage picture;
    QByteArray photo;
    if (format_.isJpeg) {
        try {
            constexpr int widestPicture = 1920;
            photo = withHuffmanTables(QByteArray(reinterpret_cast<const char *>(bytes.data), qsizetype(bytes.size)));
            picture = decodeLiveFrame(photo, std::min(format_.width, widestPicture)).picture;
        } catch (const std::exception &) { // one damaged picture among many
        }
    } else if (qint64(bytes.size) >= format_.pixels() * 4) {
        // Four bytes a pixel without padding: a row of 1280 pixels takes 5120 bytes. The copy is
        // needed because the buffer is unmapped before the listener sees the picture.
        picture = QImage(bytes.data, format_.width, format_.height, format_.width * 4, QImage::Format_RGB32).copy();
    }
    gst_buffer_unmap(buffer, &bytes);
    if (!picture.isNull()) listener_.frame(picture, photo);
}
