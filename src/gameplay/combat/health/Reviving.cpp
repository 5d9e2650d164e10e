// A revival is a timer on the server. It runs as long as the reviver's commands keep coming.
#include "backend/users/UserDBUtil.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Geometry.h"
#include "core/systems/Scheduled.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/combat/CombatConfig.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/common/Reach.h"
#include "net/commands/CommandHandler.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Combat::Revive {

using namespace Damages;
using Players::Player;

/// A player holds one friend at a time: the one of the last input.
static bool Holds(const GameEntity& p_reviver, const GameEntity& p_timer) {
    // An entity that has turned to another friend carries the id of the new timer, and so no
    // longer holds the old one.
    return p_reviver.GetOrDefault<Reviving>().TimerId == p_timer.Get<Id>().Value;
}

// The one way to end a revival, finished or not. If the reviver has moved on from timer 7 to timer
// 9, ending 7 must leave its `Reviving` alone, hence the check with `Holds`. `Destroyed` keeps
// `ReviveCanceller` and `ReviveApplier` from handling the timer again.
static void EndRevival(GameContext& p_game, GameEntity& p_timer) {
    const auto [reviverId, targetId] = p_timer.Get<ReviveTimer>();
    GameEntity *reviver = p_game.Find<Indices::Id>(reviverId), *target = p_game.Find<Indices::Id>(targetId);
    if (reviver && Holds(*reviver, p_timer)) reviver->Remove<Reviving>();
    if (target) target->TryRemove<BeingRevived>();
    p_timer.Set<Destroyed>(true);
}

static GameEntity* FindTimer(GameContext& p_game, uint32_t p_id) {
    GameEntity* timer = p_game.Find<Indices::Id>(p_id);
    // A stored id may be out of date, so the entity found must really be a revive timer.
    return timer && timer->Has<ReviveTimer>() ? timer : nullptr;
}

namespace Inputs {

struct ReviveHandler : CommandHandler<Revive, {.NeedCommandTarget = true}> {
    void Handle(const Revive& p_revive, const Command& p_command) override {
        GameEntity& reviver = p_command.Target();
        GameEntity* target = Game().Find<Indices::Id>(p_revive.TargetId);
        if (!target) return JDebug::LogError(Format("Target Entity [%u] not found.", p_revive.TargetId));
        // A knocked-out player can't revive anybody, and would only take the place of a player who can.
        if (reviver.Is<Controls::Frozen>()) return;
        // Only players can be revived: a destroyed core is also knocked out for a while, and would be repaired at once.
        if (!target->Is<Player>() || !target->Has<KnockedOut>()) return;
        if (!CombatUtility::AreOfOneFaction(reviver, *target)) return;

        // Asked for each input, not only the first. A reviver who may no longer touch the target
        // stops refreshing the revival, and `ReviveCanceller` ends it.
        if (!MayTouch(p_command, *target)) return;
        // The first input creates the timer; later ones only find it, so its duration stays as it
        // was at the start.
        const GameEntity* timer = target->Has<BeingRevived>() ? Running(reviver, *target) : Start(reviver, *target);
        // A second player can't join or take over a running revival: the timer belongs to the one
        // who started it.
        if (!timer || timer->Get<ReviveTimer>().ReviverId != reviver.Get<Id>().Value) return;
        target->Replace<BeingRevived>({timer->Get<Id>().Value, TimeHelpers::Now(Role())});
        // This tick is what `ReviveCanceller` measures against. Writing a new timer id here also
        // lets go of the previous friend, whose timer then fails `Holds`.
        reviver.Replace<Reviving>({timer->Get<Id>().Value, TimeHelpers::Now(Role())});
    }

private:
    const GameEntity* Running(GameEntity& p_reviver, GameEntity& p_target) const {
        if (const GameEntity* timer = FindTimer(Game(), p_target.Get<BeingRevived>().TimerId)) return timer;
        JDebug::LogError("Wrong or missing revive timer entity");
        // Clears the dead link, so that the next input can start a new revival. Otherwise each
        // input would end here again.
        p_target.Remove<BeingRevived>();
        p_reviver.TryRemove<Reviving>();
        return nullptr;
    }

    const GameEntity* Start(const GameEntity& p_reviver, const GameEntity& p_target) const {
        if (!p_reviver.Has<ReviverInfo>()) return nullptr;
        GameEntity& timer = Game().CreateEntity();
        timer.Add<ReviveTimer>({p_reviver.Get<Id>().Value, p_target.Get<Id>().Value});
        // `Start` only creates the timer. `Handle` links it to both players afterwards, in the
        // same way as for a running one.
        timer.Add<Times::Timer>({TimeHelpers::Now(Role()), DurationFor(p_reviver.Get<ReviverInfo>(), p_target)});
        return &timer;
    }

    /// From 1 to 100, and the same for a whole knock-out. If each start of a revival rolled again, it would be best to
    /// tap the key and never to hold it.
    static int32_t RollFor(const GameEntity& p_target) {
        constexpr uint32_t SCATTER = 2654435761;  // spreads neighbouring numbers evenly
        // The product wraps at 32 bits, and its upper 16 bits give the roll. Id and start tick
        // with a sum of 1 give 40503, so 4; a sum of 2 gives 15470, so 71. Both inputs stay the
        // same during a knock-out, and so does the roll.
        return ((p_target.Get<Id>().Value + p_target.Get<KnockedOut>().StartTick) * SCATTER >> 16) % 100 + 1;
    }

    Times::Duration DurationFor(const ReviverInfo& p_reviver, const GameEntity& p_target) const {
        const bool isInstant = RollFor(p_target) >= 100 - p_reviver.InstantReviveChance;
        // An empty duration still makes a timer, so an instant revival also goes through
        // `ReviveApplier`.
        if (isInstant || !p_target.Has<ReviveDuration>()) return {};
        const Times::Duration usual = p_target.Get<ReviveDuration>().Value;
        // A speed of 2 halves the usual duration, and 0.5 doubles it. A speed of 0 means no
        // change, and must not get into the division.
        return MathExtension::Approximately(p_reviver.ReviveSpeed, 0) ? usual : usual * (1 / p_reviver.ReviveSpeed);
    }
};

}

struct ReviveCanceller : DrovSystem {
    /// Inputs get lost, and a busy computer or phone sends none for up to 270 ms. With a shorter limit, its player held
    /// the button in vain: the revival began again and again.
    static constexpr uint32_t MAX_TICKS_WITHOUT_INPUT = 10;
    static constexpr auto Whom = AllOf<ReviveTimer>().NoneOf<Destroyed>();

    void Update(GameEntity& p_timer) {
        const GameEntity* reviver = Game().Find<Indices::Id>(p_timer.Get<ReviveTimer>().ReviverId);
        const GameEntity* target = Game().Find<Indices::Id>(p_timer.Get<ReviveTimer>().TargetId);
        // The order matters: the pointers are tested before use, and `Holds` before `Reviving` is
        // read. A knocked-out target is still `Alive`, so the revival ends here only when its
        // knock-out has turned into death. With the last input at tick 200, it goes on at tick 210
        // and ends at 211.
        const bool goesOn =
            reviver && reviver->Is<Alive>() && !reviver->Is<Controls::Frozen>() && target && target->Is<Alive>() &&
            Holds(*reviver, p_timer) &&
            TimeHelpers::Now(Role()) - reviver->Get<Reviving>().LastInputTick <= MAX_TICKS_WITHOUT_INPUT;
        if (!goesOn) EndRevival(Game(), p_timer);
    }
};

struct DamageTakenReviveCanceller
    : CommandHandler<Damage, {.IncludeDestroyed = true, .DestroyBehaviour = EDestroyBehaviour::None}> {
    void Handle(const Damage& p_damage, const Command&) override {
        // The damaged entity is looked up as a reviver. Damage to the one being revived doesn't
        // end the revival here.
        const GameEntity* reviver = Game().Find<Indices::Id>(p_damage.TargetId);
        if (!reviver || !reviver->Has<Reviving>()) return;
        if (GameEntity* timer = FindTimer(Game(), reviver->Get<Reviving>().TimerId)) EndRevival(Game(), *timer);
    }
};

struct ReviveApplier : DrovSystem {
    // A timer that was cancelled first is left out by `Destroyed`, even if it has finished as
    // well.
    static constexpr auto Whom = AllOf<ReviveTimer, Times::TimerFinished>().NoneOf<Destroyed>();

    void Update(GameEntity& p_timer) {
        GameEntity* reviver = Game().Find<Indices::Id>(p_timer.Get<ReviveTimer>().ReviverId);
        GameEntity* target = Game().Find<Indices::Id>(p_timer.Get<ReviveTimer>().TargetId);
        // Comes before the checks, so that the links and the timer are gone even when no health is
        // given.
        EndRevival(Game(), p_timer);
        if (!reviver || !target || !target->Has<Health>()) return;
        // The target may have respawned meanwhile, and must not lose health by the revival.
        if (target->GetOrDefault<CurrentHealth>().Value > 0) return;

        // Nothing else is needed to get the target up: `KnockedOutRemover` reacts to health above
        // 0. A share of 0.5 of 200 gives 100.
        target->Replace<CurrentHealth>({ShareOfHealth(*reviver, *target) * target->Get<Health>().Value});
        reviver->Replace<RevivedCount>({static_cast<uint8_t>(reviver->GetOrDefault<RevivedCount>().Value + 1)});
        if (target->Is<Player>()) Announce(*target);
    }

private:
    static float ShareOfHealth(const GameEntity& p_reviver, const GameEntity& p_target) {
        const float byReviver = p_reviver.GetOrDefault<ReviverInfo>().HealthRestorationOverride;
        const auto* own = p_target.TryGet<ReviveHealthRestoration>();
        // A target without its own factor gets the reviver's share, or full health if that isn't
        // above 0. Otherwise the larger one counts: 0.3 from the reviver and 0.5 of its own give
        // 0.5.
        if (!own) return byReviver > 0 ? byReviver : 1;
        return std::max(byReviver, own->HealthFactor);
    }

    void Announce(const GameEntity& p_player) const {
        const auto* faction = p_player.TryGet<Factions::FactionRef>();
        const auto* reference = p_player.TryGet<Users::UserRef>();
        const auto* user = reference ? DB::UserDBUtil::Find(DB(), View(reference->UserID)) : nullptr;
        // Without a faction or a user record there is nobody to tell or no name to show. The
        // revival itself is already done.
        if (!faction || !user) return;
        const Networking::ClientFilters& filters = Role().State<Networking::ClientFilters>();
        const Networking::ClientIds inMatch = filters.GetClientsInExploration();
        Networking::ClientIds friends = filters.GetClientsInFaction(faction->FactionId);
        // Keeps only those of the faction who are in the match. Unlike a knock-out, a revival
        // isn't announced to the enemies.
        std::erase_if(friends, [&](uint16_t p_client) { return std::ranges::count(inMatch, p_client) == 0; });
        NotificationsUtil::CreateServerNotification(
            Role(),
            {Config().Unique<CombatConfigComponent>().RevivedNotification,
             Config().Unique<Drovix::UI::Notifications::NotificationConfigComponent>().ServerDefaultColor,
             {"PLAYER_NAME", user->DisplayName}},
            friends);
    }
};

// The count lasts for one stay in exploration, and starts from the default in the next.
struct RevivedCountRemover : AComponentRemover<GameEntity, RevivedCount> {
    static constexpr auto Whom = AllOf<RevivedCount>().NoneOf<Episodes::InExploration>();
};

}

SCHEDULED(Combat::Revive::Inputs::ReviveHandler)
SCHEDULED(Combat::Revive::ReviveCanceller)
SCHEDULED(Combat::Revive::DamageTakenReviveCanceller)
SCHEDULED(Combat::Revive::ReviveApplier)
SCHEDULED(Combat::Revive::RevivedCountRemover)
