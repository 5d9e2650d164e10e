// Gives recordings the voices that this process plays, and those that it sends.
#pragma once
#include <cstdint>
#include <functional>
#include <span>

namespace Drovix::Audio::Voice {

/// While it lives, its listeners are called on the thread of the speakers. They may be empty. Samples have the rate of
/// the mix; silence is left out. Any thread.
class VoiceRecordingHelper {
public:
    using Listener = std::function<void(std::span<const int16_t> p_samples)>;
    VoiceRecordingHelper(Listener p_onStereoReceived, Listener p_onMonoSent);
    ~VoiceRecordingHelper();
    VoiceRecordingHelper(const VoiceRecordingHelper&) = delete;
    VoiceRecordingHelper& operator=(const VoiceRecordingHelper&) = delete;

    static void TellReceived(std::span<const int16_t> p_stereo) {
        Tell(&VoiceRecordingHelper::OnAudioReceived, p_stereo);
    }
    static void TellSent(std::span<const int16_t> p_mono) { Tell(&VoiceRecordingHelper::OnAudioSent, p_mono); }

private:
    static void Tell(const Listener VoiceRecordingHelper::*p_listener, std::span<const int16_t> p_samples);

    const Listener OnAudioReceived, OnAudioSent;
};

}
