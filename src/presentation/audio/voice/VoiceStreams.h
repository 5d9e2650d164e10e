// The part of voice chat that runs on the speakers' thread. It encodes and sends the microphone's sound, and decodes,
// places and mixes the voices of others. On that thread, slow frames of the game can't be heard.
#pragma once
#include <deque>
#include <map>
#include <mutex>

#include "engine/voice/VoiceCodec.h"
#include "engine/voice/VoicePackets.h"
#include "presentation/audio/voice/VoiceHardware.h"
#include "presentation/audio/voice/VoiceRadioFilter.h"

namespace Drovix::Audio::Voice {

/// How a channel is heard and spoken into.
struct StreamSettings {
    VoiceChatChannelInfo Info;
    Vector3 ListenerPosition, ListenerRight;
    EFilterType FilterType = EFilterType::None;
    float FilterFrequency = 0;
    bool IsTransmitting = false;
    std::map<std::string, float> Gains;  ///< by user. A user without a gain isn't heard yet, because it may be muted
};

/// Call all functions on the main thread.
class VoiceStreams {
public:
    struct Settings {
        float InputGain = 1, OutputGain = 1;
        std::map<uint32_t, StreamSettings> Seats;
    };
    struct News {
        std::vector<Voip::Roster> Rosters;
        std::vector<std::pair<uint32_t, std::string>> Speakers;  ///< seat and user
        bool IsSpeaking = false;
    };

    VoiceStreams();

    void Connect(const std::string& p_endPoint, const Voip::Token& p_login);
    void Send(const Voip::Presence& p_presence);
    void SetMicrophone(bool p_isOpen);
    /// None while the microphone is closed or being opened. Then it is true if the machine has one.
    std::optional<bool> HasMicrophone() const;
    /// Without speakers, this also does the work of their thread for p_elapsedSeconds, so that a player without
    /// speakers can still speak.
    News Exchange(Settings p_settings, double p_elapsedSeconds);
    IVoiceHardware& Hardware() { return *m_hardware; }

private:
    struct Speaker {
        Voip::JitterBuffer Buffer;
        std::optional<VoiceRadioFilter> Filter;
        Vector3 Position;
        Vector2 Gains;  // for the left and the right ear, at the end of the last frame
        int SilentFrames = 0;
    };
    using StereoFrame = std::array<float, 2 * Voip::FRAME_SAMPLES>;

    void Process(std::span<float> p_block);
    void Capture();
    void Receive();
    void MixFrame();
    bool Mix(Speaker& p_speaker, const StreamSettings& p_seat, float p_gain, StereoFrame& p_mix) const;

    const std::unique_ptr<IVoiceHardware> m_hardware = IVoiceHardware::Make();

    std::mutex m_mutex;  // guards the hardware and all members below
    Settings m_settings;
    std::optional<Voip::Token> m_login;
    std::unique_ptr<IVoiceHardware::IMicrophone> m_microphone;  // only the main thread changes it
    std::vector<float> m_captured;
    Voip::SpeechEncoder m_encoder;
    uint32_t m_sequence = 0;
    bool m_isSpeaking = false;
    std::map<uint32_t, Voip::Roster> m_rosters;
    std::map<std::pair<uint32_t, std::string>, Speaker> m_speakers;
    std::deque<float> m_mixed;

    const std::unique_ptr<IVoiceHardware::ISpeakers> m_output;  // the last member, because it uses the others
};

}
