/*
 * Carries voices both ways in the callback of the speakers. Microphone samples are cut into
 * frames, encoded, sealed and sent, while received packets go into a jitter buffer for their seat
 * and user, are mixed to stereo and added to the block that the speakers ask for. The main thread
 * hands in settings and takes out news through Exchange, and one mutex guards the state that both
 * threads use. Nothing is sent or received before Connect has given the login, because packets are
 * sealed and opened with it.
 */
#include "presentation/audio/voice/VoiceStreams.h"

#include <algorithm>
#include <cmath>

#include "presentation/audio/voice/VoiceRecordingHelper.h"

namespace Drovix::Audio::Voice {

using Voip::FRAME_SAMPLES;

static float FadeAt(const VoiceChatChannelInfo& p_info, float p_distance) {
    // The lower bounds keep near and far - near above zero, since both are divisors below. With
    // near 2, far 12, intensity 1 and a distance of 7, beyond is 5: the inverse model gives 2 / 7
    // = 0.29 and the linear one 1 - 5 / 10 = 0.5.
    const float near = std::max(static_cast<float>(p_info.ConversationalDistance), 0.1f);
    const float far = std::max(static_cast<float>(p_info.AudibleDistance), near + 0.1f);
    const float beyond = std::max(p_distance - near, 0.0f), intensity = p_info.AudioFadeIntensityByDistance;
    float fade = 1;
    if (p_info.AudioFadeModel == EAudioFadeModel::InverseByDistance) fade = near / (near + intensity * beyond);
    if (p_info.AudioFadeModel == EAudioFadeModel::LinearByDistance) fade = 1 - intensity * beyond / (far - near);
    if (p_info.AudioFadeModel == EAudioFadeModel::ExponentialByDistance) fade = std::pow(1 + beyond / near, -intensity);
    // In the last fifth of the distance the voice fades out, instead of being cut off.
    return Clamp(fade, 0, 1) * Clamp(5 * (far - p_distance) / far, 0, 1);
}

/// The volumes for the left and the right ear.
static Vector2 GainsAt(const StreamSettings& p_seat, Vector3 p_speaker) {
    if (p_seat.Info.ChannelType != EChannelType::Positionnal) return {1, 1};
    const Vector3 offset = p_speaker - p_seat.ListenerPosition;
    // ListenerRight must have length 1, so that side stays within -0.8 and 0.8 and the roots below
    // are real. A speaker exactly to the right gives 0.8, which is 0.45 for the left ear and 1.34
    // for the right. The squares of both add up to 2, so the total power doesn't depend on the
    // direction. Nearer than 1, the voice moves towards the centre.
    const float side = 0.8f * Dot(offset, p_seat.ListenerRight) / std::max(offset.Length(), 1.0f);
    return Vector2{std::sqrt(1 - side), std::sqrt(1 + side)} * FadeAt(p_seat.Info, offset.Length());
}

/// Leaves quiet samples unchanged, and compresses loud ones, so that none is above full scale.
static float Limited(float p_sample) {
    constexpr float KNEE = 0.8f;
    const float above = std::abs(p_sample) - KNEE;
    // At the knee the curve has a slope of 1, so it begins without a kink. A sample of 1.0 is 0.2
    // above the knee and becomes 0.8 + 0.2 * tanh(1) = 0.95.
    return above <= 0 ? p_sample : std::copysign(KNEE + (1 - KNEE) * std::tanh(above / (1 - KNEE)), p_sample);
}

VoiceStreams::VoiceStreams()
    : m_output(m_hardware->OpenSpeakers([this](std::span<float> p_block) {
          const std::lock_guard lock(m_mutex);
          Process(p_block);
      })) {}

void VoiceStreams::Connect(const std::string& p_endPoint, const Voip::Token& p_login) {
    const std::lock_guard lock(m_mutex);
    m_login = p_login;
    m_hardware->Connect(p_endPoint);
}

void VoiceStreams::Send(const Voip::Presence& p_presence) {
    const std::lock_guard lock(m_mutex);
    if (m_login) m_hardware->Send(Voip::Seal(p_presence, *m_login));
}

void VoiceStreams::SetMicrophone(bool p_isOpen) {
    if (p_isOpen == (m_microphone != nullptr)) return;
    // The device is opened before the lock is taken. The old one is swapped into this variable,
    // which is declared before the lock and so destroyed after its release. Thus neither holds up
    // the speakers' thread.
    auto microphone = p_isOpen ? m_hardware->OpenMicrophone() : nullptr;
    const std::lock_guard lock(m_mutex);
    m_microphone.swap(microphone);
    // Samples of the old microphone must not be sent as the start of the next speech.
    m_captured.clear();
    m_isSpeaking = false;
}

std::optional<bool> VoiceStreams::HasMicrophone() const {
    return m_microphone ? m_microphone->IsThere() : std::nullopt;
}

VoiceStreams::News VoiceStreams::Exchange(Settings p_settings, double p_elapsedSeconds) {
    constexpr int PAUSE = 4;  // frames after which somebody has stopped speaking
    const std::lock_guard lock(m_mutex);
    m_settings = std::move(p_settings);
    // Nobody hears this block. Its length tells Process how much time to work off, with two floats
    // for each moment. The cap of 0.2 s limits the work after a long frame.
    std::vector<float> unheard(m_output ? 0 : 2 * std::lround(std::min(p_elapsedSeconds, 0.2) * Engine::SAMPLE_RATE));
    if (m_output)
        Receive();
    else
        Process(unheard);
    News news{.IsSpeaking = m_isSpeaking};
    // The map holds the latest roster of a seat, so older ones that came in between are skipped.
    // The exchange empties it, so that a roster is reported once.
    for (auto& [seat, roster] : std::exchange(m_rosters, {})) news.Rosters.push_back(std::move(roster));
    // A voice packet sets SilentFrames to 0, and a mixed frame that finds the buffer empty adds 1.
    for (const auto& [who, speaker] : m_speakers)
        if (speaker.SilentFrames < PAUSE) news.Speakers.push_back(who);
    return news;
}

void VoiceStreams::Process(std::span<float> p_block) {
    Capture();
    // A block needn't be a multiple of a frame. What is left in m_mixed starts the next block: if
    // a stereo frame had 1920 floats and a block 1024, then 896 would remain.
    Receive();
    while (m_mixed.size() < p_block.size()) MixFrame();
    for (float& sample : p_block) {
        // The block may already hold other sounds. Where no voice sounds, they pass without the
        // limiter.
        if (m_mixed.front() != 0) sample = Limited(sample + m_mixed.front());
        m_mixed.pop_front();
    }
}

void VoiceStreams::Capture() {
    constexpr size_t MOST_WAITING = 10 * FRAME_SAMPLES;
    if (!m_microphone || !m_login) return;
    m_microphone->Read(m_captured);
    // Drops the oldest samples, so that a backlog doesn't become a lasting delay. With 12 frames
    // waiting, the first 2 are lost.
    if (m_captured.size() > MOST_WAITING) m_captured.erase(m_captured.begin(), m_captured.end() - MOST_WAITING);
    std::vector<uint32_t> seats;
    for (const auto& [id, seat] : m_settings.Seats)
        if (seat.IsTransmitting) seats.push_back(id);
    for (; m_captured.size() >= FRAME_SAMPLES;
         m_captured.erase(m_captured.begin(), m_captured.begin() + FRAME_SAMPLES)) {
        Voip::Frame frame;
        for (size_t i = 0; i < FRAME_SAMPLES; ++i) frame[i] = Voip::ToSample(m_captured[i] * m_settings.InputGain);
        // Without a transmitting seat, the frame is consumed but not encoded. A frame without a
        // result from the encoder counts as silence: it isn't sent and takes no sequence number.
        std::optional<std::string> opus = seats.empty() ? std::nullopt : m_encoder.Encode(frame);
        m_isSpeaking = opus.has_value();
        if (!opus) continue;
        m_hardware->Send(Voip::Seal(Voip::Spoken{m_sequence++, seats, std::move(*opus)}, *m_login));
        VoiceRecordingHelper::TellSent(frame);
    }
}

void VoiceStreams::Receive() {
    constexpr int MOST_AT_ONCE = 256;  // a flood must not hold up the speakers
    for (int count = 0; m_login && count < MOST_AT_ONCE; ++count) {
        const std::optional<std::string> datagram = m_hardware->Receive();
        if (!datagram) return;
        std::optional<Voip::Packet> packet = Voip::Open(*datagram, m_login->Signature);
        if (!packet) continue;
        if (auto* roster = std::get_if<Voip::Roster>(&*packet)) m_rosters[roster->SeatId] = *roster;
        // Voices are dropped unless their seat is in the present settings, while rosters are kept
        // for any seat.
        if (auto* heard = std::get_if<Voip::Heard>(&*packet); heard && m_settings.Seats.contains(heard->SeatId)) {
            Speaker& speaker = m_speakers[{heard->SeatId, heard->User}];
            speaker.Position = heard->Position;
            speaker.SilentFrames = 0;
            speaker.Buffer.Push(heard->Sequence, std::move(heard->Opus));
        }
    }
}

void VoiceStreams::MixFrame() {
    constexpr int FORGOTTEN = 250;  // frames
    // Exchange may have removed seats since the last frame. This must come before the loop, whose
    // at() needs the seat of each remaining speaker.
    std::erase_if(m_speakers, [&](const auto& p_entry) {
        return p_entry.second.SilentFrames > FORGOTTEN || !m_settings.Seats.contains(p_entry.first.first);
    });
    StereoFrame mix{};
    bool isSilent = true;
    for (auto& [who, speaker] : m_speakers) {
        const StreamSettings& seat = m_settings.Seats.at(who.first);
        const auto gain = seat.Gains.find(who.second);
        // A voice with gain 0 is still pulled from its buffer, so that it isn't late when its gain
        // arrives.
        if (Mix(speaker, seat, gain == seat.Gains.end() ? 0 : gain->second, mix)) isSilent = false;
    }
    // Silence is queued too, because Process waits for m_mixed to be long enough.
    m_mixed.insert(m_mixed.end(), mix.begin(), mix.end());
    if (isSilent) return;
    std::array<int16_t, std::tuple_size_v<StereoFrame>> samples;
    std::ranges::transform(mix, samples.begin(), Voip::ToSample);
    VoiceRecordingHelper::TellReceived(samples);
}

bool VoiceStreams::Mix(Speaker& p_speaker, const StreamSettings& p_seat, float p_gain, StereoFrame& p_mix) const {
    Voip::Frame frame;
    if (!p_speaker.Buffer.Pull(frame)) {
        ++p_speaker.SilentFrames;
        // After a gap, the voice rises from zero gain again.
        p_speaker.Gains = {};
        return false;
    }
    if (p_seat.FilterType != EFilterType::None) {
        if (!p_speaker.Filter) p_speaker.Filter.emplace(p_seat.FilterType, p_seat.FilterFrequency);
        p_speaker.Filter->RadioFilter(frame);
    }
    // The gain changes gradually during the frame, because a sudden change makes a click.
    const Vector2 to = GainsAt(p_seat, p_speaker.Position) * (p_gain * m_settings.OutputGain);
    const Vector2 from = std::exchange(p_speaker.Gains, to);
    // From 0.2 to 0.6, the sample in the middle gets 0.4. The last one stays a step short of the
    // target, where the next frame begins.
    for (size_t i = 0; i < FRAME_SAMPLES; ++i) {
        const Vector2 ears =
            (from + (to - from) * (static_cast<float>(i) / FRAME_SAMPLES)) * Voip::FromSample(frame[i]);
        // Left and right alternate. Voices are summed without a bound here, and Process limits the
        // sum.
        p_mix[2 * i] += ears.X;
        p_mix[2 * i + 1] += ears.Y;
    }
    return true;
}

}
