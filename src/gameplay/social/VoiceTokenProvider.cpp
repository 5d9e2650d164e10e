#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/audio/Voice.h"
#include "data/world/Users.h"
#include "engine/voice/VoiceToken.h"
#include "gameplay/social/VoiceService.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Audio::Voice {

/// Signs tokens only for the sender's own user, and only for channels of which the player is a member.
struct VoiceTokenProvider : CommandHandler<Inputs::VoiceTokenRequest> {
    static constexpr std::chrono::hours VALIDITY{24};

    void Handle(const Voice::Inputs::VoiceTokenRequest& p_request, const Command& p_command) override {
        if (!p_command.Source) return;
        Voice::Inputs::VoiceTokenAnswer answer{p_request.RequestId};
        const auto& service = *VoiceServiceOfProcess;
        if (service && p_command.TargetOrNull && IsEntitled(p_command.Target(), p_request)) {
            const auto end = std::chrono::system_clock::now() + VALIDITY;
            const Voip::Claims claims{*p_request.UserId, p_request.ChannelName.value_or(""),
                                      std::chrono::system_clock::to_time_t(end)};
            answer.Token = Voip::Token::Sign(claims, service->Key).ToText();
            answer.EndPoint = service->EndPoint;
        }
        CreateInput(Role(), std::move(answer), *p_command.Source);
    }

private:
    bool IsEntitled(const GameEntity& p_player, const Voice::Inputs::VoiceTokenRequest& p_request) const {
        const auto* user = p_player.TryGet<Users::UserRef>();
        if (!user || IsEmpty(user->UserID) || user->UserID != p_request.UserId) return false;
        if (IsEmpty(p_request.ChannelName)) return true;
        const GameEntity* channel = Game().Find<Indices::VoiceChatChannelInfo>(*p_request.ChannelName);
        return channel && Game().Find<Indices::VoiceChatMember>({p_player.Get<Id>().Value, channel->Get<Id>().Value});
    }
};

}

SCHEDULED(Audio::Voice::VoiceTokenProvider)
