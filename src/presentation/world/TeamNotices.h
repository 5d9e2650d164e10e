// Functions that the menus and the notifications about teams share.
#pragma once
#include <functional>
#include <map>
#include <string>

#include "core/localization/LocalizedText.h"
#include "core/systems/Contexts.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "data/world/Teams.h"
#include "engine/Loop.h"
#include "engine/ui/text/Markup.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/inputs/InputService.h"

namespace Drovix::Teams::UI {

inline std::string NamesOf(const TeamPlayers& p_team) {
    std::string names;
    for (const TeamPlayerData& member : p_team.PlayersData)
        names += (names.empty() ? "" : ", ") + member.DisplayName.value_or("");
    return names;
}

/// p_names contains names that players have chosen.
inline std::string TextAbout(const LocalizedString& p_term, const char* p_variable, std::string_view p_names) {
    return Localization::LocalizedTextProvider::WithTerm(p_term)
        .WithLocalVariable(p_variable, Engine::EscapeMarkup(p_names))
        .GetText();
}

/// False for players on other servers and for banned ones. A new player counts from the end of the opening on: until
/// then, nobody can invite the player.
inline bool IsHere(const Players::PlayerInfo& p_player) {
    return p_player.IsOnSamePlayground && !p_player.IsBanned && !IsEmpty(p_player.DisplayName);
}

/// How the members of a team can get into one team with those of another.
enum class EWayTogether : uint8_t { Invite, AskToJoin, None };
/// Only somebody who is alone can go over to the others. Such a player may follow them into a match, but can't leave
/// one for them.
inline EWayTogether WayTogether(const GameEntity& p_own, const GameEntity& p_theirs) {
    const auto canGo = [](const GameEntity& p_one, const GameEntity& p_other) {
        using Episodes::InExploration;
        return p_one.Get<TeamPlayers>().PlayersData.size() == 1 &&
               (!p_one.Is<InExploration>() || p_other.Is<InExploration>());
    };
    if (canGo(p_theirs, p_own)) return EWayTogether::Invite;
    return canGo(p_own, p_theirs) ? EWayTogether::AskToJoin : EWayTogether::None;
}

/// The teams that the player has asked to join, with the game time until which they can answer. The question itself is
/// known only to these teams.
struct AskedTeams {
    std::map<uint32_t, double> Until;
};

inline bool HasAskedToJoin(Contexts& p_client, uint32_t p_team) {
    const auto& asked = p_client.State<AskedTeams>().Until;
    const auto question = asked.find(p_team);
    return question != asked.end() && Engine::GameTime() < question->second;
}
inline void AskToJoin(Contexts& p_client, uint32_t p_team) {
    CreateInput<Teams::Inputs::JoinTeamRequest>(p_client, {p_team});
    p_client.State<AskedTeams>().Until[p_team] =
        Engine::GameTime() + p_client.config.Unique<TeamConfigComponent>().JoinRequestDuration.Seconds();
}

/// Adds buttons for an answer to a notification. An answer doesn't close it.
inline void AddAnswers(Contexts& p_client, UIEntity& p_notification, std::function<void()> p_no,
                       std::function<void()> p_yes) {
    using namespace Drovix::UI::Notifications;
    const NotificationTypeConfig* look = NotificationsUtil::GetConfig(
        p_client.config.Unique<NotificationConfigComponent>(), ENotificationType::Standard);
    if (!look) return;
    p_notification.Add<NotificationButtons>({std::move(p_no), look->CancelDefaultColor, look->CancelDefaultIcon,
                                             std::move(p_yes), look->ValidateDefaultColor, look->ValidateDefaultIcon});
}

}
