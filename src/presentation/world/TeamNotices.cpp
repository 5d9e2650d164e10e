// Asks a player about requests to join its team, and about invitations, as long as they are open.
#include "presentation/world/TeamNotices.h"

#include <algorithm>

#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/world/Users.h"
#include "gameplay/social/Mutes.h"

namespace Drovix::Teams::UI {

using namespace Teams::Inputs;
using Audio::Voice::HasMuted;
using NotificationsUtil::CreateNotification;

namespace {

class ANoticeSystem : public DrovSystem {
public:
    bool IsReady() const { return Game().Is<Players::LocalPlayer>(); }

protected:
    const GameEntity& Player() const { return *LocalPlayerOf(Game()); }
    uint32_t PlayerId() const { return Player().Get<Id>().Value; }
    const TeamConfigComponent& Settings() const { return Config().Unique<TeamConfigComponent>(); }

    template <class TInput>
    std::function<void()> Sending(TInput p_input = {}) const {
        return [&role = Role(), p_input] { CreateInput<TInput>(role, p_input); };
    }
};

}

/// When a muted player wants to join, the client answers "no" at once, and nobody sees a question.
struct JoinTeamRequestNotificationCreator : ANoticeSystem {
    static constexpr auto Whom = AllOf<PendingJoinTeamRequest>();
    /// Dozens may want to join somebody who is well known. Their questions would take all places on the screen for
    /// minutes, and the player would miss all other notices.
    static constexpr size_t MOST_AT_ONCE = 2;

    void Initialize() { m_asked = UI().GetGroup(AllOf<JoinTeamRequestNotification>()); }
    void Update(GameEntity& p_request) {
        const auto& [team, asker, name, refusers] = p_request.Get<PendingJoinTeamRequest>();
        const uint32_t id = p_request.Get<Id>().Value;
        const auto* own = Player().TryGet<TeamRef>();
        if (!own || own->TeamId != team || refusers.Contains(PlayerId())) return;
        // A client's clock is ahead of the server's, so the client must check the timer itself.
        if (p_request.Is<Times::TimerFinished>()) return;
        const GameEntity* player = Game().Find<Indices::Id>(asker);
        if (player && HasMuted(Role(), player->GetOrDefault<Users::UserRef>().UserID))
            return CreateInput<RefuseJoinTeamRequest>(Role(), {id});
        if (UI().Find<Indices::JoinTeamRequestNotification>(id) || m_asked.size() >= MOST_AT_ONCE) return;

        UIEntity& notice =
            CreateNotification(UI(), TextAbout(Settings().JoinRequestNotificationTerm, "PLAYER_NAME", View(name)));
        AddAnswers(Role(), notice, Sending<RefuseJoinTeamRequest>({id}), Sending<AcceptJoinTeamRequest>({id}));
        if (const auto* timer = p_request.TryGet<Times::Timer>()) notice.Add(*timer);
        notice.Add<JoinTeamRequestNotification>({id});
    }

private:
    GroupOf<In::UI> m_asked;
};

struct JoinTeamRequestNotificationDestroyer : ANoticeSystem {
    static constexpr auto Whom = AllOf<JoinTeamRequestNotification>();
    void Update(UIEntity& p_notice) {
        const GameEntity* entity = Game().Find<Indices::Id>(p_notice.Get<JoinTeamRequestNotification>().RequestId);
        const auto* request = entity ? entity->TryGet<PendingJoinTeamRequest>() : nullptr;
        if (!request || request->Refusers.Contains(PlayerId())) p_notice.Set<Destroyed>(true);
    }
};

/// When the player has muted all members of a team, the client answers "no" to its invitation as well.
struct PlayerInvitationNotificationCreator : ANoticeSystem {
    static constexpr auto Whom = AllOf<PlayerInvitation>();

    void Update(GameEntity& p_invitation) {
        const auto [teamId, invited] = p_invitation.Get<PlayerInvitation>();
        const GameEntity* team = Game().Find<Indices::Id>(teamId);
        if (invited != PlayerId() || !team || !team->Has<TeamPlayers>()) return;
        // The notice may end some ticks before the client hears that the invitation has ended.
        if (p_invitation.Is<Times::TimerFinished>()) return;
        const uint32_t id = p_invitation.Get<Id>().Value;
        const auto isMuted = [this](const TeamPlayerData& p_host) { return HasMuted(Role(), p_host.UserId); };
        if (std::ranges::all_of(team->Get<TeamPlayers>().PlayersData, isMuted)) {
            if (std::exchange(m_refused, id) != id) CreateInput<RefusePlayerInvitation>(Role());
            return;
        }
        if (UIEntity* shown = UI().UniqueEntity<PlayerInvitationNotification>()) {
            // Another team may have asked right after the guest's "no". The old notice must go, because it names the
            // first team.
            if (m_asked != id) shown->Set<Destroyed>(true);
            return;
        }
        m_asked = id;

        UIEntity& notice = CreateNotification(UI(), TextAbout(Settings().PlayerInvitationNotificationTerm, "TEAM_NAME",
                                                              NamesOf(team->Get<TeamPlayers>())));
        AddAnswers(Role(), notice, Sending<RefusePlayerInvitation>(), Sending<AcceptPlayerInvitation>());
        notice.Add<Drovix::UI::Notifications::NotificationDuration>({Settings().PlayerInvitationDuration});
        notice.Set<PlayerInvitationNotification>(true);
    }

private:
    uint32_t m_asked = 0, m_refused = 0;  ///< the last invitations
};

struct PlayerInvitationNotificationDestroyer : ANoticeSystem {
    static constexpr auto Whom = AllOf<PlayerInvitationNotification>();
    void Update(UIEntity& p_notice) {
        if (!Game().Find<Indices::PlayerInvitation>(PlayerId())) p_notice.Set<Destroyed>(true);
    }
};

}

SCHEDULED(Teams::UI::JoinTeamRequestNotificationCreator)
SCHEDULED(Teams::UI::JoinTeamRequestNotificationDestroyer)
SCHEDULED(Teams::UI::PlayerInvitationNotificationCreator)
SCHEDULED(Teams::UI::PlayerInvitationNotificationDestroyer)
