#pragma once
#include <utility>

#include "presentation/audio/AudioManager.h"

namespace Drovix::Audio {

/// A sound that belongs to an object, and ends with it. It also stays while it doesn't play.
///
///     KeptSound m_hum;                                         // a member
///     m_hum = AudioManager::Instantiate(Get().Hum, Owner());
///     m_hum->SetLoop(true);
class KeptSound {
public:
    KeptSound() = default;
    KeptSound(AudioManager::Clip p_clip) : m_clip(std::move(p_clip)) { m_clip->ReleaseOnStop = false; }
    KeptSound(KeptSound&&) = default;
    KeptSound& operator=(KeptSound&& p_other) noexcept {
        End();
        m_clip = std::move(p_other.m_clip);
        return *this;
    }
    ~KeptSound() { End(); }

    void End() { AudioManager::ReleaseAudioClip(m_clip); }

    explicit operator bool() const { return m_clip != nullptr; }
    AudioClip* operator->() const { return m_clip.get(); }
    AudioClip& operator*() const { return *m_clip; }

private:
    AudioManager::Clip m_clip;
};

}
