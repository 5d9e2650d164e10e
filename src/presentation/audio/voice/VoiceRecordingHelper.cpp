/*
 * Keeps a list of all living helpers for the whole process, and passes each block of samples to
 * the chosen listener of every helper.
 */
#include "presentation/audio/voice/VoiceRecordingHelper.h"

#include <mutex>
#include <vector>

namespace Drovix::Audio::Voice {

static std::mutex g_mutex;
static std::vector<const VoiceRecordingHelper*> g_helpers;

VoiceRecordingHelper::VoiceRecordingHelper(Listener p_onStereoReceived, Listener p_onMonoSent)
    : OnAudioReceived(std::move(p_onStereoReceived)), OnAudioSent(std::move(p_onMonoSent)) {
    const std::lock_guard lock(g_mutex);
    g_helpers.push_back(this);
}

VoiceRecordingHelper::~VoiceRecordingHelper() {
    const std::lock_guard lock(g_mutex);
    std::erase(g_helpers, this);
}

void VoiceRecordingHelper::Tell(const Listener VoiceRecordingHelper::*p_listener, std::span<const int16_t> p_samples) {
    // The lock is held while the listeners run, so a destructor waits for them. A listener must
    // therefore not create or destroy a helper.
    const std::lock_guard lock(g_mutex);
    for (const VoiceRecordingHelper* helper : g_helpers)
        if (helper->*p_listener) (helper->*p_listener)(p_samples);
}

}
