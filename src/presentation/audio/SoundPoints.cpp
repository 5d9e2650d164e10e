// Sounds that belong to places: points, and zones whose sound plays while the local player is in them.
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/realm/Zones.h"
#include "data/world/Episodes.h"
#include "engine/Part.h"
#include "net/commands/CommandHandler.h"
#include "presentation/audio/KeptSound.h"

namespace Drovix::Audio {

using Players::LocalPlayer;

// An id that no longer belongs to an entity is ignored. Clearing the flag is enough, because
// AudioPointView stops its clip when the flag is removed.
struct StopPlayingHandler : CommandHandler<StopPlaying> {
    void Handle(const StopPlaying& p_stop, const Command&) override {
        if (GameEntity* point = Game().Find<Indices::Id>(p_stop.AudioEntityId)) point->Set<AudioPlaying>(false);
    }
};

// Without this, the flag would outlast the sound, and a new sound on the same entity would start
// at once in AudioPointView.
struct StopDestroyedSoundAsset : DrovSystem {
    static constexpr auto Whom = AllOf<AudioPlaying>().NoneOf<SoundAssetRef>();
    void Update(GameEntity& p_point) { p_point.Set<AudioPlaying>(false); }
};

// The zone systems below look up relations between a zone and the local player, so each zone asks
// for them here. NoneOf leaves out zones that already did.
struct AudioZoneComputingEnabler : DrovSystem {
    static constexpr auto Whom = AnyOf<AudioZone, BlockingAudioZone>().NoneOf<Zones::ShouldComputeEntityInZone>();
    void Update(GameEntity& p_zone) { p_zone.Add<Zones::ShouldComputeEntityInZone>({AllOf<LocalPlayer>()}); }
};

// What the zone systems share. RelationWith dereferences the local player without a test, so they
// must not run before there is one, which IsReady ensures.
struct AAudioZoneSystem : DrovSystem {
    bool IsReady() const { return Game().Is<LocalPlayer>(); }

protected:
    /// The entity that relates the local player to the zone; null when the player is outside.
    const GameEntity* RelationWith(const GameEntity& p_zone) const {
        const uint32_t player = LocalPlayerOf(Game())->Get<Id>().Value;
        return Game().Find<Indices::EntityInZone>({p_zone.Get<Id>().Value, player});
    }
    // Zero outside the zone, otherwise how far the player has progressed into it. It serves as a
    // volume factor and as the strength of a blocking zone.
    float DepthIn(const GameEntity& p_zone) const {
        const GameEntity* relation = RelationWith(p_zone);
        return relation ? relation->GetOrDefault<Zones::EntityProgressionInZone>().InZone : 0;
    }
    // The player must be inside. A time window restricts this further only if there is also an
    // episode with a timer: with a range from 0.5 to 1, a normalized time of 0.25 gives false, but
    // without a timer the zone plays.
    bool ShouldPlay(const GameEntity& p_zone) const {
        if (!RelationWith(p_zone)) return false;
        const auto* window = p_zone.TryGet<AudioPhaseTimeRange>();
        const GameEntity* episode = Game().UniqueEntity<Episodes::Episode>();
        const auto* timer = episode ? episode->TryGet<Times::Timer>() : nullptr;
        return !window || !timer || window->Range.IsInRange(TimeHelpers::GetNormalizedTime(*timer, Role()));
    }
};

// Handles the zones that play, and AudioZoneEnabler those that don't. Both write the same answer,
// so a zone stops when the player leaves it or its time window ends.
struct AudioZoneDisabler : AAudioZoneSystem {
    static constexpr auto Whom = AllOf<AudioZone, AudioPlaying>();
    void Update(GameEntity& p_zone) { p_zone.Set<AudioPlaying>(ShouldPlay(p_zone)); }
};

struct AudioZoneEnabler : AAudioZoneSystem {
    static constexpr auto Whom = AllOf<AudioZone>().NoneOf<AudioPlaying>();
    void Update(GameEntity& p_zone) { p_zone.Set<AudioPlaying>(ShouldPlay(p_zone)); }
};

// Covers zones that don't play too, so a zone has a factor from the start.
struct AudioZoneVolumeUpdater : AAudioZoneSystem {
    static constexpr auto Whom = AllOf<AudioZone>();
    void Update(GameEntity& p_zone) { p_zone.ReplaceIfDifferent<AudioVolumeModifier>({DepthIn(p_zone)}); }
};

/// The blocking doesn't add up over the ticks, because the system before this one writes the original factor each time.
struct BlockingAudioZoneApplier : AAudioZoneSystem {
    static constexpr auto Whom = AllOf<AudioZone, AudioVolumeModifier>();
    void UpdateAll(GameEntities p_zones) {
        // Each blocker lets a part through, and the parts are multiplied. A player fully inside a
        // blocker of 0.5 and halfway into one of 1 gets 0.5 * 0.5 = 0.25, so a zone with the
        // factor 0.8 ends at 0.2.
        float passing = 1;
        for (const GameEntity& blocker : Game().GetGroup(AllOf<BlockingAudioZone>()))
            passing *= 1 - DepthIn(blocker) * blocker.Get<BlockingAudioZone>().BlockingFactor;
        // Without an effective blocker the factors are already right, and writing them would only
        // trigger the views.
        if (std::abs(passing - 1) < 0.001f) return;
        for (GameEntity* zone : p_zones)
            zone->Replace<AudioVolumeModifier>({zone->Get<AudioVolumeModifier>().Factor * passing});
    }
};

// The clip lives as long as the entity has a SoundAssetRef, while AudioPlaying starts and stops
// it. The two may arrive in either order, so each handler checks for the other.
class AudioPointView : public Views::ReactiveObjectView<GameEntity, SoundAssetRef, AudioPlaying> {
protected:
    explicit AudioPointView(float p_volume) : m_volumeFactor(p_volume) {}

public:
    AudioPointView() = default;

    // The factor is kept even without a clip, so that the next one starts with it.
    void SetVolumeFactor(float p_factor) {
        m_volumeFactor = p_factor;
        if (m_audioClip) m_audioClip->SetVolume(p_factor);
    }

private:
    void OnChanged(GameEntity& p_point, const SoundAssetRef& p_sound) override {
        // The assignment ends the previous clip. The place is a fixed point in the world, taken
        // now, so the sound doesn't follow an entity that moves later.
        m_audioClip = AudioManager::Instantiate(p_sound.Value, WorldTransformComputer::GetWorldPosition(&p_point));
        m_audioClip->SetLoop(p_sound.Loop);
        m_audioClip->SetVolume(m_volumeFactor);
        // The flag is set before it is tested, so AutoPlay and a flag that was there earlier lead
        // to the same start.
        if (p_sound.AutoPlay) p_point.Set<AudioPlaying>(true);
        if (p_point.Is<AudioPlaying>()) m_audioClip->Play();
    }
    void OnRemoved(GameEntity&, Removed<SoundAssetRef>) override { m_audioClip.End(); }
    void OnChanged(GameEntity&, const AudioPlaying&) override {
        // The sound's own handler may have started the clip already, and it must not begin again.
        if (m_audioClip && !m_audioClip->IsPlaying()) m_audioClip->Play();
    }
    // Stopping keeps the clip, so the flag can start it again later.
    void OnRemoved(GameEntity&, Removed<AudioPlaying>) override {
        if (m_audioClip) m_audioClip->Stop();
    }

    Views::UntilUnlinked<KeptSound> m_audioClip{*this};
    float m_volumeFactor = 1;
};

/// The sound is silent until the view knows how far inside the player is.
struct AudioZoneView final : AudioPointView {
    AudioZoneView() : AudioPointView(0) {}
};

// Connects the computed factor with the sound. Objects without an AudioZoneView are left alone.
class AudioZoneVolumeView final : public Views::ReactiveObjectView<GameEntity, AudioVolumeModifier> {
    void OnChanged(GameEntity&, const AudioVolumeModifier& p_volume) override {
        if (m_zone) m_zone->SetVolumeFactor(p_volume.Factor);
    }

    OptionalPart<AudioZoneView> m_zone{*this};
};

}

SCHEDULED(Audio::StopPlayingHandler)
SCHEDULED(Audio::StopDestroyedSoundAsset)
SCHEDULED(Audio::AudioZoneComputingEnabler)
SCHEDULED(Audio::AudioZoneDisabler)
SCHEDULED(Audio::AudioZoneEnabler)
SCHEDULED(Audio::AudioZoneVolumeUpdater)
SCHEDULED(Audio::BlockingAudioZoneApplier)
LISTED(Audio::AudioPointView)
LISTED(Audio::AudioZoneView)
LISTED(Audio::AudioZoneVolumeView)
