// Every client that has logged in gets a player: the one that its user had before, or a new one.
#include "backend/users/UserDBUtil.h"
#include "backend/users/Whitelist.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/backend/Whitelist.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "gameplay/common/WorldUtil.h"

namespace Drovix::Players {

using Networking::NetworkClient;
using Networking::Snapshots::Authority;
using Users::UserRef;

// Connects clients with players and gives new players what they need. A client takes over the
// player of its user, or gets one built from the template and from what the world knows of that
// user. The other systems then work on whatever has Player: they set its age steps, decide whether
// this role simulates it, and create its head as an entity of its own. The last one moves the
// LocalPlayer mark when the signed-in user or its player changes.
struct PlayerSpawner : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkClient, Users::UniqueUserRef>();

    bool IsReady() { return Config().HasUnique<PlayersConfigComponent>(); }

    void Update(NetworkEntity& p_client) {
        const uint16_t client = p_client.Get<NetworkClient>().Id;
        // The client is looked up before the user, so a client that has its player costs one
        // search. If a user returns as client 9 after having been client 7, the second search
        // finds the old player, and its reference becomes 9.
        if (Game().Find<Indices::PlayerByClient>(client)) return;
        const Text& user = p_client.Get<Users::UniqueUserRef>().UserID;
        GameEntity* known = Game().Find<Indices::PlayerByUser>(View(user));
        (known ? *known : Create(user)).Replace<Networking::NetworkClientRef>({client});
    }

private:
    GameEntity& Create(const Text& p_user) {
        GameEntity& player = Game().CreateEntity();
        AddEntityTemplateInstance(player, Config().Unique<PlayersConfigComponent>().PlayerTemplate);
        player.Add<Times::CreationTick>({TimeHelpers::Now(Role())});
        player.Add<Transforms::Position>({PARK_POSITION});
        player.Add<Transforms::Rotation>({});
        player.Add<UserRef>({p_user});
        // The shared state comes after the start values, so that these can't overwrite it.
        if (const WorldEntity* shared = World().Find<Indices::WorldPlayerByUser>(View(p_user)))
            Worlds::WorldUtil::ApplyTo(*shared, player);
        // Player is set last, because the systems select by it and should find the user, the
        // position and the rotation in place.
        player.Set<Player>(true);
        return player;
    }
};

// The steps add up and don't replace each other: at an age of seven minutes, OneMinute and
// FiveMinutes are true and the two others false. A limit must be exceeded, so at exactly five
// minutes FiveMinutes is still false.
struct PlayerClockStepAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Times::CreationTick>();
    void Update(GameEntity& p_player) {
        using namespace Times;
        const Duration age = Duration::Between(p_player.Get<CreationTick>().Tick, TimeHelpers::Now(Role()));
        p_player.Set<Steps::OneMinute>(age > Duration::FromMinutes(1));
        p_player.Set<Steps::FiveMinutes>(age > Duration::FromMinutes(5));
        p_player.Set<Steps::TenMinutes>(age > Duration::FromMinutes(10));
        p_player.Set<Steps::ThirtyMinutes>(age > Duration::FromMinutes(30));
    }
};

struct PlayerAuthoritySetter : DrovSystem {
    static constexpr auto Whom = AllOf<Player, UserRef>().NoneOf<AI::PlayerBot>();
    // Before the list of users is there, nobody's authority is changed in either direction.
    bool IsReady() { return DB().HasUnique<DB::WhitelistUsers>(); }
    void Update(GameEntity& p_player) {
        p_player.Set<Authority>(DB::HasAuthority(Role(), View(p_player.Get<UserRef>().UserID)));
    }
};

struct PlayerHeadCreator : DrovSystem {
    static constexpr auto Whom = AllOf<Player>();
    void Update(GameEntity& p_player) {
        const uint32_t player = p_player.Get<Id>().Value;
        // The index keeps this to one head for each player, although the system sees the same
        // players again and again.
        if (Game().Find<Indices::PlayerHead>(player)) return;
        GameEntity& head = Game().CreateEntity();
        head.Add<PlayerHead>({player});
        head.Add<Networking::Snapshots::Predicted>({player});
        head.Add<Parent>({player});
        head.Add<CascadeDestroyed>({player});
        // This is a first height above the parent. Where the player is simulated,
        // PlayerHeadPositionSetter replaces it with the height of the pose.
        head.Add<Transforms::Position>({UP});
        head.Add<Transforms::Rotation>({});
    }
};

/// On a client: marks the player of the user who is signed in.
struct LocalPlayerHandler : DrovSystem {
    void Execute() {
        const auto* user = DB::UserDBUtil::Local(DB());
        // An empty id counts as nobody signed in. Then own is null, and a mark that is still there
        // gets removed.
        GameEntity* own = user && !user->Id.empty() ? Game().Find<Indices::PlayerByUser>(user->Id) : nullptr;
        GameEntity* marked = LocalPlayerOf(Game());
        if (marked == own) return;
        // The old mark goes before the new one is set, so that two players never carry it at once.
        if (marked) marked->Set<LocalPlayer>(false);
        if (own) own->Set<LocalPlayer>(true);
    }
};

}

SCHEDULED(Players::PlayerSpawner)
SCHEDULED(Players::PlayerClockStepAdder)
SCHEDULED(Players::PlayerAuthoritySetter)
SCHEDULED(Players::PlayerHeadCreator)
SCHEDULED(Players::LocalPlayerHandler)
