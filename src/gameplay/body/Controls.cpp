// The effects of stick, swipe and jump on a player. They are the same on the client, as a prediction, and on the
// server. So the client also uses the rounded values of stick and swipe that the server will read.
#include "data/body/Controls.h"

#include <algorithm>
#include <cmath>

#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/Destruction.h"
#include "core/systems/Scheduled.h"
#include "core/types/Quantizers.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/net/MovementForms.h"
#include "gameplay/body/ControlsUtility.h"
#include "gameplay/body/TransformsUtil.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Controls {

using namespace Networking::Quantizers;
using Modifiers::ModifierHelpers::SetUnmodified;
using Networking::Snapshots::Authority;

/// A client chooses its settings only within the limits of its player's template, and never its curve.
struct MovedByJoystickHandler : CommandHandler<MovedByJoystick, {.NeedCommandTarget = true}> {
    void Handle(const MovedByJoystick& p_wanted, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        // The command can change joystick settings but not hand them out: a target without
        // MovedByJoystick stays without.
        if (!player.Has<MovedByJoystick>()) return;
        // The limits come from the template and not from the present settings. A player who has
        // asked for a lower speed can therefore go back up to the limit later. A refused request
        // leaves the present settings as they are.
        if (auto settings = ControlsUtility::Allowed(player, p_wanted))
            SetUnmodified(Role(), player, std::move(*settings));
    }
};

struct MovedBySwipeHandler : CommandHandler<MovedBySwipe, {.NeedCommandTarget = true}> {
    void Handle(const MovedBySwipe& p_wanted, const Command& p_command) override {
        // Unlike the joystick settings, these are checked against fixed numbers, so the player's
        // template doesn't need to be loaded.
        if (const auto settings = ControlsUtility::Allowed(p_wanted))
            SetUnmodified(Role(), p_command.Target(), *settings);
    }
};

struct JoystickPositionHandler : CommandHandler<JoystickPosition, {.NeedCommandTarget = true}> {
    void Handle(const JoystickPosition& p_stick, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        const auto* settings = player.TryGet<MovedByJoystick>();
        const Vector2 stick = Vector2LowPrecisionSerializer::AsRead(p_stick.Joystick, MAX_STICK);
        const float length = stick.Length();
        // The test for zero also protects the two divisions below: the length, and the sum of both
        // absolute values, are zero for a stick at rest. It uses the rounded stick, so a push that
        // rounds to zero counts as none.
        if (!settings || player.Is<Frozen>() || length == 0) return;

        const float side = settings->InvertSide ? -stick.X : stick.X;
        const float forward = settings->InvertForward ? -stick.Y : stick.Y;
        // The wire limits each axis separately. Without this line, a manipulated client would be 41 % faster on a
        // diagonal.
        const float magnitude = std::min(length, 1.f);
        const float factor = settings->Curve ? settings->Curve->Evaluate(magnitude) : magnitude;
        // The speed is blended by the share of the forward axis. With a side of 0.3 and a forward
        // of 0.6, the share is 0.6 / 0.9, so a side speed of 3 and a forward speed of 6 give 5.
        // When forward is 0, the backward speed is chosen, but its share is 0 too.
        const float speed = Lerp(settings->SideSpeed, forward > 0 ? settings->ForwardSpeed : settings->BackwardSpeed,
                                 std::abs(forward) / (std::abs(side) + std::abs(forward)));
        // This is a distance for one tick, not a speed. Dividing by the length leaves the bare
        // direction, so that the strength of the push counts once, through the factor. Without a
        // curve, a stick at (0, 0.5), a speed of 6 and a tick of 0.05 s give 0.15 forward.
        const Vector3 way = Vector3{side, 0, forward} / length * (Game().Unique<Times::Time>().Dt * speed * factor);
        // The jump flag is carried over, because JumpHandler may have set it before. The distance
        // is replaced and not added, so a second stick command in the same tick doesn't double the
        // way.
        player.Replace<PlayerControllerMovement>({way, player.GetOrDefault<PlayerControllerMovement>().IsJumping});
    }
};

struct JumpHandler : CommandHandler<Jump, {.NeedCommandTarget = true}> {
    void Handle(const Jump&, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        // Keeps the distance that the stick has set, as JoystickPositionHandler keeps the jump, so
        // the two commands may come in either order. The grounded flag is the one that
        // PlayerControllerMovedHandler stored last.
        if (player.Is<PlayerControllerGrounded>() && !player.Is<Frozen>())
            player.Replace<PlayerControllerMovement>({player.GetOrDefault<PlayerControllerMovement>().Movement, true});
    }
};

// Takes the flag away again, and SwippingUpdater sets it for a new swipe of the user. Both ask for
// Authority, so a flag that is set there can also be removed here.
struct SwippingCleaner : AComponentRemover<GameEntity, Swipping> {
    static constexpr auto Whom = AllOf<Swipping, Authority>();
};

// SwipeHandler works on the same Swipe commands, so this handler must leave them alive.
struct SwippingUpdater
    : CommandHandler<Swipe, {.NeedCommandTarget = true, .DestroyBehaviour = EDestroyBehaviour::None}> {
    void Handle(const Swipe& p_swipe, const Command& p_command) override {
        if (p_swipe.UserCreated && p_command.Target().Is<Authority>()) p_command.Target().Set<Swipping>(true);
    }
};

/// The body turns, the head nods.
struct SwipeHandler : CommandHandler<Swipe, {.NeedCommandTarget = true}> {
    void Handle(const Swipe& p_swipe, const Command& p_command) override {
        using namespace Transforms;
        const Vector2 swipe = Vector2MidPrecisionSerializer::AsRead(p_swipe.Values, MAX_SWIPE);
        const auto turn = ControlsUtility::TryGetSwipeRotations(p_command.Target(), swipe);
        if (!turn) return;
        const uint32_t player = p_command.Target().Get<Id>().Value;
        // The yaw turns around the world's up axis, which keeps the body upright.
        CreateCommand<Rotate>(Role(), {Quaternion::FromAxisAngle(UP, turn->Yaw), ESpace::World}, player);

        // The turn of the body is already on its way here, so a player without a head still turns
        // and merely doesn't nod.
        const GameEntity* head = Game().Find<Indices::PlayerHead>(player);
        if (!head || !head->Has<Rotation>()) return;
        // The limit below compares absolute values, so the angle must be signed around zero: a
        // head that looks up by 10 degrees has to count as -10 and not as 350.
        const float pitch = TransformsUtil::ClampAngle180(head->Get<Rotation>().Value.EulerAngles().X);
        // A nod beyond the limit is dropped as a whole, not shortened. If MAX_PITCH were 80, a
        // head at 78 would ignore a turn of 5. A head at 85 would accept -3, because 82 is nearer
        // to the limit, but refuse +3.
        const float next = pitch + turn->Pitch;
        // A turn back towards the limit is always allowed, because two swipes in one tick can leave the head beyond it.
        if (std::abs(next) > MAX_PITCH && std::abs(next) >= std::abs(pitch)) return;
        CreateCommand<Rotate>(Role(), {Quaternion::FromAxisAngle(RIGHT, turn->Pitch), ESpace::Self},
                              head->Get<Id>().Value);
    }
};

struct PlayerControllerMovedHandler : CommandHandler<PlayerControllerMoved, {.NeedCommandTarget = true}> {
    void Handle(const PlayerControllerMoved& p_moved, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        player.Replace<Transforms::Position>({p_moved.Position});
        // Clears the distance and the jump once the move is done. JoystickPositionHandler returns
        // early for a stick at rest and doesn't reset them, so without this line the player would
        // keep the last step.
        player.Replace<PlayerControllerMovement>({});
        player.Set<PlayerControllerGrounded>(p_moved.IsGrounded);
        player.Replace<PlayerControllerVelocity>({p_moved.Velocity});
    }
};

}

SCHEDULED(Controls::MovedByJoystickHandler)
SCHEDULED(Controls::MovedBySwipeHandler)
SCHEDULED(Controls::JoystickPositionHandler)
SCHEDULED(Controls::JumpHandler)
SCHEDULED(Controls::SwippingCleaner)
SCHEDULED(Controls::SwippingUpdater)
SCHEDULED(Controls::SwipeHandler)
SCHEDULED(Controls::PlayerControllerMovedHandler)
