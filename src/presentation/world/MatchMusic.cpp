// The music of a match belongs to what happens in it: a theme at the start, and then short quiet pieces with silence
// between them. There is more of it while a core is in danger, when one is nearly down, and in the last minutes.
#include "core/life/TimeHelpers.h"
#include "core/views/Listed.h"
#include "data/ai/Arena.h"
#include "data/audio/Sounds.h"
#include "data/combat/Health.h"
#include "engine/Loop.h"
#include "gameplay/common/EpisodeUtil.h"
#include "presentation/audio/KeptSound.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Episodes {

using Audio::AudioManager;

struct MatchMusicSettings {
    std::vector<AssetReference> Walks;     ///< the quiet pieces, in turn; without any, the theme
    AssetReference Danger, Finale;         ///< repeated for as long as they fit
    FloatRange Silence{30, 60};            ///< seconds
    float FinaleHealth = 0.5f;             ///< the share that a core has left when the match draws to its end
    Times::Duration FinaleDuration{3600};  ///< before the latest end of the match
    Times::Duration StartDuration{1800};   ///< a player who comes later doesn't hear the theme
    Times::Duration DangerDuration{450};   ///< after the last damage, so that the music doesn't come and go
};
FIELDS(MatchMusicSettings, Walks, Danger, Finale, Silence, FinaleHealth, FinaleDuration, StartDuration, DangerDuration)

/// On the zone in which the music is heard. The theme is the zone's own sound.
class MatchMusicView final : public GameView<MatchMusicSettings> {
    enum class EMood { None, Walk, Danger, Finale };

    void Initialize() override { m_silentUntil = 0; }
    void OnUpdate() override {
        if (!IsLinked()) return;
        constexpr float FADE_SECONDS = 2;
        const EMood mood = MoodNow();
        const float change = Engine::FrameSeconds() / FADE_SECONDS;
        m_volume = Clamp(m_volume + (mood == m_mood ? change : -change), 0, 1);
        if (m_clip && !m_clip->IsPlaying()) Stop(Get().Silence.Random());
        // A piece that no longer fits fades out before the next one starts.
        if (mood != m_mood && (!m_clip || m_volume == 0)) {
            m_mood = mood;
            Stop(mood == EMood::Walk && !IsStart() ? Get().Silence.Random() : 0);
        }
        if (!m_clip && m_mood != EMood::None && Engine::GameTime() >= m_silentUntil) Start();
        if (m_clip) m_clip->SetVolume(m_volume * Entity().GetOrDefault<Audio::AudioVolumeModifier>().Factor);
    }

    EMood MoodNow() {
        if (!Entity().Is<Audio::AudioPlaying>() || EpisodeUtil::PhaseOf(Game()) != Episodes::EPhase::Exploration)
            return EMood::None;
        if (!Game().GetGroup(AllOf<Arena::Core, Arena::BuildingInDanger>()).empty())
            m_dangerousUntil = Engine::GameTime() + Get().DangerDuration.Seconds();
        if (Engine::GameTime() < m_dangerousUntil) return EMood::Danger;
        return IsNearlyOver() ? EMood::Finale : EMood::Walk;
    }
    bool IsNearlyOver() {
        using namespace Combat::Damages;
        for (const GameEntity& core : Game().GetGroup(AllOf<Arena::Core, Health, CurrentHealth>()))
            if (core.Get<CurrentHealth>().Value < Get().FinaleHealth * core.Get<Health>().Value) return true;
        const auto* timer = Game().UniqueEntity<Episode>()->TryGet<Times::Timer>();
        return timer && TimeHelpers::GetRemaining(*timer, Role()) < Get().FinaleDuration;
    }
    /// The theme opens the match, once.
    bool IsStart() const {
        const auto elapsed = EpisodeUtil::TryGetTimeInExploration(Role());
        return !m_isThemeHeard && elapsed && *elapsed < Get().StartDuration;
    }

    void Start() {
        const std::vector<AssetReference>& walks = Get().Walks;
        const AssetReference& piece = m_mood == EMood::Danger      ? Get().Danger
                                      : m_mood == EMood::Finale    ? Get().Finale
                                      : IsStart() || walks.empty() ? Entity().Get<Audio::SoundAssetRef>().Value
                                                                   : walks[m_walks++ % walks.size()];
        m_isThemeHeard = true;
        m_volume = 1;
        m_clip = AudioManager::Instantiate(piece);
        m_clip->SetLoop(m_mood != EMood::Walk);
        m_clip->Play();
    }
    void Stop(float p_silence) {
        m_clip.End();
        m_silentUntil = Engine::GameTime() + p_silence;
    }

    Views::UntilUnlinked<Audio::KeptSound> m_clip{*this};
    EMood m_mood = EMood::None;
    bool m_isThemeHeard = false;
    float m_volume = 1;
    double m_silentUntil = 0, m_dangerousUntil = 0;
    size_t m_walks = 0;
};

}

LISTED(Episodes::MatchMusicView)
