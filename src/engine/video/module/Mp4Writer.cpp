/*
 * Encodes pictures and stereo sound into one MP4 file. Open sets up an encoder and a stream for
 * each track and then writes the header, which needs the streams to be complete. Pictures are
 * converted to YUV and encoded one by one, while samples are collected until they fill a frame of
 * the sound encoder. Both tracks go through Encode, which moves finished packets into the file.
 * Finish must come last: it empties the encoders and writes the trailer.
 */
#include <cmath>
#include <vector>

#include "engine/video/module/Ffmpeg.h"

namespace Drovix::Engine {
namespace {

constexpr int TICKS = 90000;  // ticks a second, for the pictures

class Mp4Writer final : public IVideoWriter {
public:
    ~Mp4Writer() override {
        sws_freeContext(m_scaler);
        av_packet_free(&m_packet);
        // After Finish the handle is already null, and this does nothing.
        if (m_file) avio_closep(&m_file->pb);
        avformat_free_context(m_file);
    }

    void Open(const char* p_file, const VideoFormat& p_format) {
        av_log_set_level(AV_LOG_QUIET);
        Check(avformat_alloc_output_context2(&m_file, nullptr, "mp4", nullptr));
        OpenPictures(p_format);
        if (p_format.SampleRate > 0) OpenSound(p_format.SampleRate);
        Check(avio_open(&m_file->pb, ("file:" + std::string(p_file)).c_str(), AVIO_FLAG_WRITE));
        Check(avformat_write_header(m_file, nullptr));
    }

    void AddFrame(const uint8_t* p_pixels, double p_seconds) override {
        AVFrame* frame = m_pictures.Frame;
        // Half a second becomes 45000 ticks. The frame keeps the time of the last picture, and
        // starts at -1 so that a picture at 0 is accepted.
        const int64_t time = std::llround(p_seconds * TICKS);
        if (time <= frame->pts) return;
        // The encoder may still hold a reference to this buffer; the frame then gets a new one
        // instead of overwriting a picture in use.
        Check(av_frame_make_writable(frame));
        const uint8_t* planes[4] = {p_pixels};
        const int strides[4] = {4 * frame->width};
        sws_scale(m_scaler, planes, strides, 0, frame->height, frame->data, frame->linesize);
        frame->pts = time;
        Encode(m_pictures, frame);
    }

    void AddSamples(std::span<const float> p_samples) override {
        if (!m_sound.Encoder) return;
        m_samples.insert(m_samples.end(), p_samples.begin(), p_samples.end());
        AVFrame* frame = m_sound.Frame;
        const auto count = static_cast<size_t>(frame->nb_samples);
        size_t done = 0;
        // With 1024 samples a frame, 5000 waiting values fill two frames of 2048 values, and 904
        // stay for the next call.
        for (; m_samples.size() - done >= 2 * count; done += 2 * count, frame->pts += frame->nb_samples) {
            Check(av_frame_make_writable(frame));
            // Splits the interleaved values into one plane for each channel: value 5 becomes
            // sample 2 of channel 1.
            for (size_t i = 0; i < 2 * count; ++i)
                reinterpret_cast<float*>(frame->data[i % 2])[i / 2] = m_samples[done + i];
            Encode(m_sound, frame);
        }
        m_samples.erase(m_samples.begin(), m_samples.begin() + static_cast<ptrdiff_t>(done));
    }

    void Finish() override {
        // Fills the last frame with silence: 904 waiting values get 1144 zeros to reach 2048.
        // Without sound, nothing is ever waiting here.
        if (!m_samples.empty()) AddSamples(std::vector<float>(2 * m_sound.Frame->nb_samples - m_samples.size()));
        // Both encoders must give out their last packets before the trailer is written.
        Encode(m_pictures, nullptr);
        if (m_sound.Encoder) Encode(m_sound, nullptr);
        Check(av_write_trailer(m_file));
        Check(avio_closep(&m_file->pb));
    }

private:
    // Owns the encoder and the one frame that is reused for all input; the stream belongs to
    // m_file.
    struct Track {
        ~Track() {
            av_frame_free(&Frame);
            avcodec_free_context(&Encoder);
        }
        AVCodecContext* Encoder = nullptr;
        AVStream* Stream = nullptr;
        AVFrame* Frame = av_frame_alloc();
        int64_t PacketLength = 0;  // used when the encoder doesn't tell a length
    };

    static AVCodecContext* EncoderFor(AVCodecID p_codec) {
        const AVCodec* codec = avcodec_find_encoder(p_codec);
        if (!codec) throw std::runtime_error(std::string("FFmpeg cannot write ") + avcodec_get_name(p_codec));
        return avcodec_alloc_context3(codec);
    }

    void OpenPictures(const VideoFormat& p_format) {
        AVCodecContext* encoder = m_pictures.Encoder = EncoderFor(AV_CODEC_ID_H264);
        AVFrame* frame = m_pictures.Frame;
        frame->width = encoder->width = p_format.Width;
        frame->height = encoder->height = p_format.Height;
        frame->format = encoder->pix_fmt = AV_PIX_FMT_YUV420P;
        frame->pts = -1;
        encoder->colorspace = AVCOL_SPC_SMPTE170M;  // the scaler converts to this
        encoder->time_base = {1, TICKS};
        encoder->framerate = av_d2q(p_format.FrameRate, 1000);
        encoder->bit_rate = p_format.BitRate;
        // The rate is cut to a whole number first: 30 gives a keyframe at least every 90 frames,
        // 29.97 every 87.
        encoder->gop_size = static_cast<int>(p_format.FrameRate) * p_format.KeyframeSeconds;
        // Without B-frames, packets leave the encoder in the order in which they are shown.
        encoder->max_b_frames = 0;
        encoder->thread_count = 2;  // the game needs the other processors
        av_opt_set(encoder->priv_data, "preset", "superfast", 0);
        // 3000 ticks at 30 pictures a second.
        m_pictures.PacketLength = std::llround(TICKS / p_format.FrameRate);
        Begin(m_pictures);
        m_scaler = sws_getContext(frame->width, frame->height, AV_PIX_FMT_RGBA, frame->width, frame->height,
                                  AV_PIX_FMT_YUV420P, SWS_BILINEAR, nullptr, nullptr, nullptr);
        if (!m_scaler) throw std::runtime_error("pictures of that size cannot be converted");
    }

    void OpenSound(int32_t p_rate) {
        AVCodecContext* encoder = m_sound.Encoder = EncoderFor(AV_CODEC_ID_AAC);
        AVFrame* frame = m_sound.Frame;
        frame->sample_rate = encoder->sample_rate = p_rate;
        frame->format = encoder->sample_fmt = AV_SAMPLE_FMT_FLTP;
        av_channel_layout_default(&encoder->ch_layout, 2);
        av_channel_layout_default(&frame->ch_layout, 2);
        frame->pts = 0;
        encoder->time_base = {1, p_rate};
        encoder->bit_rate = 160'000;
        Begin(m_sound);
    }

    void Begin(Track& p_track) {
        // MP4 keeps the encoder's parameters in the file header instead of the packets. The flag
        // has an effect only when set before opening.
        p_track.Encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        Check(avcodec_open2(p_track.Encoder, nullptr, nullptr));
        // The encoder tells its frame size only once it is open, so the buffer can't be allocated
        // earlier.
        p_track.Frame->nb_samples = p_track.Encoder->frame_size;
        Check(av_frame_get_buffer(p_track.Frame, 0));
        p_track.Stream = avformat_new_stream(m_file, nullptr);
        p_track.Stream->time_base = p_track.Encoder->time_base;
        Check(avcodec_parameters_from_context(p_track.Stream->codecpar, p_track.Encoder));
    }

    /// Encodes a frame. Null empties the encoder.
    void Encode(Track& p_track, const AVFrame* p_frame) {
        Check(avcodec_send_frame(p_track.Encoder, p_frame));
        // One frame may yield no packet or several. EAGAIN means that the encoder wants more
        // input, AVERROR_EOF that it has been emptied.
        for (int result = 0; (result = avcodec_receive_packet(p_track.Encoder, m_packet)) != AVERROR(EAGAIN);) {
            if (result == AVERROR_EOF) return;
            Check(result);
            // Must come before the rescaling, as PacketLength is in the encoder's ticks.
            if (m_packet->duration == 0) m_packet->duration = p_track.PacketLength;
            // Writing the header may have changed the time base of the stream, so the two can
            // differ.
            av_packet_rescale_ts(m_packet, p_track.Encoder->time_base, p_track.Stream->time_base);
            m_packet->stream_index = p_track.Stream->index;
            // Takes over the packet's data and leaves the packet blank for the next round. It may
            // hold packets back to put both tracks in order of time.
            Check(av_interleaved_write_frame(m_file, m_packet));
        }
    }

    AVFormatContext* m_file = nullptr;
    Track m_pictures, m_sound;
    SwsContext* m_scaler = nullptr;
    AVPacket* m_packet = av_packet_alloc();
    std::vector<float> m_samples;
};

}

std::unique_ptr<IVideoWriter> CreateMp4(const char* p_file, const VideoFormat& p_format) {
    auto writer = std::make_unique<Mp4Writer>();
    writer->Open(p_file, p_format);
    return writer;
}

}
