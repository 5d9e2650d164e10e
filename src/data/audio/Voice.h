// Voice chat: the server says who is in which channel, each client connects its player to the voice service.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Audio::Voice {

// The voice service, as this process talks to it.
class VoiceSdk;
class LoginSession;
class ChannelSession;

// --- Channels and who is in them

enum class EChannelType : uint8_t { Positionnal = 1, NonPositionnal = 2 };
VALUES(EChannelType, Positionnal, NonPositionnal)

enum class EAudioFadeModel : int32_t {
    None = 0,
    InverseByDistance = 1,
    LinearByDistance = 2,
    ExponentialByDistance = 3
};
VALUES(EAudioFadeModel, None, InverseByDistance, LinearByDistance, ExponentialByDistance)

struct VoiceChatChannelInfo {
    Text ChannelName;
    EChannelType ChannelType{};
    int32_t AudibleDistance = 0;
    int32_t ConversationalDistance = 0;  ///< heard at full volume up to here
    float AudioFadeIntensityByDistance = 0;
    EAudioFadeModel AudioFadeModel = EAudioFadeModel::None;
};
FIELDS(VoiceChatChannelInfo, ChannelName, ChannelType, AudibleDistance, ConversationalDistance,
       AudioFadeIntensityByDistance, AudioFadeModel)

// The kinds of channels: each faction has one of each.
struct HqVoiceChat {};
FIELDS(HqVoiceChat)
struct WorldVoiceChat {};
FIELDS(WorldVoiceChat)
struct WalkieTalkieVoiceChat {};
FIELDS(WalkieTalkieVoiceChat)

/// One player in one channel.
struct VoiceChatMember {
    uint32_t PlayerId = 0;
    uint32_t ChannelInfoId = 0;
    bool IsTransmitting = false;  ///< may speak there
};
FIELDS(VoiceChatMember, PlayerId, ChannelInfoId, IsTransmitting)

// --- The client's side

/// On the channels of the local player.
struct VoiceChatEnabled {
    bool IsTransmitting = false;
};
FIELDS(VoiceChatEnabled, IsTransmitting)

/// On a player whom the local player can hear.
struct VoiceChatParticipant {
    Text ChannelName;
    bool IsSpeaking = false;
    bool IsLocalMuted = false;
    bool IsMutedForAll = false;
    int32_t LocalVolume = 0;
};
FIELDS(VoiceChatParticipant, ChannelName, IsSpeaking, IsLocalMuted, IsMutedForAll, LocalVolume)

struct VoiceChatVolumeAttenuation {
    float Value = 0;
};
FIELDS(VoiceChatVolumeAttenuation, Value)

/// Voice chat is switched on in the settings.
struct VoiceEnabled {};
FIELDS(VoiceEnabled)

struct VoiceClient {
    std::shared_ptr<VoiceSdk> Client;
};
FIELDS(VoiceClient, Client)

/// Whom the voice service knows: the name is the user's id.
struct AccountIdentity {
    Text Issuer;
    Text Name;
    Text Domain;
};
FIELDS(AccountIdentity, Issuer, Name, Domain)

struct VoiceSession {
    AccountIdentity AccountId;
    std::shared_ptr<LoginSession> Session;
};
FIELDS(VoiceSession, AccountId, Session)

/// A connection to a channel.
struct VoiceChannel {
    Text ChannelName;
    std::shared_ptr<Voice::ChannelSession> ChannelSession;
};
FIELDS(VoiceChannel, ChannelName, ChannelSession)

struct VoiceChannelAudioConnected {};
FIELDS(VoiceChannelAudioConnected)

/// The users whom the local user doesn't want to hear.
struct LocalMutes {
    Set<Text> UserIds;
};
FIELDS(LocalMutes, UserIds)

/// The local user's microphone is off.
struct LocalPlayerMuted {};
FIELDS(LocalPlayerMuted)

/// As the voice service counts: 0 changes nothing.
struct VoiceVolumes {
    int32_t InputVolume = 0;
    int32_t OutputVolume = 0;
    int32_t TeamVolumeAdjustment = 0;
};
FIELDS(VoiceVolumes, InputVolume, OutputVolume, TeamVolumeAdjustment)

// --- Settings

struct VoiceConfigComponent {
    Text EndPoint;  ///< HOST:PORT; none: where the server says
    Text Domain;
    Text Issuer;
    std::vector<AssetReference> ChannelInfoTemplates;
    AssetReference CardsSelectionChannelInfos;
    int32_t DefaultInputVolume = 0;
    int32_t DefaultOuputVolume = 10;
    int32_t DefaultLocalOutputVolume = 0;  ///< for somebody of another team
    int32_t DefaultTeamVolumeAdjustment = 5;
    Times::Duration OtherTeamRestoreDefaultVolumeDuration;

    static VoiceConfigComponent Cleared() { return {.DefaultOuputVolume = 0, .DefaultTeamVolumeAdjustment = 0}; }
};
FIELDS(VoiceConfigComponent, EndPoint, Domain, Issuer, ChannelInfoTemplates, CardsSelectionChannelInfos,
       DefaultInputVolume, DefaultOuputVolume, DefaultLocalOutputVolume, DefaultTeamVolumeAdjustment,
       OtherTeamRestoreDefaultVolumeDuration)

/// What makes a voice sound like a radio.
enum class EFilterType : int32_t { None = 0, LowPass = 1, HighPass = 2, LowShelf = 3, HighShelf = 4 };
VALUES(EFilterType, None, LowPass, HighPass, LowShelf, HighShelf)

struct WalkieTalkieChannelConfigComponent {
    Times::Duration DisconnectionDuration;
    float FilterFrequency = 2000;  ///< hertz
    EFilterType FilterType = EFilterType::None;

    static WalkieTalkieChannelConfigComponent Cleared() { return {.FilterFrequency = 0}; }
};
FIELDS(WalkieTalkieChannelConfigComponent, DisconnectionDuration, FilterFrequency, FilterType)

IN_BACKUP(VoiceChatChannelInfo, HqVoiceChat, WorldVoiceChat, WalkieTalkieVoiceChat, VoiceChatMember, VoiceChatEnabled)
IN_BACKUP(VoiceChatParticipant, VoiceChatVolumeAttenuation)

}

namespace Drovix::Audio::Voice::Inputs {

struct VoiceLocalMute {
    Text UserId;
    bool Value = false;
};
FIELDS(VoiceLocalMute, UserId, Value)

struct VoiceMuteForAll {
    bool Value = false;
};
FIELDS(VoiceMuteForAll, Value)

/// A client asks its server for what lets it into the voice service.
struct VoiceTokenRequest {
    uint32_t RequestId = 0;
    Text UserId;
    Text ChannelName;  ///< none: to log in
};
FIELDS(VoiceTokenRequest, RequestId, UserId, ChannelName)

struct VoiceTokenAnswer {
    uint32_t RequestId = 0;
    Text Token;     ///< none: refused
    Text EndPoint;  ///< where the service is
};
FIELDS(VoiceTokenAnswer, RequestId, Token, EndPoint)

}

namespace Drovix::Audio::Voice::WalkieTalkie {

struct TransmittingWalkieTalkie {
    uint32_t StartTick = 0;
};
FIELDS(TransmittingWalkieTalkie, StartTick)

/// The player doesn't listen.
struct WalkieTalkieMuted {};
FIELDS(WalkieTalkieMuted)

struct SetWalkieTalkieTransmission {
    bool Value = false;
};
FIELDS(SetWalkieTalkieTransmission, Value)

struct SetWalkieTalkieMuted {
    bool Mute = false;
};
FIELDS(SetWalkieTalkieMuted, Mute)

IN_BACKUP(TransmittingWalkieTalkie, WalkieTalkieMuted)

}

namespace Drovix::Audio::Voice::UI {

/// Shows who speaks.
struct SpeakingIndicatorOverlay {};
FIELDS(SpeakingIndicatorOverlay)

}
