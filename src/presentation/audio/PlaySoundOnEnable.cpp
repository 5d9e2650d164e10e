#include "core/views/Listed.h"
#include "presentation/audio/AudioManager.h"

namespace Drovix::Audio {

struct SoundOnEnable {
    AssetReference SoundAsset;
    bool Loop = true;
    bool Localized = true;  ///< it follows its object either way: only the asset's SpatialBlend makes it flat
};
FIELDS(SoundOnEnable, SoundAsset, Loop, Localized)

/// Sounds from its object while that is enabled.
struct PlaySoundOnEnable final : Engine::ComponentWith<SoundOnEnable> {
    void OnEnable() override {
        if (!m_soundClip) {
            m_soundClip = AudioManager::Instantiate(Get().SoundAsset, Owner());
            m_soundClip->ReleaseOnStop = false;
            m_soundClip->SetLoop(Get().Loop);
            if (Get().Localized) m_soundClip->AttachToTransform(&Owner());
        }
        m_isDue = true;
    }
    /// Not in OnEnable: the clip's object lies below this one, and may be enabled only after it.
    void OnUpdate() override {
        if (std::exchange(m_isDue, false) && !m_soundClip->IsPlaying()) m_soundClip->Play();
    }
    void OnDisable() override { m_soundClip->Stop(); }

private:
    AudioManager::Clip m_soundClip;
    bool m_isDue = false;
};

}

LISTED(Audio::PlaySoundOnEnable)
