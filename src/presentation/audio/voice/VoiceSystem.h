// The base of the client's voice systems.
#pragma once
#include "core/localization/TermTable.h"
#include "core/systems/DrovSystem.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/transport/NetworkManager.h"
#include "presentation/audio/voice/VoiceSdk.h"

namespace Drovix::Audio::Voice {

inline ChannelSession& SessionOf(const NetworkEntity& p_channel) {
    return *p_channel.Get<VoiceChannel>().ChannelSession;
}

/// True when the client had to call its server over TCP. Voices need UDP.
inline bool IsUdpBlocked(Contexts& p_client) {
    const auto* holder = p_client.network.TryUnique<Networking::NetworkHolder>();
    return holder && holder->NetworkManager->Protocol() == Networking::EProtocol::Tcp;
}

inline void Tell(Contexts& p_client, const char* p_term) {
    NotificationsUtil::CreateNotification(p_client.uI, Localization::TermTable::Translate({p_term}));
}
inline void TellThatVoiceIsAway(Contexts& p_client) {
    Tell(p_client, IsUdpBlocked(p_client) ? "Settings.VoiceBlocked" : "Settings.VoiceAway");
}

/// The term of a message that says why nobody hears the player, or null when the microphone is on. While the
/// microphone is being opened, it is still off.
inline const char* WhyMicrophoneIsOff(Contexts& p_client) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    if (player && player->Is<Moderation::ForceMuted>()) return "Settings.MutedByModerator";
    const auto* voice = p_client.network.TryUnique<VoiceClient>();
    const bool isOpen = !voice || voice->Client->InputDevices.IsOpen;
    return isOpen && !p_client.network.Is<LocalPlayerMuted>() ? nullptr : "Settings.MicrophoneOff";
}

class AVoiceSystem : public DrovSystem {
protected:
    // Each returns null while there is no such object.
    VoiceSdk* Sdk() const { return Network().UniqueOrDefault<VoiceClient>().Client.get(); }
    LoginSession* Login() const { return Network().UniqueOrDefault<VoiceSession>().Session.get(); }

    auto Channels() const { return Network().GetGroup(AllOf<VoiceChannel>()); }
    NetworkEntity* ChannelNamed(const std::string& p_name) const {
        return Network().Find<Indices::VoiceChannel>(p_name);
    }
    /// True when the local player is a member of the channel.
    bool IsWanted(const std::string& p_name) const {
        const GameEntity* info = Game().Find<Indices::VoiceChatChannelInfo>(p_name);
        return info && info->Has<VoiceChatEnabled>();
    }

    /// Empty without a local player, because the server signs tokens only for players.
    std::string LocalUserId() const {
        const GameEntity* player = LocalPlayerOf(Game());
        return player ? player->GetOrDefault<Users::UserRef>().UserID.value_or("") : "";
    }
};

}
