// The base of the client's voice systems.
#pragma once
#include "core/localization/TermTable.h"
#include "core/systems/DrovSystem.h"
#include "data/body/Players.h"
#include "data/world/Users.h"
#include "gameplay/common/NotificationsUtil.h"
#include "presentation/audio/voice/VoiceSdk.h"

namespace Drovix::Audio::Voice {

inline ChannelSession& SessionOf(const NetworkEntity& p_channel) {
    return *p_channel.Get<VoiceChannel>().ChannelSession;
}

inline void TellThatVoiceIsAway(UIContext& p_ui) {
    NotificationsUtil::CreateNotification(p_ui, Localization::TermTable::Translate({"Settings.VoiceAway"}));
}

class AVoiceSystem : public DrovSystem {
protected:
    // Both are null while there is none.
    VoiceSdk* Sdk() const {
        const auto* holder = Network().TryUnique<VoiceClient>();
        return holder ? holder->Client.get() : nullptr;
    }
    LoginSession* Login() const {
        const auto* holder = Network().TryUnique<VoiceSession>();
        return holder ? holder->Session.get() : nullptr;
    }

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
        const auto* user = player ? player->TryGet<Users::UserRef>() : nullptr;
        return user ? user->UserID.value_or("") : "";
    }
};

}
