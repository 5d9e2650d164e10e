/*
 * Carries the player's audio settings from the device's key store to the places that make them
 * audible. Once the configuration exists, the loaded settings become a unique component of the
 * game. A system copies them in each tick to the volume and voice components, and another one asks
 * the server to mute or unmute the radio. The views at the end react to the volume components and
 * write to the mixer's master group and to the listener. The listener's volume doesn't come from
 * the settings: it only silences the game, depending on the window's focus and on the state of the
 * voice channels.
 */
#include "presentation/audio/AudioSettings.h"

#include "core/assets/AssetsExtensions.h"
#include "core/base/CLIOptions.h"
#include "core/device/KeyStore.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "core/views/SimplePool.h"
#include "data/audio/Voice.h"
#include "data/body/Players.h"
#include "engine/input/Input.h"
#include "engine/sound/AudioListener.h"
#include "net/inputs/InputService.h"
#include "net/inputs/Wish.h"
#include "presentation/audio/AudioManager.h"

namespace Drovix::Audio {

namespace AudioSettingsConsts {
// Loading only tests whether the stored version is above 0, so a higher number here doesn't
// discard settings that were saved before.
constexpr int32_t AUDIO_SETTINGS_VERSION = 1;
constexpr const char* VERSION_KEY = "AudioSettings.Version";
constexpr const char* GAME_VOLUME_KEY = "AudioSettings.GameVolume";
constexpr const char* VOICE_CHAT_VOLUME_KEY = "AudioSettings.VoiceChatVolume";
constexpr const char* TEAM_ATTENUATION_VOLUME_KEY = "AudioSettings.TeamAttenuationVolume";
constexpr const char* VOICE_ACTIVATED_KEY = "AudioSettings.VoiceActivated";
constexpr const char* WALKIE_TALKIE_KEY = "AudioSettings.WalkieTalkie";
}
using namespace AudioSettingsConsts;

// Starts from the configured defaults and overwrites them key by key, so a key that isn't stored
// keeps its default.
AudioSettingsComponent LoadAudioSettings(const AudioConfigComponent& p_config) {
    AudioSettingsComponent settings = p_config.DefaultAudioSettings;
    if (SettingsStore::GetInt(VERSION_KEY) <= 0) return settings;
    // p_value is both the fallback and the result, so it must hold the default before the call.
    // The default is limited too: with a range from -20 to 10, a stored or default 15 becomes 10.
    const auto read = [](const char* p_key, float& p_value, IntRange p_range) {
        p_value = Clamp(SettingsStore::GetFloat(p_key, p_value), static_cast<float>(p_range.Min),
                        static_cast<float>(p_range.Max));
    };
    read(GAME_VOLUME_KEY, settings.GameVolume, p_config.GameVolumeRange);
    read(VOICE_CHAT_VOLUME_KEY, settings.VoiceChatVolume, p_config.VoiceChatVolumeRange);
    read(TEAM_ATTENUATION_VOLUME_KEY, settings.TeamAttenuationVolume, p_config.TeamAttenuationVolumeRange);
    // The switches are stored as integers, and only exactly 1 means on. The default is passed as 0
    // or 1, so it survives the comparison when the key is absent.
    settings.VoiceChatActivated = SettingsStore::GetInt(VOICE_ACTIVATED_KEY, settings.VoiceChatActivated) == 1;
    settings.WalkieTalkieActivated = SettingsStore::GetInt(WALKIE_TALKIE_KEY, settings.WalkieTalkieActivated) == 1;
    return settings;
}

// Writes the values as they are, because the ranges are applied when they are loaded. The version
// must be among them: without it, LoadAudioSettings ignores all the other keys.
void SaveAudioSettings(const AudioSettingsComponent& p_settings) {
    SettingsStore::SetInt(VERSION_KEY, AUDIO_SETTINGS_VERSION);
    SettingsStore::SetFloat(GAME_VOLUME_KEY, p_settings.GameVolume);
    SettingsStore::SetFloat(VOICE_CHAT_VOLUME_KEY, p_settings.VoiceChatVolume);
    SettingsStore::SetFloat(TEAM_ATTENUATION_VOLUME_KEY, p_settings.TeamAttenuationVolume);
    SettingsStore::SetInt(VOICE_ACTIVATED_KEY, p_settings.VoiceChatActivated);
    SettingsStore::SetInt(WALKIE_TALKIE_KEY, p_settings.WalkieTalkieActivated);
}

/// The settings are made before there is a player, because the title's music needs them too.
struct AudioSettingsEntityCreator : DelayedInitSystem {
    // Both the defaults and the ranges come from this component, so nothing can be loaded before
    // it exists.
    bool IsReady() override { return Config().HasUnique<AudioConfigComponent>(); }
    void Setup() override { Game().ReplaceUnique(LoadAudioSettings(Config().Unique<AudioConfigComponent>())); }
};

/// This runs in each tick, not only after a change, because the components to which it writes may be created later than
/// the settings.
struct AudioSettingsApplier : DrovSystem {
    static constexpr auto Whom = AllOf<AudioSettingsComponent>();
    void Update(GameEntity& p_entity) {
        const AudioSettingsComponent settings = p_entity.Get<AudioSettingsComponent>();
        // The volume's entity comes from GameAudioVolumeSpawner. Until it is there the setting is
        // left out, and a later tick delivers it.
        if (Game().HasUnique<GameAudioVolume>())
            Game().ReplaceUniqueIfDifferent<GameAudioVolume>({settings.GameVolume});
        // The component is replaced as a whole, so the input volume, which the settings don't
        // have, must be copied from the old one. The other two are floats in the settings but
        // integers here.
        if (const auto* volumes = Network().TryUnique<Voice::VoiceVolumes>())
            Network().ReplaceUniqueIfDifferent<Voice::VoiceVolumes>(
                {volumes->InputVolume, ToInteger<int32_t>(settings.VoiceChatVolume),
                 ToInteger<int32_t>(settings.TeamAttenuationVolume)});
        Network().Set<Voice::VoiceEnabled>(settings.VoiceChatActivated);
    }
};

/// Each server makes a new player, who hears the radio at first.
struct WalkieTalkieSettingSender : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer>();
    bool IsReady() const { return Game().HasUnique<AudioSettingsComponent>(); }
    void Update(GameEntity& p_player) {
        // The setting says that the radio is on, while the component and the input say that it is
        // muted, hence the negation.
        const bool isMuted = !Game().Unique<AudioSettingsComponent>().WalkieTalkieActivated;
        // The wanted state is compared with the one the player has now, so no input is needed
        // while they agree.
        if (m_wish.MustSend(Role(), p_player, isMuted, p_player.Is<Voice::WalkieTalkie::WalkieTalkieMuted>()))
            CreateInput<Voice::WalkieTalkie::SetWalkieTalkieMuted>(Role(), {isMuted});
    }

private:
    Networking::Wish m_wish;
};

// AudioSettingsApplier only changes a GameAudioVolume that exists and never makes one, so the
// configured template is instantiated here.
struct GameAudioVolumeSpawner : DelayedInitSystem {
    bool IsReady() override { return Config().HasUnique<AudioConfigComponent>(); }
    void Setup() override {
        AddEntityTemplateInstance(Game().CreateEntity(),
                                  Config().Unique<AudioConfigComponent>().GameAudioVolumeTemplate);
    }
};

struct ServerAudioListenerSpawner : DrovSystem {
    void Initialize() {
        // Only a process that is a server and not also a client gets this listener. A target with
        // both flags passes the first test but returns because of the second.
        if (!Overlaps(CLIOptions::Target(), ETarget::Server) || Overlaps(CLIOptions::Target(), ETarget::Client)) return;
        m_object = &Engine::Object::Create("[Server Audio Listener]");
        m_object->KeepAcrossScenes();
        m_object->Add<Engine::AudioListener>();
    }

private:
    SimplePool::KeptObject m_object;
};

// Hands the attenuation to the master group in decibels. When the view is unlinked the group goes
// back to 0 dB, which leaves the sound unchanged.
class GameAudioVolumeView final : public Views::ReactiveObjectView<GameEntity, GameAudioVolume> {
    void OnChanged(GameEntity&, const GameAudioVolume& p_volume) override {
        AudioManager::SetGroupVolume(EAudioGroupName::Master, p_volume.Attenuation);
    }
    void OnUnlinked() override { AudioManager::SetGroupVolume(EAudioGroupName::Master, 0); }
};

// The listener's volume is a static factor that would outlive the component, so both the removal
// and the unlinking set it back to 1.
class AudioListenerVolumeView final : public Views::ReactiveObjectView<GameEntity, AudioListenerVolume> {
    void OnChanged(GameEntity&, const AudioListenerVolume& p_volume) override {
        Engine::AudioListener::Volume = p_volume.Volume;
    }
    void OnRemoved(GameEntity&, Removed<AudioListenerVolume>) override { OnUnlinked(); }
    void OnUnlinked() override { Engine::AudioListener::Volume = 1; }
};

namespace Voice {

/// The game is silent when its window doesn't have the focus, and while it has voice channels but can't hear any of
/// them.
struct VoiceGameVolumeDucker : DrovSystem {
    static constexpr float DefaultVolume = 1;

    // Silence runs when the focus is lost and also when it returns. In the second case the next
    // Execute brings the volume back.
    void Initialize() { m_focus = Engine::Input::OnFocusChanged.Subscribe(this, &VoiceGameVolumeDucker::Silence); }
    void Execute() {
        // Without the focus this must not write, or it would undo the 0 that Silence has set.
        if (!Engine::Input::HasFocus() || !Game().HasUnique<AudioListenerVolume>()) return;
        // One connected channel is enough to hear the game: with two channels, of which one is
        // connected, the last group isn't empty and the volume stays at 1. Without channels, or
        // with voice chat off, nothing is ducked.
        const bool isDucked = Network().Is<VoiceEnabled>() && !Network().GetGroup(AllOf<VoiceChannel>()).empty() &&
                              Network().GetGroup(AllOf<VoiceChannel, VoiceChannelAudioConnected>()).empty();
        Game().ReplaceUniqueIfDifferent<AudioListenerVolume>({isDucked ? 0 : DefaultVolume});
    }

private:
    void Silence(bool) {
        if (!Game().HasUnique<AudioListenerVolume>()) return;
        Game().ReplaceUnique<AudioListenerVolume>({0});
        Engine::AudioListener::Volume = 0;  // set at once: a device may run no further tick in the background
    }

    JSubscription m_focus;
};

}

}

SCHEDULED(Audio::AudioSettingsEntityCreator)
SCHEDULED(Audio::AudioSettingsApplier)
SCHEDULED(Audio::WalkieTalkieSettingSender)
SCHEDULED(Audio::GameAudioVolumeSpawner)
SCHEDULED(Audio::ServerAudioListenerSpawner)
SCHEDULED(Audio::Voice::VoiceGameVolumeDucker)
LISTED(Audio::GameAudioVolumeView)
LISTED(Audio::AudioListenerVolumeView)
