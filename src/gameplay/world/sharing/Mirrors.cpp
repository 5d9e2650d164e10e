// The server that simulates a player keeps the player's Game entity and World entity equal.
#include <algorithm>

#include "backend/users/UserDBUtil.h"
#include "backend/users/Whitelist.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "gameplay/common/WorldUtil.h"
#include "gameplay/world/sharing/Sharing.h"

namespace Drovix::Worlds {

using Players::Player;
using Users::UserRef;

void DestroyWithMirror(Contexts& p_server, WorldEntity& p_entity) {
    const GameMarkingDisabler unmarked;
    if (GameEntity* mirror = p_server.game.Find<Indices::WorldId>(p_entity.Get<WorldId>().Value))
        mirror->Set<Destroyed>(true);
    p_server.world.Destroy(p_entity);
}

struct WorldToGamePlayerSpawner : DrovSystem {
    static constexpr auto Whom = AllOf<Player, UserRef>().NoneOf<Destroyed>();
    void Update(WorldEntity& p_inWorld) {
        const std::string_view user = View(p_inWorld.Get<UserRef>().UserID);
        if (user.empty() || Game().Find<Indices::PlayerByUser>(user) || !DB::HasAuthority(Role(), user)) return;
        const GameMarkingDisabler unmarked;
        GameEntity& player = Game().CreateEntity();
        AddEntityTemplateInstance(player, Config().Unique<Players::PlayersConfigComponent>().PlayerTemplate);
        player.Add<Times::CreationTick>({TimeHelpers::Now(Role())});
        player.Add<Transforms::Position>({Players::PARK_POSITION});
        player.Add<Transforms::Rotation>({Quaternion{0, 0, 0, 1}});
        // The player's opening has ended with its server. This server finds out whether the player still needs one.
        p_inWorld.TryRemove<Players::InFTUe>();
        WorldUtil::ApplyTo(p_inWorld, player);
        RenewRecord(p_inWorld, user);
    }

private:
    /// This server may know the user's record from an earlier visit. Since then, the player may have got another name
    /// or faction on another server. With the old faction, the player would have to leave the team.
    void RenewRecord(const WorldEntity& p_inWorld, std::string_view p_user) const {
        const auto* known = DB::UserDBUtil::Find(DB(), p_user);
        if (!known) return;
        auto renewed = *known;
        // A player without a name would count as a new one. The services know whether that is so.
        const auto* name = p_inWorld.TryGet<Players::PlayerName>();
        if (name && !IsEmpty(name->Value)) renewed.DisplayName = View(name->Value);
        if (const auto* side = p_inWorld.TryGet<Factions::FactionNameRef>()) renewed.Faction = View(side->FactionName);
        DB::Upsert(DB(), renewed);
        DB::UserDBUtil::GetUser(DBIO(), renewed.Id);
    }
};

struct GameToWorldSync : DrovSystem {
    static constexpr auto Whom =
        AllOf<WorldComponentsModified, Networking::Snapshots::Authority, Player>().NoneOf<AI::PlayerBot>();
    bool IsReady() const { return !Sharing::IsAwaited(Role()); }
    void Update(GameEntity& p_player) {
        uint64_t changed = p_player.Get<WorldComponentsModified>().ChangedComponents & EVERY_CHANGE;
        WorldEntity* inWorld = MirrorOf(p_player);
        if (!inWorld) {
            // Another server has deleted the player, and this server will do so in a moment.
            if (p_player.Is<Destroyed>()) return;
            inWorld = &World().CreateEntity();
            changed = EVERY_CHANGE;
        }
        p_player.Put(inWorld->Share<WorldId>());
        p_player.Replace<WorldRevision>({std::max(RevisionOf(p_player), RevisionOf(*inWorld)) + 1});
        WorldUtil::ApplyTo(p_player, *inWorld, changed | CHANGE_OF<WorldRevision>);
        MarkAsChanged<ChangedSinceArrival>(p_player, changed);
        p_player.Remove<WorldComponentsModified>();
    }

private:
    WorldEntity* MirrorOf(const GameEntity& p_player) const {
        const WorldId* id = p_player.TryGet<WorldId>();
        if (WorldEntity* mirror = id ? World().Find<Indices::WorldId>(id->Value) : nullptr) return mirror;
        // The user may have connected before this server heard that the world already has a player for this user.
        const UserRef* user = p_player.TryGet<UserRef>();
        return user && !p_player.Is<Destroyed>() ? World().Find<Indices::WorldPlayerByUser>(View(user->UserID))
                                                 : nullptr;
    }
};

struct WorldEntityDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<WorldId, Destroyed>();
    void Cleanup(WorldEntity& p_entity) { DestroyWithMirror(Role(), p_entity); }
};

}

SCHEDULED(Worlds::WorldToGamePlayerSpawner)
SCHEDULED(Worlds::GameToWorldSync)
SCHEDULED(Worlds::WorldEntityDestroyer)
