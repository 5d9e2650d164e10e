#include "core/views/Listed.h"
#include "presentation/audio/KeptSound.h"

namespace Drovix::Audio {

struct SoundOnEnable {
    AssetReference SoundAsset;
    bool Loop = true;
    bool Localized = true;  ///< has no effect: whether the place is heard depends on the asset's SpatialBlend
};
FIELDS(SoundOnEnable, SoundAsset, Loop, Localized)

/// Plays a sound at its object while the object is enabled.
struct PlaySoundOnEnable final : Engine::ComponentWith<SoundOnEnable> {
    void OnEnable() override {
        if (!m_soundClip) {
            m_soundClip = AudioManager::Instantiate(Get().SoundAsset, Owner());
            m_soundClip->SetLoop(Get().Loop);
            if (Get().Localized) m_soundClip->AttachToTransform(&Owner());
        }
        m_isDue = true;
    }
    /// The sound doesn't start in OnEnable, because the clip's object is below this one, and may be enabled later.
    void OnUpdate() override {
        if (std::exchange(m_isDue, false) && !m_soundClip->IsPlaying()) m_soundClip->Play();
    }
    void OnDisable() override { m_soundClip->Stop(); }

private:
    KeptSound m_soundClip;
    bool m_isDue = false;
};

}

LISTED(Audio::PlaySoundOnEnable)
