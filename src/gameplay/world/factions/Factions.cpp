// The sides of a match. The backend knows the faction of a user, and the server copies it to the player.
#include "data/world/Factions.h"

#include "backend/users/UserDBUtil.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/world/Episodes.h"
#include "data/world/Users.h"
#include "ecs/ChangeFlag.h"
#include "engine/Routine.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Factions {

using Templates::EntityTemplateInstance;
using Users::UserRef;

// True from the time the config is there until FactionSpawnedSetter has set the flag.
// FactionsCreator and FactionSpawnedSetter both work only in this span.
static bool AreFactionsDue(Contexts& p_role) {
    return p_role.config.HasUnique<FactionsConfigComponent>() && !p_role.game.Is<FactionSpawned>();
}

// A set drops clubs that are listed twice, and the count in FactionSpawnedSetter relies on that.
static std::set<Text> ClubsOf(Contexts& p_role) {
    std::set<Text> clubs;
    for (const AssetReference& club : p_role.config.Unique<FactionsConfigComponent>().Clubs)
        clubs.insert(club.RuntimeKey());
    return clubs;
}

/// Factions from a backup keep their ids, but their templates make them again, as the content has them today.
struct FactionsCreator final : DelayedInitSystem {
    void Initialize() {
        // A flag left at true would keep AreFactionsDue false, and no missing faction would be
        // made.
        Game().Set<FactionSpawned>(false);
        for (GameEntity& restored : Game().GetGroup(AllOf<Faction, EntityTemplateInstance>()))
            restored.Remove<Faction>();
    }
    bool IsReady() override { return AreFactionsDue(Role()); }
    void Setup() override {
        std::set<Text> missing = ClubsOf(Role());
        // Only clubs without an instance are created below. With clubs A and B in the config and A
        // restored, B alone is new, and A keeps its entity.
        for (const GameEntity& restored : Game().GetGroup(AllOf<EntityTemplateInstance>()))
            missing.erase(restored.Get<EntityTemplateInstance>().Id);
        for (const Text& club : missing) Game().CreateEntity().Add<EntityTemplateInstance>({club});
    }
};

// Waits until the clubs' entities have Faction, and then lets FactionAutoGetter start. Restored
// entities count only after they have got Faction back, because FactionsCreator has taken it from
// them.
struct FactionSpawnedSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Faction, EntityTemplateInstance>();
    bool IsReady() { return AreFactionsDue(Role()); }
    void UpdateAll(GameEntities p_factions) {
        const std::set<Text> clubs = ClubsOf(Role());
        size_t ready = 0;
        for (GameEntity* faction : p_factions) {
            const bool isClub = clubs.contains(faction->Get<EntityTemplateInstance>().Id);
            ready += isClub;
            if (!isClub) faction->Set<Destroyed>(true);
        }
        // With two clubs, one ready faction leaves the flag as it is, and the second one sets it.
        if (ready == clubs.size()) Game().Set<FactionSpawned>(true);
    }
};

struct FactionAutoGetter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, Networking::Snapshots::Authority>();

    // The user's record, the player and the factions can come in any order, so a change in one of
    // these groups makes the system look at the players again.
    void Initialize() {
        m_news.Watch(DB().GetGroup(AllOf<Backend::UserAPI::V1::User>()));
        m_news.Watch(Game().GetGroup(Whom));
        m_news.Watch(Game().GetGroup(AllOf<Players::Player, FactionRef>()));
        m_news.Watch(Game().GetGroup(AllOf<Faction>()));
    }
    /// Before the factions have come, a record would name one that is unknown.
    bool IsReady() { return Game().Is<FactionSpawned>() && m_news.Take(); }
    void Update(GameEntity& p_player) {
        const auto* user = DB::UserDBUtil::Find(DB(), View(p_player.Get<UserRef>().UserID));
        // Without a record nothing is known yet, so the player's faction stays. A record with an
        // empty or unknown faction name is another case: it sets NoFaction and takes the faction
        // away.
        if (!user) return;
        const GameEntity* faction = user->Faction.empty() ? nullptr : Game().Find<Indices::Faction>(user->Faction);
        const auto* known = p_player.TryGet<FactionRef>();
        p_player.Set<NoFaction>(!faction);
        if (!faction) {
            p_player.TryRemove<FactionRef>();
            // Otherwise FactionRefSetter would set the faction again.
            p_player.TryRemove<FactionNameRef>();
        } else if (!known || known->FactionId != faction->Get<Id>().Value) {
            // Written only when the id differs, because this system itself watches the players
            // with FactionRef. The name has to change along with the id, since
            // FactionNameRefSetter fills in a missing name but doesn't correct an old one.
            p_player.Replace<FactionRef>({faction->Get<Id>().Value});
            p_player.Replace<FactionNameRef>({user->Faction});
        }
    }

private:
    // IsReady reaches Take() only when FactionSpawned is true, because && stops at a false left
    // side. News from before that time is thus still there for the first run.
    ChangeFlag m_news;
};

/// Only asks the backend. The player changes sides when the user's record has changed.
struct ChangeFactionHandler : CommandHandler<Factions::Inputs::ChangeFaction, {.NeedCommandTarget = true}> {
    void Handle(const Factions::Inputs::ChangeFaction& p_change, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        const GameEntity* faction = Game().Find<Indices::Id>(p_change.FactionId);
        if (!player.Has<UserRef>() || !faction || !faction->Has<Faction>()) return;
        if (player.Has<FactionRef>() && player.Get<FactionRef>().FactionId == p_change.FactionId) return;
        const auto* user = DB::UserDBUtil::Find(DB(), View(player.Get<UserRef>().UserID));
        if (!user) return;
        // Players can change the faction only in the hub. In a match they could change to the winners.
        const bool isForStaff = faction->Get<Faction>().Hidden || player.Is<Episodes::InExploration>();
        if (isForStaff && user->GetPerms() < Backend::UserAPI::V1::EUserPerms::Privileged) return;
        const Text& name = faction->Get<Faction>().Name;
        // The record may be ahead of the player's FactionRef, so the comparison of ids above
        // doesn't catch this case.
        if (user->Faction == name)
            return JDebug::LogWarning("User " + user->Id + " already is in faction " + user->Faction);

        DBIO().CreateEntity().Add<DB::SetFactionRequest>({user->Id, name});
        // The id is captured by value, because the call runs after Handle has returned and mustn't
        // depend on the record that user points to.
        const auto refresh = [this, id = user->Id] { DBIO().CreateEntity().Add<DB::Progression::UserPoints>({id, 0}); };
        m_refreshes.Start(Engine::CallAfter(0.5, refresh));
    }

private:
    Engine::Routines m_refreshes;  // of the users' progress, because each faction has its own
};

// Works in the other direction from FactionNameRefSetter: here the name leads to the id. A name
// that finds no faction yet changes nothing, so the entity still matches for a later try.
struct FactionRefSetter : DrovSystem {
    static constexpr auto Whom = AllOf<FactionNameRef>().NoneOf<FactionRef>();
    void Update(GameEntity& p_member) {
        if (const GameEntity* faction = Game().Find<Indices::Faction>(View(p_member.Get<FactionNameRef>().FactionName)))
            p_member.Add<FactionRef>({faction->Get<Id>().Value});
    }
};

struct FactionNameRefSetter : DrovSystem {
    static constexpr auto Whom = AllOf<FactionRef>().NoneOf<FactionNameRef>();
    void Update(GameEntity& p_member) {
        const GameEntity* faction = Game().Find<Indices::Id>(p_member.Get<FactionRef>().FactionId);
        // A restored entity can be without Faction until its template has added it again, and then
        // there is no name to copy.
        if (faction && faction->Has<Faction>()) p_member.Add<FactionNameRef>({faction->Get<Faction>().Name});
    }
};

}

SCHEDULED(Factions::FactionsCreator)
SCHEDULED(Factions::FactionSpawnedSetter)
SCHEDULED(Factions::FactionAutoGetter)
SCHEDULED(Factions::ChangeFactionHandler)
SCHEDULED(Factions::FactionRefSetter)
SCHEDULED(Factions::FactionNameRefSetter)
