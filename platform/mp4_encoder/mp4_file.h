#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

template <auto Function>
struct Call {
    template <class T>
    void operator()(T *object) const {
        Function(&object);
    }
};
inline void closeContext(SwsContext **context) { sws_freeContext(*context); }

// One of the file's two tracks with its encoder.
class Track {
public:
    Track(AVFormatContext &file, const char *encoder);

    AVCodecContext &settings() { return *encoder_; }
    void open(AVDictionary **options); // when all is set
    void write(const AVFrame *frame);  // null: all that the encoder still holds

private:
    AVFormatContext &file_;
    std::unique_ptr<AVCodecContext, Call<avcodec_free_context>> encoder_;
    std::unique_ptr<AVPacket, Call<av_packet_free>> packet_;
    AVStream *stream_;
};

// An MP4 that phones play at once, since its index stands at the front. Whatever fails throws a std::runtime_error.
class Mp4File {
public:
    Mp4File(const std::string &path, int width, int height, bool hasSound);
    ~Mp4File();

    void addPicture(const uint8_t *bgra, int64_t time); // in microseconds since the start
    void addSound(std::span<const int16_t> samples, int64_t time);
    void finish(int64_t time);

private:
    void writeSound(int64_t until);

    std::unique_ptr<AVFormatContext, void (*)(AVFormatContext *)> file_;
    std::unique_ptr<Track> video_, audio_;
    std::unique_ptr<AVFrame, Call<av_frame_free>> picture_, sound_;
    std::unique_ptr<SwsContext, Call<closeContext>> colours_;
    std::vector<float> samples_; // those that wait for a full frame
    int64_t heard_ = 0;          // samples since the start, those that wait included
    int64_t written_ = 0;
};
