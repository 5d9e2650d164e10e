// Voice chat: the server says who is in which channel, each client connects its player to the voice service.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Audio::Voice {

// This process's connection to the voice service.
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
COMPONENT(VoiceChatChannelInfo, .Game = {162}, .Key = 201, .InBackup = true)

// The kinds of channels: each faction has one of each.
struct HqVoiceChat {};
FIELDS(HqVoiceChat)
COMPONENT(HqVoiceChat, .Game = {161}, .Key = 200, .InBackup = true)
struct WorldVoiceChat {};
FIELDS(WorldVoiceChat)
COMPONENT(WorldVoiceChat, .Game = {170}, .Key = 204, .InBackup = true)
struct WalkieTalkieVoiceChat {};
FIELDS(WalkieTalkieVoiceChat)
COMPONENT(WalkieTalkieVoiceChat, .Game = {169}, .Key = 203, .InBackup = true)

/// One player in one channel.
struct VoiceChatMember {
    uint32_t PlayerId = 0;
    uint32_t ChannelInfoId = 0;
    bool IsTransmitting = false;  ///< may speak there
};
FIELDS(VoiceChatMember, PlayerId, ChannelInfoId, IsTransmitting)
COMPONENT(VoiceChatMember, .Game = {164}, .Key = 202, .InBackup = true)

// --- The client's side

/// Stands on the channels of the local player.
struct VoiceChatEnabled {
    bool IsTransmitting = false;
};
FIELDS(VoiceChatEnabled, IsTransmitting)
COMPONENT(VoiceChatEnabled, .Game = {163}, .InBackup = true)

/// The component of a player whom the local player can hear.
struct VoiceChatParticipant {
    Text ChannelName;
    bool IsSpeaking = false;
    bool IsLocalMuted = false;
    bool IsMutedForAll = false;
    int32_t LocalVolume = 0;
};
FIELDS(VoiceChatParticipant, ChannelName, IsSpeaking, IsLocalMuted, IsMutedForAll, LocalVolume)
COMPONENT(VoiceChatParticipant, .Game = {.Number = 165, .Changed = 677, .Removed = 678}, .InBackup = true)

struct VoiceChatVolumeAttenuation {
    float Value = 0;
};
FIELDS(VoiceChatVolumeAttenuation, Value)
COMPONENT(VoiceChatVolumeAttenuation, .Game = {166}, .InBackup = true)

/// Voice chat is switched on in the settings.
struct VoiceEnabled {};
FIELDS(VoiceEnabled)
COMPONENT(VoiceEnabled, .Network = {8}, .IsUnique = true)

struct VoiceClient {
    std::shared_ptr<VoiceSdk> Client;
};
FIELDS(VoiceClient, Client)
COMPONENT(VoiceClient, .Network = {7}, .IsUnique = true)

/// A user as the voice service knows him: the name is the user's id.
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
COMPONENT(VoiceSession, .Network = {9}, .IsUnique = true)

/// A connection to a channel.
struct VoiceChannel {
    Text ChannelName;
    std::shared_ptr<Voice::ChannelSession> ChannelSession;
};
FIELDS(VoiceChannel, ChannelName, ChannelSession)
COMPONENT(VoiceChannel, .Network = {5})

struct VoiceChannelAudioConnected {};
FIELDS(VoiceChannelAudioConnected)
COMPONENT(VoiceChannelAudioConnected, .Network = {6})

/// The users whom the local user doesn't want to hear.
struct LocalMutes {
    Set<Text> UserIds;
};
FIELDS(LocalMutes, UserIds)
COMPONENT(LocalMutes, .Network = {3}, .IsUnique = true)

/// The local user's microphone is off.
struct LocalPlayerMuted {};
FIELDS(LocalPlayerMuted)
COMPONENT(LocalPlayerMuted, .Network = {4}, .IsUnique = true)

/// Volumes in the voice service's own unit: 0 changes nothing.
struct VoiceVolumes {
    int32_t InputVolume = 0;
    int32_t OutputVolume = 0;
    int32_t TeamVolumeAdjustment = 0;
};
FIELDS(VoiceVolumes, InputVolume, OutputVolume, TeamVolumeAdjustment)
COMPONENT(VoiceVolumes, .Network = {10}, .IsUnique = true)

// --- Settings

struct VoiceConfigComponent {
    Text EndPoint;  ///< HOST:PORT; none: the server tells the address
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
COMPONENT(VoiceConfigComponent, .Config = {8}, .IsUnique = true)

/// Filters that make a voice sound like a radio.
enum class EFilterType : int32_t { None = 0, LowPass = 1, HighPass = 2, LowShelf = 3, HighShelf = 4 };
VALUES(EFilterType, None, LowPass, HighPass, LowShelf, HighShelf)

struct WalkieTalkieChannelConfigComponent {
    Times::Duration DisconnectionDuration;
    float FilterFrequency = 2000;  ///< hertz
    EFilterType FilterType = EFilterType::None;

    static WalkieTalkieChannelConfigComponent Cleared() { return {.FilterFrequency = 0}; }
};
FIELDS(WalkieTalkieChannelConfigComponent, DisconnectionDuration, FilterFrequency, FilterType)
COMPONENT(WalkieTalkieChannelConfigComponent, .Config = {9}, .IsUnique = true)

}

namespace Drovix::Audio::Voice::Inputs {

struct VoiceLocalMute {
    Text UserId;
    bool Value = false;
};
FIELDS(VoiceLocalMute, UserId, Value)
COMPONENT(VoiceLocalMute, .Commands = {9})

struct VoiceMuteForAll {
    bool Value = false;
};
FIELDS(VoiceMuteForAll, Value)
COMPONENT(VoiceMuteForAll, .Commands = {10})

/// A client asks its server for a token with which it may use the voice service.
struct VoiceTokenRequest {
    uint32_t RequestId = 0;
    Text UserId;
    Text ChannelName;  ///< none: the token is for logging in
    Text ServiceTime;  ///< the newest one that the voice service has told; needed for a channel
};
FIELDS(VoiceTokenRequest, RequestId, UserId, ChannelName, ServiceTime)
COMPONENT(VoiceTokenRequest, .Commands = {181}, .Key = 386)
INPUT(VoiceTokenRequest, .From = Stranger, .PerTick = 4, .Bytes = 512, .AtReception = true)

struct VoiceTokenAnswer {
    uint32_t RequestId = 0;
    Text Token;     ///< none: refused
    Text EndPoint;  ///< where the service is
};
FIELDS(VoiceTokenAnswer, RequestId, Token, EndPoint)
COMPONENT(VoiceTokenAnswer, .Commands = {182}, .Key = 387)
INPUT(VoiceTokenAnswer, .From = Server)

}

namespace Drovix::Audio::Voice::WalkieTalkie {

struct TransmittingWalkieTalkie {
    uint32_t StartTick = 0;
};
FIELDS(TransmittingWalkieTalkie, StartTick)
COMPONENT(TransmittingWalkieTalkie, .Game = {.Number = 167, .Changed = 665, .Removed = 666}, .Key = 339,
          .InBackup = true)

/// The player doesn't listen.
struct WalkieTalkieMuted {};
FIELDS(WalkieTalkieMuted)
COMPONENT(WalkieTalkieMuted, .Game = {.Number = 168, .Changed = 679, .Removed = 680}, .Key = 340, .InBackup = true)

struct SetWalkieTalkieTransmission {
    bool Value = false;
};
FIELDS(SetWalkieTalkieTransmission, Value)
COMPONENT(SetWalkieTalkieTransmission, .Commands = {12}, .Key = 338)
INPUT(SetWalkieTalkieTransmission, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct SetWalkieTalkieMuted {
    bool Mute = false;
};
FIELDS(SetWalkieTalkieMuted, Mute)
COMPONENT(SetWalkieTalkieMuted, .Commands = {11}, .Key = 337)
INPUT(SetWalkieTalkieMuted, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

}

namespace Drovix::Audio::Voice::UI {

/// Shows who speaks.
struct SpeakingIndicatorOverlay {};
FIELDS(SpeakingIndicatorOverlay)
COMPONENT(SpeakingIndicatorOverlay, .UI = {35}, .IsUnique = true)

}

namespace Drovix::Indices {

struct VoiceChatMemberKey {
    uint32_t PlayerId = 0, ChannelInfoId = 0;
    friend bool operator==(const VoiceChatMemberKey&, const VoiceChatMemberKey&) = default;
};
FIELDS(VoiceChatMemberKey, PlayerId, ChannelInfoId)

struct VoiceChatMember : OneByRule<VoiceChatMemberKey, In::Game> {};
struct VoiceParticipantByUser : OneByRule<std::string, In::Game> {};
struct WalkieTalkieChannel : OneByRule<uint32_t, In::Game> {};
struct VoiceChatChannelInfo : One<&Audio::Voice::VoiceChatChannelInfo::ChannelName, In::Game> {};
struct VoiceChatMemberPlayerId : Many<&Audio::Voice::VoiceChatMember::PlayerId, In::Game> {};
struct VoiceChatMemberChannelInfoId : Many<&Audio::Voice::VoiceChatMember::ChannelInfoId, In::Game> {};
struct VoiceChannel : One<&Audio::Voice::VoiceChannel::ChannelName, In::Network> {};

}
