// Functions that the menus and the notifications about teams share.
#pragma once
#include <functional>
#include <string>

#include "core/localization/LocalizedText.h"
#include "core/systems/Contexts.h"
#include "data/body/Players.h"
#include "data/world/Teams.h"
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
