/*
 * Answers requests for voice tokens. Handle lets a request pass if it names the sender's own user,
 * ClaimsOf decides what the token grants, and the key of VoiceServiceOfProcess signs it. The
 * answer goes to the source of the command even after a refusal, but then it has no token and no
 * end point.
 */
#include <ctime>

#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/audio/Voice.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "engine/voice/VoiceToken.h"
#include "gameplay/social/VoiceService.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Audio::Voice {

/// Signs tokens only for the sender's own user, and only for channels of which the player is a member. A client asks
/// again when its rights in a channel run out or no longer fit.
struct VoiceTokenProvider : CommandHandler<Inputs::VoiceTokenRequest> {
    static constexpr int64_t SECONDS_TO_LOG_IN = 24 * 60 * 60;

    void Handle(const Voice::Inputs::VoiceTokenRequest& p_request, const Command& p_command) override {
        if (!p_command.Source) return;
        Voice::Inputs::VoiceTokenAnswer answer{p_request.RequestId};
        const auto& service = *VoiceServiceOfProcess;
        if (service && p_command.TargetOrNull && IsOwn(p_command.Target(), p_request)) {
            if (const auto claims = ClaimsOf(p_command.Target(), p_request)) {
                answer.Token = Voip::Token::Sign(*claims, service->Key).ToText();
                answer.EndPoint = service->EndPoint;
            }
        }
        CreateInput(Role(), std::move(answer), *p_command.Source);
    }

private:
    static bool IsOwn(const GameEntity& p_player, const Voice::Inputs::VoiceTokenRequest& p_request) {
        const auto* user = p_player.TryGet<Users::UserRef>();
        // An empty ID counts as no user, so it can't match a request whose UserId is empty too.
        return user && !IsEmpty(user->UserID) && user->UserID == p_request.UserId;
    }

    std::optional<Voip::Claims> ClaimsOf(const GameEntity& p_player,
                                         const Voice::Inputs::VoiceTokenRequest& p_request) const {
        // Handle calls this only after IsOwn has found a UserRef with an ID, so neither step here
        // needs a check.
        const std::string& user = *p_player.Get<Users::UserRef>().UserID;
        const Text& name = p_request.ChannelName;
        // Without a channel, the token is for logging in: its claims set no rights, and it lasts a
        // day by this machine's clock.
        if (IsEmpty(name)) return Voip::Claims{user, "", std::time(nullptr) + SECONDS_TO_LOG_IN};
        const GameEntity* channel = Game().Find<Indices::VoiceChatChannelInfo>(*name);
        // A channel token ends a fixed span after this time from the request, not after the clock
        // here. If it can't be read with the key, there is no token.
        const auto time = Voip::ReadTime(View(p_request.ServiceTime), (*VoiceServiceOfProcess)->Key);
        if (!channel || !time || p_player.Is<Moderation::Banned>() ||
            !Game().Find<Indices::VoiceChatMember>({p_player.Get<Id>().Value, channel->Get<Id>().Value}))
            return std::nullopt;
        const auto& info = channel->Get<VoiceChatChannelInfo>();
        const bool isPositional = info.ChannelType == EChannelType::Positionnal;
        // A muted player still gets a token, but one without the right to speak. Place is where
        // the player stands at the time of signing.
        return Voip::Claims{user,
                            *name,
                            *time + Voip::Rights::SECONDS,
                            {.MaySpeak = !p_player.Is<Moderation::ForceMuted>(),
                             .Range = isPositional ? static_cast<float>(info.AudibleDistance) : 0,
                             .Place = WorldTransformComputer::GetWorldTransform(&p_player).Position}};
    }
};

}

SCHEDULED(Audio::Voice::VoiceTokenProvider)
