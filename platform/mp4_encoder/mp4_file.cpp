/*
 * Turns BGRA pictures and 16-bit mono samples into H.264 and AAC and writes both into one MP4. A
 * track pairs an encoder with a stream of the shared file: its settings are filled in first, then
 * the encoder is opened, and the file's header follows once the tracks are open. Pictures are
 * converted and encoded as they come, while samples queue as floats until they fill a frame.
 * Finishing drains the encoders before the trailer, so nothing may be added afterwards.
 */
#include "platform/mp4_encoder/mp4_file.h"

#include "platform/mp4_file_writer/encoder_message.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

extern "C" {
#include <libavutil/opt.h>
}

static constexpr AVRational microseconds{1, 1'000'000};
static constexpr int pictureClock = 90'000;

static int checked(int result, const char *what) {
    if (result >= 0) return result;
    char reason[AV_ERROR_MAX_STRING_SIZE] = "";
    av_strerror(result, reason, sizeof reason);
    throw std::runtime_error(std::string(what) + ": " + reason);
}

template <class T>
static T *checked(T *object, const char *what) {
    if (!object) throw std::runtime_error(what);
    return object;
}

// The encoder's name doubles as the message if FFmpeg was built without it. The global header flag
// puts the codec's parameter sets into the file's header, where MP4 wants them, and has to be set
// before open().
Track::Track(AVFormatContext &file, const char *encoder)
    : file_(file), encoder_(avcodec_alloc_context3(checked(avcodec_find_encoder_by_name(encoder), encoder))),
      packet_(av_packet_alloc()), stream_(checked(avformat_new_stream(&file, nullptr), "stream")) {
    encoder_->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
}

void Track::open(AVDictionary **options) {
    checked(avcodec_open2(encoder_.get(), nullptr, options), "encoder");
    // Only an opened encoder has its header data, so the parameters are copied after
    // avcodec_open2.
    checked(avcodec_parameters_from_context(stream_->codecpar, encoder_.get()), "parameters");
    stream_->time_base = encoder_->time_base;
}

void Track::write(const AVFrame *frame) {
    checked(avcodec_send_frame(encoder_.get(), frame), "encoding");
    while (true) {
        const int result = avcodec_receive_packet(encoder_.get(), packet_.get());
        // EAGAIN means that it wants another frame first, EOF that it has been drained after a
        // null frame. Neither is a failure.
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
        checked(result, "encoding");
        if (encoder_->codec_type == AVMEDIA_TYPE_VIDEO) packet_->duration = pictureClock / 30; // of the last one
        // The muxer may replace the stream's time base when it writes the header, so the ticks are
        // converted here rather than taken as equal.
        av_packet_rescale_ts(packet_.get(), encoder_->time_base, stream_->time_base);
        packet_->stream_index = stream_->index;
        checked(av_interleaved_write_frame(&file_, packet_.get()), "writing");
    }
}

static AVFormatContext *opened(const std::string &path) {
    AVFormatContext *file = nullptr;
    checked(avformat_alloc_output_context2(&file, nullptr, "mp4", path.c_str()), "file");
    checked(avio_open(&file->pb, path.c_str(), AVIO_FLAG_WRITE), "file");
    return file;
}

// file_ is declared first and so destroyed last, because the tracks hold a reference to it.
Mp4File::Mp4File(const std::string &path, int width, int height, bool hasSound)
    : file_(opened(path),
            [](AVFormatContext *file) {
                avio_closep(&file->pb);
                avformat_free_context(file);
            }),
      video_(std::make_unique<Track>(*file_, "libx264")), picture_(av_frame_alloc()) {
    AVCodecContext &video = video_->settings();
    video.width = width;
    video.height = height;
    video.pix_fmt = AV_PIX_FMT_YUV420P;
    video.time_base = {1, pictureClock}; // pictures come when the camera has them
    video.framerate = {30, 1};           // about so many: else the first seconds get no bits and are grey
    video.bit_rate = 16'000'000;
    video.profile = FF_PROFILE_H264_HIGH;
    video.thread_count = 2;
    video.color_range = AVCOL_RANGE_MPEG;
    video.colorspace = AVCOL_SPC_BT709;
    video.color_primaries = AVCOL_PRI_BT709;
    video.color_trc = AVCOL_TRC_BT709;
    AVDictionary *options = nullptr;
    av_dict_set(&options, "preset", "superfast", 0);
    video_->open(&options);
    av_dict_free(&options);
    picture_->format = video.pix_fmt;
    picture_->width = width;
    picture_->height = height;
    checked(av_frame_get_buffer(picture_.get(), 0), "picture");
    colours_.reset(checked(sws_getContext(width, height, AV_PIX_FMT_BGR0, width, height, video.pix_fmt,
                                          SWS_FAST_BILINEAR, nullptr, nullptr, nullptr),
                           "colours"));
    const int *table = sws_getCoefficients(SWS_CS_ITU709);
    // From full-range RGB (1) to limited-range YUV (0), to match the range and matrix declared
    // above. 1 << 16 stands for a factor of 1.0 in contrast and saturation.
    sws_setColorspaceDetails(colours_.get(), table, 1, table, 0, 0, 1 << 16, 1 << 16);

    if (hasSound) {
        audio_ = std::make_unique<Track>(*file_, "aac");
        AVCodecContext &audio = audio_->settings();
        audio.sample_fmt = AV_SAMPLE_FMT_FLTP;
        audio.sample_rate = soundRate;
        av_channel_layout_default(&audio.ch_layout, 1);
        audio.time_base = {1, soundRate};
        audio.bit_rate = 128'000;
        audio_->open(nullptr);
        sound_.reset(av_frame_alloc());
        sound_->format = audio.sample_fmt;
        sound_->sample_rate = soundRate;
        sound_->nb_samples = audio.frame_size;
        av_channel_layout_copy(&sound_->ch_layout, &audio.ch_layout);
        checked(av_frame_get_buffer(sound_.get(), 0), "sound");
    }
    // This room is set aside at the front before the media data. The trailer fails if the index
    // outgrows it.
    av_dict_set(&options, "moov_size", "2097152", 0); // the index of half an hour
    const int result = avformat_write_header(file_.get(), &options);
    av_dict_free(&options);
    checked(result, "header");
}

Mp4File::~Mp4File() = default;

void Mp4File::addPicture(const uint8_t *bgra, int64_t time) {
    checked(av_frame_make_writable(picture_.get()), "picture"); // the encoder keeps some
    const int bytesPerLine = picture_->width * 4;
    sws_scale(colours_.get(), &bgra, &bytesPerLine, 0, picture_->height, picture_->data, picture_->linesize);
    picture_->pts = av_rescale_q(time, microseconds, {1, pictureClock});
    video_->write(picture_.get());
}

// The samples' own times count, or the voice would run ahead of the lips after every gap.
void Mp4File::addSound(std::span<const int16_t> samples, int64_t time) {
    // 1,920 samples or 40 ms. With heard_ at 48,000, a time of 1.1 s is place 52,800, so 4,800
    // zeros go in; 0.9 s is place 43,200, so the first 4,800 samples are dropped; 1.02 s is place
    // 48,960, and the samples simply follow on.
    constexpr int64_t unheard = soundRate / 25; // what a sound card's times are wrong by
    const int64_t place = av_rescale(time, soundRate, microseconds.den);
    if (place > heard_ + unheard) {
        samples_.resize(samples_.size() + size_t(place - heard_));
        heard_ = place;
    } else if (place < heard_ - unheard) {
        samples = samples.subspan(std::min(samples.size(), size_t(heard_ - place)));
    }
    for (const int16_t sample : samples)
        samples_.push_back(float(sample) / 32768);
    heard_ += int64_t(samples.size());
    writeSound(heard_);
}

// Encodes whole frames that end by `until`. Between calls written_ plus the waiting samples equals
// heard_, so for addSound() the queue alone sets the limit; finish() uses `until` to cut off sound
// beyond the end.
void Mp4File::writeSound(int64_t until) {
    const int length = sound_->nb_samples;
    size_t used = 0;
    for (; samples_.size() - used >= size_t(length) && written_ + length <= until; used += size_t(length)) {
        checked(av_frame_make_writable(sound_.get()), "sound");
        std::copy_n(samples_.begin() + long(used), length, reinterpret_cast<float *>(sound_->data[0]));
        sound_->pts = written_;
        written_ += length;
        audio_->write(sound_.get());
    }
    samples_.erase(samples_.begin(), samples_.begin() + long(used));
}

void Mp4File::finish(int64_t time) {
    video_->write(nullptr);
    if (audio_) {
        samples_.resize(samples_.size() + size_t(sound_->nb_samples)); // the last frame is full as well
        // One frame of slack lets the frame that contains the end through: 6 s is 288,000, and
        // with 1,024 samples a frame the 282nd ends at 288,768, below 289,024.
        writeSound(av_rescale(time, soundRate, microseconds.den) + sound_->nb_samples);
        audio_->write(nullptr);
    }
    checked(av_write_trailer(file_.get()), "index");
    // Written bytes may still sit in a buffer, so a full disk can show as late as this flush, in
    // pb->error.
    avio_flush(file_->pb);
    checked(file_->pb->error, "writing");
}
