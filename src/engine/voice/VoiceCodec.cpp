#include "engine/voice/VoiceCodec.h"

#include <opus/opus.h>

#include <algorithm>
#include <cmath>

#include "engine/voice/VoicePackets.h"

namespace Drovix::Voip {

int16_t ToSample(float p_value) {
    return static_cast<int16_t>(std::isnan(p_value) ? 0 : std::clamp(p_value * 32767, -32768.0f, 32767.0f));
}

SpeechEncoder::SpeechEncoder()
    : m_encoder(opus_encoder_create(Engine::SAMPLE_RATE, 1, OPUS_APPLICATION_VOIP, nullptr), opus_encoder_destroy) {
    if (!m_encoder) throw Engine::SoundError("Opus gives no encoder");
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_BITRATE(28000));
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_COMPLEXITY(5));
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_SIGNAL(OPUS_SIGNAL_VOICE));
    // Each packet then also holds a coarse copy of the one before.
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_INBAND_FEC(1));
    opus_encoder_ctl(m_encoder.get(), OPUS_SET_PACKET_LOSS_PERC(10));
}

std::optional<std::string> SpeechEncoder::Encode(const Frame& p_frame) {
    constexpr float SPEECH_LEVEL = 0.008f;  // -42 dB
    constexpr int HOLD = 20;                // frames that are still sent after speech: pauses between words
    float energy = 0;
    for (const int16_t sample : p_frame) energy += FromSample(sample) * FromSample(sample);
    if (std::sqrt(energy / FRAME_SAMPLES) > SPEECH_LEVEL) m_framesToHold = HOLD;
    if (m_framesToHold == 0) return std::nullopt;
    --m_framesToHold;
    uint8_t bytes[MOST_OPUS_BYTES];
    const int size = opus_encode(m_encoder.get(), p_frame.data(), FRAME_SAMPLES, bytes, sizeof bytes);
    if (size <= 0) return std::nullopt;
    return std::string(bytes, bytes + size);
}

static constexpr int RESERVE = 2;          // frames that are waited for before the first is played
static constexpr int PATIENCE = 5;         // frames that are made up until a speaker counts as silent
static constexpr size_t MOST_WAITING = 7;  // more packets would be heard as a delay

JitterBuffer::JitterBuffer() : m_decoder(opus_decoder_create(Engine::SAMPLE_RATE, 1, nullptr), opus_decoder_destroy) {
    if (!m_decoder) throw Engine::SoundError("Opus gives no decoder");
}

void JitterBuffer::Push(uint32_t p_sequence, std::string p_opus) {
    if (m_next && p_sequence < *m_next) return;
    m_packets.emplace(p_sequence, std::move(p_opus));
    if (m_packets.size() <= MOST_WAITING) return;
    while (m_packets.size() > RESERVE + 1) m_packets.erase(m_packets.begin());
    if (m_next) m_next = m_packets.begin()->first;
}

bool JitterBuffer::Pull(Frame& p_frame) {
    if (!m_next) {
        if (m_packets.empty() || m_framesWaited++ < RESERVE) return false;
        m_next = m_packets.begin()->first;
    }
    if (m_packets.empty()) {
        // m_next stays as it is: if the packet is only late, it is still played, and the reserve grows by this frame.
        if (++m_framesWaited > PATIENCE) {
            m_next.reset();
            m_framesWaited = 0;
            return false;
        }
        Decode(nullptr, false, p_frame);
        return true;
    }
    m_framesWaited = 0;
    const auto first = m_packets.begin();
    if (first->first - *m_next > PATIENCE) m_next = first->first;
    const uint32_t ahead = first->first - (*m_next)++;
    Decode(ahead <= 1 ? &first->second : nullptr, ahead == 1, p_frame);
    if (ahead == 0) m_packets.erase(first);
    return true;
}

void JitterBuffer::Decode(const std::string* p_packet, bool p_isOfNextFrame, Frame& p_frame) {
    p_frame.fill(0);
    const auto* bytes = p_packet ? reinterpret_cast<const uint8_t*>(p_packet->data()) : nullptr;
    const auto size = static_cast<opus_int32>(p_packet ? p_packet->size() : 0);
    if (opus_decode(m_decoder.get(), bytes, size, p_frame.data(), FRAME_SAMPLES, p_isOfNextFrame) < 0) p_frame.fill(0);
}

}
