/*
 * Enters the data types of sounds and voice chat into the type table that the caller passes in,
 * which is the only thing it changes. The types are grouped by namespace, and each group has its
 * own block so that a using directive ends before the next one begins.
 */
#include "data/audio/Types.h"

#include "core/types/TypeTable.h"
#include "data/audio/SoundAssets.h"
#include "data/audio/Sounds.h"
#include "data/audio/Voice.h"

namespace Drovix {

void AddAudioTypes(TypeTable& p_types) {
    {
        using namespace Audio;
        p_types.Add<UserDataCondition, SoundAssetRef, AudioPlaying, AudioZone, AudioPhaseTimeRange, BlockingAudioZone,
                    AudioVolumeModifier, StopPlaying, AudioSettingsComponent, GameAudioVolume, AudioListenerVolume,
                    AudioConfigComponent, EngineSoundAsset, EngineSoundAssetCollection, SFX>();
    }
    {
        using namespace Audio::Voice;
        // AccountIdentity stands here although it is no component: it has only FIELDS, and
        // VoiceSession holds one as a field.
        p_types.Add<VoiceChatChannelInfo, HqVoiceChat, WorldVoiceChat, WalkieTalkieVoiceChat, VoiceChatMember,
                    VoiceChatEnabled, VoiceChatParticipant, VoiceChatVolumeAttenuation, VoiceEnabled, VoiceClient,
                    AccountIdentity, VoiceSession, VoiceChannel, VoiceChannelAudioConnected, LocalMutes,
                    LocalPlayerMuted, VoiceVolumes, VoiceConfigComponent, WalkieTalkieChannelConfigComponent>();
        p_types.Add<Inputs::VoiceLocalMute, Inputs::VoiceMuteForAll, Inputs::VoiceTokenRequest,
                    Inputs::VoiceTokenAnswer>();
    }
    {
        using namespace Audio::Voice::WalkieTalkie;
        p_types.Add<TransmittingWalkieTalkie, WalkieTalkieMuted, SetWalkieTalkieTransmission, SetWalkieTalkieMuted>();
    }
    p_types.Add<Audio::Voice::UI::SpeakingIndicatorOverlay>();
}

}
