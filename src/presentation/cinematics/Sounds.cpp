// Sequences play their sounds through the game's AudioManager, so that groups and volumes work as usual.
#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "engine/Part.h"
#include "engine/timeline/Timeline.h"
#include "presentation/audio/KeptSound.h"

namespace Drovix::Timeline {

using Audio::AudioManager;

struct AudioControlAsset : Engine::TimelineClip {
    AssetReference Sound;
    bool Looped = false, Pausable = false;
};
DERIVED_FIELDS(AudioControlAsset, Engine::TimelineClip, Sound, Looped, Pausable)

/// A sound starts when its clip has the largest weight, and plays until it ends, or until the track has a gap.
class AudioTrack final : public Engine::Track<AudioControlAsset> {
    void OnGraphStart() override {
        for (const AudioControlAsset& clip : Clips()) {
            if (!clip.Sound)
                JDebug::LogError("A sound reference has not been correctly set in the Audio timeline track.");
            m_sounds.emplace_back(AudioManager::Instantiate(clip.Sound))->SetLoop(clip.Looped);
        }
    }

    void Mix() override {
        const AudioControlAsset* clip = Top();
        if (std::exchange(m_playing, clip) != clip) {
            if (clip) SoundOf(*clip).Play();
            for (size_t i = 0; !clip && i < m_sounds.size(); ++i) m_sounds[i]->Stop();
        }
        // The volume is relative to the asset's own volume, so the weight of an old frame has no effect.
        if (clip) SoundOf(*clip).SetVolume(WeightOf(*clip));
    }

    void OnPlay() override {
        for (const AudioControlAsset& clip : Clips())
            if (clip.Pausable && SoundOf(clip).IsPaused()) SoundOf(clip).Play();
    }
    void OnPause() override {
        for (const AudioControlAsset& clip : Clips())
            if (clip.Pausable && SoundOf(clip).IsPlaying()) SoundOf(clip).Pause();
    }
    void OnGraphDestroy() override { m_sounds.clear(); }

    Audio::AudioClip& SoundOf(const AudioControlAsset& p_clip) const { return *m_sounds[IndexOf(p_clip)]; }

    std::vector<Audio::KeptSound> m_sounds;
    const AudioControlAsset* m_playing = nullptr;
};

}

namespace Drovix::Cinematics {

using Audio::AudioManager;

struct CinematicSoundSettings {
    AssetReference Sound;
    bool Pausable = false;
};
FIELDS(CinematicSoundSettings, Sound, Pausable)

/// Plays one sound once, together with the sequence of its object.
class CinematicSound final : public Engine::ComponentWith<CinematicSoundSettings> {
    void OnUpdate() override {
        if (!m_player) return SetEnabled(false);
        if (m_player->IsPlaying() && m_player->Time() > 0 && !m_clip) m_clip = AudioManager::Play(Get().Sound);
        if (!m_clip || !Get().Pausable) return;
        if (m_player->IsPlaying() && m_clip->IsPaused()) m_clip->Play();
        if (!m_player->IsPlaying() && m_clip->IsPlaying()) m_clip->Pause();
    }

    OptionalPart<Engine::TimelinePlayer> m_player{*this};
    Audio::KeptSound m_clip;
};

}

LISTED(Timeline::AudioTrack)
LISTED(Cinematics::CinematicSound)
