// Built as marrowvale-video.so.
#include "engine/video/module/Ffmpeg.h"

namespace Drovix::Engine {
namespace {

// Decodes the best video stream of a file into RGBA pictures of one fixed size. Next pulls a frame
// from the decoder, feeding it packets until one comes out, then converts and copies it.
class VideoReader final : public IVideoReader {
public:
    ~VideoReader() override {
        sws_freeContext(m_scaler);
        av_frame_free(&m_rgba);
        av_frame_free(&m_frame);
        av_packet_free(&m_packet);
        avcodec_free_context(&m_decoder);
        avformat_close_input(&m_file);
    }

    void Open(const char* p_file) {
        av_log_set_level(AV_LOG_QUIET);
        // With "file:" in front, a name is never taken for an address, whatever it looks like.
        Check(avformat_open_input(&m_file, ("file:" + std::string(p_file)).c_str(), nullptr, nullptr));
        Check(avformat_find_stream_info(m_file, nullptr));
        const AVCodec* codec = nullptr;
        m_stream = m_file->streams[Check(av_find_best_stream(m_file, AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0))];
        m_decoder = avcodec_alloc_context3(codec);
        Check(avcodec_parameters_to_context(m_decoder, m_stream->codecpar));
        Check(avcodec_open2(m_decoder, codec, nullptr));
        m_rgba->width = Width = m_decoder->width;
        m_rgba->height = Height = m_decoder->height;
        m_rgba->format = AV_PIX_FMT_RGBA;
        Check(av_frame_get_buffer(m_rgba, 0));  // with the padding that the scaler writes into
        Length = m_file->duration > 0 ? static_cast<double>(m_file->duration) / AV_TIME_BASE : 0;
    }

    bool Next(uint8_t* p_pixels, double& p_seconds) override {
        int result = 0;
        while ((result = avcodec_receive_frame(m_decoder, m_frame)) == AVERROR(EAGAIN)) Feed();
        if (result == AVERROR_EOF) return false;
        Check(result);
        // The scaler is kept between calls and rebuilt only when the size or format of the frames
        // changes; the output keeps the size found in Open.
        m_scaler = sws_getCachedContext(m_scaler, m_frame->width, m_frame->height, AVPixelFormat(m_frame->format),
                                        Width, Height, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr);
        if (!m_scaler) throw std::runtime_error("its pictures have an unknown format");
        Check(sws_scale_frame(m_scaler, m_rgba, m_frame));
        // Rows in m_rgba may be padded, while the caller's buffer has exactly 4 * Width bytes a
        // row.
        av_image_copy_plane(p_pixels, 4 * Width, m_rgba->data[0], m_rgba->linesize[0], 4 * Width, Height);
        // Times count from the start of the stream: with a time base of 1/90000, a start of 9000
        // and a timestamp of 12600, the picture is due at 0.04 seconds.
        const int64_t start = m_stream->start_time == AV_NOPTS_VALUE ? 0 : m_stream->start_time;
        if (m_frame->best_effort_timestamp != AV_NOPTS_VALUE)
            p_seconds = static_cast<double>(m_frame->best_effort_timestamp - start) * av_q2d(m_stream->time_base);
        return true;
    }

private:
    // Sends at most one packet. Packets of other streams are skipped, and the loop in Next calls
    // again. At the end of the file a null packet makes the decoder give out the frames it still
    // holds, and then AVERROR_EOF.
    void Feed() {
        av_packet_unref(m_packet);
        if (av_read_frame(m_file, m_packet) < 0)
            Check(avcodec_send_packet(m_decoder, nullptr));
        else if (m_packet->stream_index == m_stream->index)
            Check(avcodec_send_packet(m_decoder, m_packet));
    }

    AVFormatContext* m_file = nullptr;
    const AVStream* m_stream = nullptr;
    AVCodecContext* m_decoder = nullptr;
    SwsContext* m_scaler = nullptr;
    AVPacket* m_packet = av_packet_alloc();
    AVFrame* m_frame = av_frame_alloc();
    AVFrame* m_rgba = av_frame_alloc();
};

// The reader exists before its Open runs, so its destructor frees what was already opened when a
// step throws.
std::unique_ptr<IVideoReader> Open(const char* p_file) {
    auto reader = std::make_unique<VideoReader>();
    reader->Open(p_file);
    return reader;
}

}

// The C linkage keeps the name unmangled and makes the constant visible outside, so that dlsym can
// find it.
extern "C" const VideoModule MARROWVALE_VIDEO{Open, CreateMp4};

}
