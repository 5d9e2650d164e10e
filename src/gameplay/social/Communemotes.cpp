// On the server, a phrase becomes a bubble over its speaker for a while, and a notification for the speaker's faction.
#include <algorithm>
#include <map>

#include "backend/users/UserDBUtil.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/ClientIds.h"
#include "data/net/Statistics.h"
#include "data/ui/Communication.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/social/Mutes.h"
#include "net/commands/CommandHandler.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Communication {

using Inputs::UseCommunemote;

struct UseCommunemoteHandler : CommandHandler<UseCommunemote, {.NeedCommandTarget = true}> {
    void Handle(const UseCommunemote& p_use, const Command& p_command) override {
        if (!Config().HasUnique<CommunemotesConfigComponent>()) return;
        if (p_command.Source && !IsOfTheMenu(p_use.Communemote)) return;
        if (p_command.Source && p_command.Target().Is<Moderation::ForceMuted>())
            return NotificationsUtil::CreateServerNotification(Role(), {{"Settings.MutedByModerator"}},
                                                               *p_command.Source);
        const uint32_t endTick = TimeHelpers::Now(Role()) + Settings().Duration.Ticks;
        const auto* last = p_command.Target().TryGet<ActiveCommunemote>();
        const bool isHasty = last && endTick - last->EndTick < TICKS_BETWEEN_NOTICES;
        p_command.Target().Replace<ActiveCommunemote>({p_use.Communemote, endTick});
        if (!isHasty) TellFactionOf(p_command.Target(), p_use.Communemote);
    }

private:
    /// Notices are shown one after the other. If one player could send them faster than they disappear, the others
    /// would have to wait for minutes.
    static constexpr uint32_t TICKS_BETWEEN_NOTICES = 45;

    const CommunemotesConfigComponent& Settings() const { return Config().Unique<CommunemotesConfigComponent>(); }

    /// Without this check, a client could show any text under its name.
    bool IsOfTheMenu(const Communemote& p_phrase) const {
        return std::ranges::any_of(Settings().Categories, [&](const CommunemoteCategory& p_category) {
            return std::ranges::count(p_category.Communemotes, p_phrase) > 0;
        });
    }

    /// Tells those who are where the speaker is, in the match or in the village, each in his own language.
    void TellFactionOf(const GameEntity& p_speaker, const Communemote& p_phrase) const {
        const auto* user = p_speaker.TryGet<Users::UserRef>();
        const auto* faction = p_speaker.TryGet<Factions::FactionRef>();
        const auto* record = user && faction ? DB::UserDBUtil::Find(DB(), View(user->UserID)) : nullptr;
        // A changed client could speak before its player has a name. Nobody could then mute or report the player.
        if (!record || record->DisplayName.empty()) return;
        std::map<std::string, Networking::ClientIds> listeners;
        for (const GameEntity& player : Game().Find<Indices::PlayersByFaction>(faction->FactionId))
            if (player.Has<Networking::NetworkClientRef>() && !player.Has<Players::InFTUe>() &&
                player.Is<Episodes::InExploration>() == p_speaker.Is<Episodes::InExploration>())
                listeners[LanguageOf(player)].push_back(player.Get<Networking::NetworkClientRef>().Id);
        for (const auto& [language, clients] : listeners) {
            const std::string phrase = Localization::TermTable::Translate(p_phrase.Text, language);
            const NotificationsUtil::Notice notice{Settings().NotificationTerm,
                                                   Settings().NotificationBackground,
                                                   {"PLAYER_NAME", record->DisplayName, "COMMUNEMOTE", phrase,
                                                    Audio::Voice::SPEAKER_VARIABLE, user->UserID}};
            NotificationsUtil::CreateServerNotification(Role(), notice, clients);
        }
    }

    std::string LanguageOf(const GameEntity& p_player) const {
        const auto* user = p_player.TryGet<Users::UserRef>();
        const auto* connection = user ? Network().Find<Indices::UniqueUserRef>(View(user->UserID)) : nullptr;
        return connection ? connection->GetOrDefault<Networking::ClientSystemInfo>().Language.value_or("") : "";
    }
};

struct ActiveCommunemoteRemover : DrovSystem {
    static constexpr auto Whom = AllOf<ActiveCommunemote>();
    void Update(GameEntity& p_speaker) {
        if (p_speaker.Get<ActiveCommunemote>().EndTick <= TimeHelpers::Now(Role()))
            p_speaker.Remove<ActiveCommunemote>();
    }
};

}

SCHEDULED(Communication::UseCommunemoteHandler)
SCHEDULED(Communication::ActiveCommunemoteRemover)
