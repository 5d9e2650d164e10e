// Sounds that belong to places, and how loud everything is.
#pragma once
#include <cstdint>

#include "core/math/Ranges.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Ref.h"
#include "engine/Values.h"

namespace Drovix::Engine {
class AudioMixer;
}

namespace Drovix::Audio {

/// The channels of the mixer.
enum class EAudioGroupName : uint8_t { Default = 0, Music = 1, Sfx = 2, Ambient = 3, Master = 4, Override = 5 };
VALUES(EAudioGroupName, Default, Music, Sfx, Ambient, Master, Override)

enum class EPoolingType : uint8_t { OneShot = 0, Pool = 1 };
VALUES(EPoolingType, OneShot, Pool)

enum class ECondition : int32_t { Less = 0, LessEqual = 1, Greater = 2, GreaterEqual = 3 };
VALUES(ECondition, Less, LessEqual, Greater, GreaterEqual)

/// A sound asset may play only while the value that the game gives it is in some range.
struct UserDataCondition {
    ECondition Condition = ECondition::Less;
    float Value = 0;
};
FIELDS(UserDataCondition, Condition, Value)

struct SoundAssetRef {
    AssetReference Value;
    bool Loop = false;
    bool AutoPlay = false;
};
FIELDS(SoundAssetRef, Value, Loop, AutoPlay)
COMPONENT(SoundAssetRef, .Game = {.Number = 160, .Changed = 654, .Removed = 655}, .Key = 62, .InBackup = true)

struct AudioPlaying {};
FIELDS(AudioPlaying)
COMPONENT(AudioPlaying, .Game = {.Number = 154, .Changed = 31, .Removed = 32}, .InBackup = true)

/// Its sound plays while the local player is in the zone.
struct AudioZone {};
FIELDS(AudioZone)
COMPONENT(AudioZone, .Game = {157}, .Key = 61, .InBackup = true)

/// The part of a match in which the zone plays its sound.
struct AudioPhaseTimeRange {
    FloatRange Range;  ///< 0 at the start of the match's timer, 1 at its end
};
FIELDS(AudioPhaseTimeRange, Range)
COMPONENT(AudioPhaseTimeRange, .Game = {.Number = 153, .Changed = 29, .Removed = 30}, .Key = 60, .InBackup = true)

/// A zone that keeps the sound of others out.
struct BlockingAudioZone {
    float BlockingFactor = 0;  ///< 1: all of it
};
FIELDS(BlockingAudioZone, BlockingFactor)
COMPONENT(BlockingAudioZone, .Game = {158}, .Key = 82, .InBackup = true)

struct AudioVolumeModifier {
    float Factor = 0;
};
FIELDS(AudioVolumeModifier, Factor)
COMPONENT(AudioVolumeModifier, .Game = {.Number = 156, .Changed = 34}, .InBackup = true)

struct StopPlaying {
    uint32_t AudioEntityId = 0;
};
FIELDS(StopPlaying, AudioEntityId)
COMPONENT(StopPlaying, .Commands = {8})

/// The player's settings.
struct AudioSettingsComponent {
    float GameVolume = 0;
    float VoiceChatVolume = 0;
    bool VoiceChatActivated = false;
    float TeamAttenuationVolume = 0;
    bool WalkieTalkieActivated = true;
};
FIELDS(AudioSettingsComponent, GameVolume, VoiceChatVolume, VoiceChatActivated, TeamAttenuationVolume,
       WalkieTalkieActivated)
COMPONENT(AudioSettingsComponent, .Game = {.Number = 155, .Changed = 33}, .IsUnique = true, .InBackup = true)

struct GameAudioVolume {
    float Attenuation = 0;  ///< as the mixer counts
};
FIELDS(GameAudioVolume, Attenuation)
COMPONENT(GameAudioVolume, .Game = {.Number = 159, .Changed = 570}, .IsUnique = true, .InBackup = true)

struct AudioListenerVolume {
    float Volume = 1;  ///< lower while somebody speaks

    static AudioListenerVolume Cleared() { return {0}; }
};
FIELDS(AudioListenerVolume, Volume)
COMPONENT(AudioListenerVolume, .Game = {.Number = 152, .Changed = 27, .Removed = 28}, .IsUnique = true,
          .InBackup = true)

struct AudioConfigComponent {
    AssetReference GameAudioVolumeTemplate;
    Engine::Ref<Engine::AudioMixer> MainAudioMixer;
    AudioSettingsComponent DefaultAudioSettings;
    IntRange GameVolumeRange;
    IntRange VoiceChatVolumeRange;
    IntRange TeamAttenuationVolumeRange;
};
FIELDS(AudioConfigComponent, GameAudioVolumeTemplate, MainAudioMixer, DefaultAudioSettings, GameVolumeRange,
       VoiceChatVolumeRange, TeamAttenuationVolumeRange)
COMPONENT(AudioConfigComponent, .Config = {7}, .IsUnique = true)

}
