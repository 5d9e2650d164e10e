// To take a picture of itself, a player turns round, and then sees itself from the front. So the stick must work the
// other way round.
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/combat/Holdables.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Holdables {

using Networking::Snapshots::Authority;

/// False for a player that this role doesn't simulate.
static bool TurnRound(Contexts& p_role, uint32_t p_playerId) {
    const GameEntity* player = p_role.game.Find<Indices::Id>(p_playerId);
    // The callers set or clear their flag only when this succeeds. After a false result the camera
    // still matches their Whom, so they try again.
    if (!player || !player->Is<Authority>()) return false;
    // A half turn is its own inverse (180 + 180 = 360), so the same command turns the player away
    // and back.
    CreateCommand<Transforms::Rotate>(p_role, {Quaternion::FromAxisAngle(UP, 180), ESpace::World}, p_playerId);
    return true;
}

struct PolaroidReverseHandler : CommandHandler<Inputs::PolaroidReverse, {.NeedCommandTarget = true}> {
    void Handle(const Inputs::PolaroidReverse&, const Command& p_command) override {
        GameEntity* held = HoldableUtil::GetHeldItem(Game(), p_command.Target());
        // This flips just the flag. The systems below react to it, and an empty hand or another
        // item is ignored.
        if (held && held->Has<Polaroid>()) held->Set<PolaroidInReverse>(!held->Is<PolaroidInReverse>());
    }
};

struct PolaroidReversedControls : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, Controls::MovedByJoystick, Controls::MovedBySwipe, Authority>();

    void Update(GameEntity& p_player) {
        using namespace Controls;
        const GameEntity* held = HoldableUtil::GetHeldItem(Game(), p_player);
        const bool isReversed = held && held->Is<PolaroidInReverse>();
        if (p_player.Get<MovedByJoystick>().InvertForward != isReversed)
            p_player.Change<MovedByJoystick>(
                [&](MovedByJoystick& p_stick) { p_stick.InvertForward = p_stick.InvertSide = isReversed; });

        // The presence of BlockSwipeRotate records which state was applied last, so the code below
        // runs once per change and not in each tick.
        if (isReversed == p_player.Has<BlockSwipeRotate>()) return;
        if (!isReversed) return p_player.Remove<BlockSwipeRotate>();
        p_player.Add<BlockSwipeRotate>({.LockHorizontal = false, .LockVertical = true});
        // With the vertical swipe locked, a tilt couldn't be swiped away any more, so only the yaw
        // is kept: angles of (30, 90, 0) become (0, 90, 0).
        const float yaw = p_player.Get<Transforms::Rotation>().Value.EulerAngles().Y;
        p_player.Replace<Transforms::Rotation>({Quaternion::FromAxisAngle(UP, yaw)});
    }
};

struct PolaroidReverseRotationApplier : DrovSystem {
    static constexpr auto Whom = AllOf<PolaroidInReverse, HoldableOwner>().NoneOf<PolaroidReverseRotationApplied>();

    void Update(GameEntity& p_camera) {
        if (TurnRound(Role(), p_camera.Get<HoldableOwner>().OwnerId))
            p_camera.Set<PolaroidReverseRotationApplied>(true);
    }
};

struct PolaroidReverseRotationReseter : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableToolOwner, PolaroidReverseRotationApplied>();

    void Update(GameEntity& p_camera) {
        // Leaving the hand ends the effect too, and then HoldableOwner is gone, so the turn back
        // goes to HoldableToolOwner. If PolaroidInReverse is still set when the camera is held
        // again, PolaroidReverseRotationApplier turns the player anew.
        if (p_camera.Is<PolaroidInReverse>() && p_camera.Has<HoldableOwner>()) return;
        if (TurnRound(Role(), p_camera.Get<HoldableToolOwner>().OwnerId))
            p_camera.Set<PolaroidReverseRotationApplied>(false);
    }
};

}

SCHEDULED(Holdables::PolaroidReverseHandler)
SCHEDULED(Holdables::PolaroidReversedControls)
SCHEDULED(Holdables::PolaroidReverseRotationApplier)
SCHEDULED(Holdables::PolaroidReverseRotationReseter)
