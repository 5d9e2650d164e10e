// What the client's voice systems have in common.
#pragma once
#include "core/systems/DrovSystem.h"
#include "data/body/Players.h"
#include "data/world/Users.h"
#include "presentation/audio/voice/VoiceSdk.h"

namespace Drovix::Audio::Voice {

inline ChannelSession& SessionOf(const NetworkEntity& p_channel) {
    return *p_channel.Get<VoiceChannel>().ChannelSession;
}

class AVoiceSystem : public DrovSystem {
protected:
    // Both null while there is none.
    VoiceSdk* Sdk() const {
        return Network().HasUnique<VoiceClient>() ? Network().Unique<VoiceClient>().Client.get() : nullptr;
    }
    LoginSession* Login() const {
        return Network().HasUnique<VoiceSession>() ? Network().Unique<VoiceSession>().Session.get() : nullptr;
    }

    auto Channels() const { return Network().GetGroup(AllOf<VoiceChannel>()); }
    NetworkEntity* ChannelNamed(const std::string& p_name) const {
        return Network().Find<Indices::VoiceChannel>(p_name);
    }
    /// The local player is a member of that channel.
    bool IsWanted(const std::string& p_name) const {
        const GameEntity* info = Game().Find<Indices::VoiceChatChannelInfo>(p_name);
        return info && info->Has<VoiceChatEnabled>();
    }

    /// Empty without a local player, for whom alone the server signs tokens.
    std::string LocalUserId() const {
        const GameEntity* player = Game().UniqueEntity<Players::LocalPlayer>();
        const auto* user = player ? player->TryGet<Users::UserRef>() : nullptr;
        return user ? user->UserID.value_or("") : "";
    }
};

}
