// Speech as Opus, in frames of 20 ms of one channel. Each object for one thread at a time.
#pragma once
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/sound/SoundData.h"

struct OpusEncoder;
struct OpusDecoder;

namespace Drovix::Voip {

inline constexpr size_t FRAME_SAMPLES = Engine::SAMPLE_RATE / 50;
using Frame = std::array<int16_t, FRAME_SAMPLES>;

/// Takes values from -1 to 1. Others are cut off there: an overflow would be a loud click.
int16_t ToSample(float p_value);
inline float FromSample(int16_t p_sample) { return static_cast<float>(p_sample) / 32767; }

class SpeechEncoder {
public:
    SpeechEncoder();
    /// Returns none while nobody speaks: silence isn't sent.
    std::optional<std::string> Encode(const Frame& p_frame);

private:
    std::unique_ptr<OpusEncoder, void (*)(OpusEncoder*)> m_encoder;
    int m_framesToHold = 0;
};

/// Makes a steady stream of sound from packets that come late, out of order or never.
class JitterBuffer {
public:
    JitterBuffer();
    void Push(uint32_t p_sequence, std::string p_opus);
    /// Called once for each 20 ms that are played. While the speaker is silent, returns false and leaves the frame as
    /// it is.
    bool Pull(Frame& p_frame);

private:
    void Decode(const std::string* p_packet, bool p_isOfNextFrame, Frame& p_frame);

    std::unique_ptr<OpusDecoder, void (*)(OpusDecoder*)> m_decoder;
    std::map<uint32_t, std::string> m_packets;
    std::optional<uint32_t> m_next;  // none between two utterances
    int m_framesWaited = 0;
};

}
