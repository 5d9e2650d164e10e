// Decides on the server whether an entity stands, is knocked out or is dead. A knocked-out entity is still `Alive`, and
// can be revived.
#include <algorithm>

#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/combat/CombatConfig.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Combat::Damages {

using Players::Player;
using Players::PlayerName;

// Leads an entity through three states by its health: standing, knocked out and dead. When health
// is used up, `KnockedOut` is added beside `Alive`; once it is removed again, health decides
// whether `Alive` stays. The systems don't call each other: they meet in the components that they
// set and that the `Whom` filters select, so the order in which they run matters. Freezing, the
// collider and the pose follow from the same state. Health counts as left only above 0.
static bool HasHealthLeft(const GameEntity& p_entity) { return p_entity.Get<CurrentHealth>().Value > 0; }

struct HealthInitialization : DrovSystem {
    // `NoneOf<CurrentHealth>` makes this a start value only: a later change of `Health` doesn't
    // refill the entity here.
    static constexpr auto Whom = AllOf<Health>().NoneOf<CurrentHealth>();
    void Update(GameEntity& p_entity) { p_entity.Add<CurrentHealth>({p_entity.Get<Health>().Value}); }
};

struct KnockedOutAdder : DrovSystem {
    // Without `NoneOf<KnockedOut>`, a player on the ground would be counted and announced again in
    // later updates, and the start tick would keep moving.
    static constexpr auto Whom = AllOf<CurrentHealth, Alive>().NoneOf<KnockedOut>();

    void Update(GameEntity& p_entity) {
        if (HasHealthLeft(p_entity)) return;
        // A hit of 25 on 10 health can leave -15. It is stored as 0, so that later healing doesn't
        // have to make up the rest first.
        if (p_entity.Get<CurrentHealth>().Value < 0) p_entity.Replace<CurrentHealth>({0});
        const uint32_t attackerId = p_entity.GetOrDefault<LastDamageReceived>().AttackerId;
        p_entity.Add<KnockedOut>({attackerId, TimeHelpers::Now(Role())});
        // Other entities are knocked out as well, but only players count as victims and are
        // announced.
        if (!p_entity.Is<Player>()) return;

        GameEntity* attacker = Game().Find<Indices::Id>(attackerId);
        if (attacker && attacker->Is<Player>())
            attacker->Replace<Victims>({static_cast<uint8_t>(attacker->GetOrDefault<Victims>().Count + 1)});
        // After the end of a match, no notice is sent: it would wait for the end of the cinematic, and appear only in
        // the hub.
        const bool isOver = EpisodeUtil::PhaseOf(Game()) == Episodes::EPhase::Result;
        // `Announce` and `Notice` read the faction and the name with `Get`, so both must be
        // present here.
        if (!isOver && p_entity.Has<Factions::FactionRef>() && p_entity.Has<PlayerName>()) Announce(p_entity, attacker);
    }

private:
    /// Tells all players in the match. Each sees the names of the own side in the colour of allies.
    void Announce(const GameEntity& p_victim, const GameEntity* p_attacker) const {
        const Networking::ClientFilters& filters = Role().State<Networking::ClientFilters>();
        const auto faction = filters.GetClientsInFaction(p_victim.Get<Factions::FactionRef>().FactionId);
        Networking::ClientIds allies, enemies;
        // With clients 1 to 4 in exploration and 1, 2 and 7 in the victim's faction, 1 and 2 are
        // allies, 3 and 4 enemies, and 7 hears nothing.
        for (const uint16_t client : filters.GetClientsInExploration())
            (std::ranges::count(faction, client) ? allies : enemies).push_back(client);
        const auto& colors = Config().Unique<Factions::FactionsConfigComponent>();
        const auto tell = [&](const Networking::ClientIds& p_side, Color p_ofVictim, Color p_ofAttacker) {
            NotificationsUtil::CreateServerNotification(Role(), Notice(p_victim, p_ofVictim, p_attacker, p_ofAttacker),
                                                        p_side);
        };
        tell(allies, colors.AlliesColor, colors.EnemiesColor);
        tell(enemies, colors.EnemiesColor, colors.AlliesColor);
    }

    NotificationsUtil::Notice Notice(const GameEntity& p_victim, Color p_ofVictim, const GameEntity* p_attacker,
                                     Color p_ofAttacker) const {
        using NotificationsUtil::ColoredName;
        const auto& terms = Config().Unique<CombatConfigComponent>();
        const auto& background =
            Config().Unique<Drovix::UI::Notifications::NotificationConfigComponent>().ServerDefaultColor;
        const std::string victim = ColoredName(View(p_victim.Get<PlayerName>().Value), p_ofVictim);
        // The attacker's name decides between the two texts. Without an attacker, or with one that
        // has no name, only the victim is filled in.
        if (!p_attacker || !p_attacker->Has<PlayerName>())
            return {terms.PveKoNotification, background, {"PLAYER_NAME", victim}};
        const std::string attacker = ColoredName(View(p_attacker->Get<PlayerName>().Value), p_ofAttacker);
        return {terms.PvpKoNotification, background, {"VICTIM", victim, "ATTACKER", attacker}};
    }
};

struct KnockedOutRemover : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentHealth, KnockedOut>();

    void Update(GameEntity& p_entity) {
        const auto* limit = p_entity.TryGet<KnockOutDuration>();
        const auto elapsed = Times::Duration::Between(p_entity.Get<KnockedOut>().StartTick, TimeHelpers::Now(Role()));
        // Ends the knock-out in either direction: with health left the entity stands again,
        // otherwise `AliveRemover` can take it. Without a `KnockOutDuration` it ends at the next
        // update. With a limit of 50 ticks, a knock-out from tick 100 ends at tick 150.
        if (HasHealthLeft(p_entity) || !p_entity.Is<Alive>() || !limit || elapsed >= limit->Value)
            p_entity.Remove<KnockedOut>();
    }
};

struct AliveAdder : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentHealth>().NoneOf<Alive>();
    // Also brings back the dead: as soon as something gives them health, they are `Alive` again.
    void Update(GameEntity& p_entity) { p_entity.Set<Alive>(HasHealthLeft(p_entity) || p_entity.Has<KnockedOut>()); }
};

struct AliveRemover : DrovSystem {
    // `KnockedOutAdder` needs `Alive`, so it must see the empty health before this system does, or
    // the entity dies without a knock-out. Once a knock-out has run out, this system must come
    // first, or the entity is knocked out anew.
    static constexpr auto Whom = AllOf<CurrentHealth, Alive>().NoneOf<KnockedOut>();
    void Update(GameEntity& p_entity) { p_entity.Set<Alive>(HasHealthLeft(p_entity)); }
};

struct DeathFreezeUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentHealth>();
    void Update(GameEntity& p_entity) {
        // Set from the state each time, so a different value from elsewhere doesn't last on an
        // entity with `CurrentHealth`.
        p_entity.Set<Controls::Frozen>(!p_entity.Is<Alive>() || p_entity.Has<KnockedOut>());
    }
};

struct VictimsRemover : AComponentRemover<GameEntity, Victims> {
    static constexpr auto Whom = AllOf<Victims>().NoneOf<Episodes::InExploration>();
};

struct DisableColliderOnDeath : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentHealth, Physics::Collider>();

    void Update(GameEntity& p_entity) {
        const auto [isTrigger, layer] = p_entity.Get<Physics::Collider>();
        // The collider should be a trigger exactly when no health is left, so equal values mean
        // that it is out of date. Health is asked, not `Alive`: a knocked-out entity already
        // becomes a trigger.
        if (isTrigger == HasHealthLeft(p_entity)) p_entity.Replace<Physics::Collider>({!isTrigger, layer});
    }
};

struct DeadPoseManager : DrovSystem {
    static constexpr auto Whom = AllOf<KnockedOut>();
    // Runs for both changes, so `Update` has to ask which of them happened.
    static constexpr ETrigger When = ETrigger::AddedOrRemoved;

    void Update(GameEntity& p_entity) {
        using namespace Avatars::Animation;
        if (!p_entity.IsEnabled() || !p_entity.Has<AvatarPose>()) return;
        const bool isDown = p_entity.Has<KnockedOut>();
        if (isDown) p_entity.ReplaceIfDifferent<AvatarPose>({EPose::LyingDown});
        p_entity.Set<WantsToStand>(!isDown);
    }
};

struct ImmortalRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Immortal>();

    void Update(GameEntity& p_entity) {
        const uint32_t end = p_entity.Get<Immortal>().EndTick;
        // An `EndTick` of 0 means no end: `Immortal` then stays until other code removes it.
        if (end != 0 && TimeHelpers::Now(Role()) >= end) p_entity.Remove<Immortal>();
    }
};

}

SCHEDULED(Combat::Damages::HealthInitialization)
SCHEDULED(Combat::Damages::KnockedOutAdder)
SCHEDULED(Combat::Damages::KnockedOutRemover)
SCHEDULED(Combat::Damages::AliveAdder)
SCHEDULED(Combat::Damages::AliveRemover)
SCHEDULED(Combat::Damages::DeathFreezeUpdater)
SCHEDULED(Combat::Damages::VictimsRemover)
SCHEDULED(Combat::Damages::DisableColliderOnDeath)
SCHEDULED(Combat::Damages::DeadPoseManager)
SCHEDULED(Combat::Damages::ImmortalRemover)
