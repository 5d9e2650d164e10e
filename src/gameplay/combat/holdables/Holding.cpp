// Taking, dropping and using what a hand holds. The systems stand in the order in which they run, so that one tick is
// enough to exchange items: the old one is dropped before the new one is taken.
#include <algorithm>

#include "core/components/AssetComponents.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/Destruction.h"
#include "core/systems/Scheduled.h"
#include "core/threads/SafeExceptionHandler.h"
#include "data/body/Following.h"
#include "data/body/Players.h"
#include "data/combat/Aiming.h"
#include "data/combat/Attacks.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "data/world/Episodes.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/combat/Fighters.h"
#include "gameplay/common/Reach.h"
#include "net/commands/CommandHandler.h"
#include "replication/authority/LocalPlayer.h"
#include "replication/authority/SyncComponentChecker.h"

namespace Drovix::Holdables {

using namespace Inputs;
using namespace HoldableUtil;
using Networking::Snapshots::Authority;
using Transforms::FollowPosition;
using Transforms::FollowRotation;

/// The item in the player's hands, if this role simulates it.
static GameEntity* SimulatedItemOf(GameContext& p_game, const GameEntity& p_player) {
    GameEntity* item = GetHeldItem(p_game, p_player);
    return item && item->Is<Authority>() ? item : nullptr;
}

/// True for the player's weapons, and for the tools that every player may take. A client must not decide which things
/// the server creates, or how many, and must not take a weapon that it no longer has.
static bool MayAskFor(Contexts& p_role, const GameEntity& p_player, const Text& p_key) {
    using namespace Combat::Weapon;
    if (const auto* inventory = p_player.TryGet<WeaponInventory>())
        for (const auto& [type, weapon] : inventory->Weapons)
            if (weapon.RuntimeKey() == p_key) return true;
    const auto& tools = p_role.config.Unique<WeaponConfigComponent>().ToolTemplates;
    return std::ranges::count(tools, p_key, &ObjectReference::RuntimeKey) > 0;
}

/// The id may come from a client. So this is null unless the item is a tool of that player, or one near it that anybody
/// may take.
static GameEntity* FindGrabbable(Contexts& p_role, uint32_t p_id, const Command& p_command) {
    const GameEntity& player = p_command.Target();
    GameEntity* item = p_role.game.Find<Indices::Id>(p_id);
    if (!item || !player.Is<Authority>()) return nullptr;
    // A new tool gets the component `Holdable` only when its template is loaded.
    const auto* tool = item->TryGet<HoldableToolOwner>();
    if (!tool)
        return item->Has<Holdable>() && !item->Has<HoldableOwner>() && MayTouch(p_command, *item) ? item : nullptr;
    const auto* kind = item->TryGet<Templates::EntityTemplateInstance>();
    if (p_command.Source && kind && !MayAskFor(p_role, player, kind->Id)) return nullptr;
    return tool->OwnerId == player.Get<Id>().Value ? item : nullptr;
}

struct GrabHoldableToolHandler : CommandHandler<GrabHoldableTool, {.NeedCommandTarget = true}> {
    void Handle(const GrabHoldableTool& p_grab, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        const Text& key = p_grab.ToolAssetAddress;
        if (!player.Is<Authority>() || IsEmpty(key) || (p_command.Source && !MayAskFor(Role(), player, key))) return;
        const uint32_t owner = player.Get<Id>().Value;
        const GameEntity* tool = Game().Find<Indices::HoldableToolOfOwner>({owner, *key});
        if (!tool && IsClient()) return;
        CreateCommand<GrabHoldable>(Role(), {(tool ? *tool : CreateTool(owner, key)).Get<Id>().Value}, owner);
    }

private:
    const GameEntity& CreateTool(uint32_t p_owner, const Text& p_key) const {
        GameEntity& tool = Game().CreateEntity();
        tool.Add<Templates::EntityTemplateInstance>({p_key});
        tool.Add<HoldableToolOwner>({p_owner});
        tool.Add<CascadeDestroyed>({p_owner});
        return tool;
    }
};

/// In a match, only players who may fight hold anything. An open map would cover the opening or the results, and a ball
/// from the village would get lost in the valley.
struct KnockedOutOwnerHoldableDropper : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableOwner, Authority>();

    void Update(GameEntity& p_item) {
        const GameEntity* holder = GetHolder(Game(), p_item);
        if (!holder || !holder->Is<Authority>()) return;
        const bool isLeftOut = holder->Is<Episodes::InExploration>() && !m_fighters.Matches(*holder);
        if (holder->Has<Combat::Damages::KnockedOut>() || isLeftOut)
            CreateCommand<DropHoldable>(Role(), {}, holder->Get<Id>().Value);
    }

private:
    const MatcherOf<In::Game> m_fighters = Combat::Weapon::FIGHTERS;
};

/// Drops a tool when the player takes something else. An item that was picked up stays in the hands, and taking
/// something else fails.
struct PreviousToolDropper
    : CommandHandler<GrabHoldable, {.NeedCommandTarget = true, .DestroyBehaviour = EDestroyBehaviour::None}> {
    void Handle(const GrabHoldable& p_grab, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        const GameEntity* held = SimulatedItemOf(Game(), player);
        if (held && held->Is<HoldableTool>() && FindGrabbable(Role(), p_grab.HoldableId, p_command))
            CreateCommand<DropHoldable>(Role(), {}, player.Get<Id>().Value);
    }
};

struct DropHoldableHandler : CommandHandler<DropHoldable, {.NeedCommandTarget = true}> {
    void Handle(const DropHoldable&, const Command& p_command) override {
        if (GameEntity* item = SimulatedItemOf(Game(), p_command.Target())) item->Set<HoldableDropped>(true);
    }
};

struct HoldableOwnerRemover : AComponentRemover<GameEntity, HoldableOwner> {
    static constexpr auto Whom = AllOf<Holdable, HoldableDropped, HoldableOwner, Authority>();
};

struct HoldableFollowRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Holdable, HoldableDropped, Authority>().AnyOf<FollowPosition, FollowRotation>();

    void Update(GameEntity& p_item) {
        p_item.TryRemove<FollowPosition>();
        p_item.TryRemove<FollowRotation>();
    }
};

struct HoldableDroppedUnset : AComponentRemover<GameEntity, HoldableDropped> {
    static constexpr auto Whom = AllOf<Holdable, HoldableDropped, Authority>();
};

struct GrabHandler : CommandHandler<GrabHoldable, {.NeedCommandTarget = true}> {
    void Handle(const GrabHoldable& p_grab, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        GameEntity* item = FindGrabbable(Role(), p_grab.HoldableId, p_command);
        if (item && item->Is<Authority>() && !item->Has<HoldableOwner>() && !GetHeldItem(Game(), player) &&
            MayHold(player, *item))
            item->Add<HoldableOwner>({player.Get<Id>().Value});
    }

private:
    /// A changed client could take its weapon again in each tick in which the server drops it, and shoot in the
    /// village.
    bool MayHold(const GameEntity& p_player, const GameEntity& p_item) const {
        const bool isWeapon = p_item.Has<Combat::Weapon::WeaponRange>() || p_item.Has<Combat::Weapon::WeaponMelee>();
        return !isWeapon || !p_player.Is<Players::Player>() || m_fighters.Matches(p_player);
    }

    const MatcherOf<In::Game> m_fighters = Combat::Weapon::FIGHTERS;
};

struct HoldableFocusOnlyManager : DrovSystem {
    static constexpr auto Whom = AllOf<Holdable, HoldableOwner, Authority>().NoneOf<HoldableInFocus>();
    void Update(GameEntity& p_item) {
        p_item.Set<HoldableInFocus>(p_item.Get<Holdable>().FocusBehaviour == EHoldableFocusBehaviour::FocusOnly);
    }
};

struct ToggleHoldableFocusHandler : CommandHandler<ToggleHoldableFocus, {.NeedCommandTarget = true}> {
    void Handle(const ToggleHoldableFocus&, const Command& p_command) override {
        GameEntity* item = SimulatedItemOf(Game(), p_command.Target());
        if (item && p_command.Target().Is<Authority>()) item->Set<HoldableInFocus>(!item->Is<HoldableInFocus>());
    }
};

struct HoldableInFocusRemover : AComponentRemover<GameEntity, HoldableInFocus> {
    static constexpr auto Whom = AllOf<Holdable, HoldableInFocus, Authority>().NoneOf<HoldableOwner>();
};

struct HoldableFollower : DrovSystem {
    static constexpr auto Whom = AllOf<Holdable, HoldableOwner, Authority>();

    void Update(GameEntity& p_item) {
        Follow<FollowPosition>(p_item);
        Follow<FollowRotation>(p_item);
    }

private:
    template <class TFollow>
    static void Follow(GameEntity& p_item) {
        TFollow wanted;
        wanted.IdToFollow = p_item.Get<HoldableOwner>().OwnerId;
        if (!p_item.Has<TFollow>() || p_item.Get<TFollow>().IdToFollow != wanted.IdToFollow) p_item.Replace(wanted);
    }
};

struct OrphansHoldableDropper : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableOwner, Holdable>();
    void Update(GameEntity& p_item) {
        if (!GetHolder(Game(), p_item)) p_item.Set<HoldableDropped>(true);
    }
};

/// The server never hears that a player who has lost the connection lets go of the button. The weapon would fire by
/// itself, or the radio would send.
struct AbsentHolderDropper : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, Networking::NetworkClientRef>();
    static constexpr ETrigger When = ETrigger::Removed;
    void Update(GameEntity& p_player) {
        if (p_player.IsEnabled()) CreateCommand<DropHoldable>(Role(), {}, p_player.Get<Id>().Value);
    }
};

/// A tool whose template can't be loaded could never be dropped, so it is destroyed. The loader is gone then, and has
/// logged the reason.
struct UnloadableToolDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableToolOwner, Templates::EntityTemplateLoading>();
    void Update(GameEntity& p_tool) {
        if (!Game().Find<Indices::Id>(p_tool.Get<Templates::EntityTemplateLoading>().LoaderEntity))
            p_tool.Set<Destroyed>(true);
    }
};

/// Snapshots leave out the places of held items. So a client gives them the place of their holder.
struct HeldItemPlacer : DrovSystem {
    static constexpr auto Whom = AllOf<Networking::Networked, HoldableOwner>();

    bool IsReady() const { return Game().Is<Networking::Snapshots::SnapshotApplied>(); }
    void Update(GameEntity& p_item) {
        const auto* predicted = p_item.TryGet<Networking::Snapshots::Predicted>();
        const GameEntity* holder = GetHolder(Game(), p_item);
        if (!holder || (predicted && predicted->PlayerId == Networking::Snapshots::LocalPlayerId(Game()))) return;
        const Networking::Snapshots::SyncComponentChecker::Suspension unchecked;
        try {
            Copy<Transforms::Position>(*holder, p_item);
            Copy<Transforms::Rotation>(*holder, p_item);
            Copy<InterpolatePosition>(*holder, p_item);
            Copy<InterpolateRotation>(*holder, p_item);
        } catch (...) {
            // When a listener of one item throws, the others must still get their places.
            SafeExceptionHandler::Add(std::current_exception());
        }
    }

private:
    template <class T>
    static void Copy(const GameEntity& p_from, GameEntity& p_to) {
        if (!p_from.Has<T>())
            p_to.TryRemove<T>();
        else if (!p_to.Has<T>() || &p_to.Get<T>() != &p_from.Get<T>())
            p_to.Put(p_from.Share<T>());
    }
};

/// The holder predicts its items. They are checked in every tick, because they get new owners.
struct HoldablesPredictionFilter : DrovSystem {
    static constexpr auto Whom = AllOf<Holdable>();
    void Update(GameEntity& p_item) {
        const auto* tool = p_item.TryGet<HoldableToolOwner>();
        const uint32_t owner = tool ? tool->OwnerId : p_item.GetOrDefault<HoldableOwner>().OwnerId;
        if (owner != 0)
            p_item.ReplaceIfDifferent<Networking::Snapshots::Predicted>({owner});
        else
            p_item.TryRemove<Networking::Snapshots::Predicted>();
    }
};

}

SCHEDULED(Holdables::GrabHoldableToolHandler)
SCHEDULED(Holdables::KnockedOutOwnerHoldableDropper)
SCHEDULED(Holdables::PreviousToolDropper)
SCHEDULED(Holdables::DropHoldableHandler)
SCHEDULED(Holdables::HoldableOwnerRemover)
SCHEDULED(Holdables::HoldableFollowRemover)
SCHEDULED(Holdables::HoldableDroppedUnset)
SCHEDULED(Holdables::GrabHandler)
SCHEDULED(Holdables::HoldableFocusOnlyManager)
SCHEDULED(Holdables::ToggleHoldableFocusHandler)
SCHEDULED(Holdables::HoldableInFocusRemover)
SCHEDULED(Holdables::HoldableFollower)
SCHEDULED(Holdables::OrphansHoldableDropper)
SCHEDULED(Holdables::AbsentHolderDropper)
SCHEDULED(Holdables::UnloadableToolDestroyer)
SCHEDULED(Holdables::HeldItemPlacer)
SCHEDULED(Holdables::HoldablesPredictionFilter)
