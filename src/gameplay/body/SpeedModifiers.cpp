// A player is slower while it crouches, revives or aims.
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "data/combat/Revive.h"
#include "data/meta/CardEffects.h"
#include "gameplay/body/ControlsUtility.h"

namespace Drovix::Transforms {

using Controls::ControlsUtility::SetActive;
using Modifiers::EModifierOrigin;
using Networking::Snapshots::Authority;

struct CrouchSpeedModifierApplier : DrovSystem {
    static constexpr auto Whom =
        AllOf<CrouchSpeedModifier, Authority>().AnyOf<Controls::MovedByJoystick, Controls::MovedBySwipe>();
    void Update(GameEntity& p_player) {
        const uint32_t id = p_player.Get<Id>().Value;
        using namespace Avatars::Animation;
        SetActive(Role(), {EModifierOrigin::Crouch, id, id}, p_player.Get<CrouchSpeedModifier>().Modifier,
                  p_player.GetOrDefault<AvatarPose>().Current == EPose::Crouch);
    }
};

struct ReviveMoveSpeedModifierApplier : DrovSystem {
    static constexpr auto Whom = AllOf<ReviveMoveSpeedModifier, Authority>();
    void Update(GameEntity& p_player) {
        const uint32_t id = p_player.Get<Id>().Value;
        SetActive(Role(), {EModifierOrigin::Revive, id, id}, p_player.Get<ReviveMoveSpeedModifier>().Modifier,
                  p_player.Has<Combat::Revive::Reviving>());
    }
};

/// A player aims by an input, and a changed client could fire without it. So the shots of a quick weapon count as well.
static bool IsFiring(const GameEntity& p_tool) {
    constexpr float LONGEST_PAUSE = 0.2f;  // seconds between two shots
    const auto* pause = p_tool.TryGet<Combat::Weapon::WeaponAttackFrequency>();
    return pause && pause->Value < LONGEST_PAUSE && p_tool.Is<Combat::Weapon::WeaponInCooldown>();
}

struct HoldableInFocusSpeedModifierApplier : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableInFocusSpeedModifier, Holdables::HoldableToolOwner>();
    void Update(GameEntity& p_tool) {
        const uint32_t owner = p_tool.Get<Holdables::HoldableToolOwner>().OwnerId;
        SetActive(Role(), {EModifierOrigin::HoldableInFocus, p_tool.Get<Id>().Value, owner},
                  p_tool.Get<HoldableInFocusSpeedModifier>().Modifier,
                  p_tool.Has<Holdables::HoldableOwner>() && p_tool.Is<Authority>() &&
                      (p_tool.Is<Holdables::HoldableInFocus>() || IsFiring(p_tool)));
    }
};

static void Divide(Controls::MovedByJoystick& p_speeds, float p_factor) {
    for (float* speed : {&p_speeds.ForwardSpeed, &p_speeds.BackwardSpeed, &p_speeds.SideSpeed}) *speed /= p_factor;
}
static void Divide(Controls::MovedBySwipe& p_speeds, float p_factor) {
    p_speeds.RotationSpeeds = p_speeds.RotationSpeeds / p_factor;
}

/// A snapshot may bring a speed that is already reduced, together with the cause. The client's own modifier for that
/// cause must not start from this speed: it would slow the player down twice, and would later restore the reduced speed
/// as the normal one.
template <class TSpeeds, class TEffect>
struct UnmodifiedSpeedsKeeper : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer, TSpeeds, Authority>();

    void Update(GameEntity& p_player) {
        std::optional<float> factor;
        for (const ModifiersEntity& modifier :
             Modifiers().template Find<Indices::ModifierTargetId>(p_player.Get<Id>().Value)) {
            if (!modifier.Has<TEffect>()) continue;
            if (modifier.Has<Modifiers::ModifierOrder>()) return;
            factor = factor.value_or(1) * modifier.Get<TEffect>().Value;
        }
        if (!factor)
            m_unmodified = p_player.Share<TSpeeds>();
        else if (m_unmodified)
            p_player.Put(m_unmodified);
        else if (*factor > 0)  // the player was already slow when this client connected
            p_player.Change<TSpeeds>([&](TSpeeds& p_speeds) { Divide(p_speeds, *factor); });
    }

private:
    Shared<TSpeeds> m_unmodified;
};

struct MoveSpeedsKeeper : UnmodifiedSpeedsKeeper<Controls::MovedByJoystick, Cards::Effects::MoveSpeedModifier> {};
struct RotationSpeedsKeeper : UnmodifiedSpeedsKeeper<Controls::MovedBySwipe, Cards::Effects::RotationSpeedModifier> {};

}

SCHEDULED(Transforms::MoveSpeedsKeeper)
SCHEDULED(Transforms::RotationSpeedsKeeper)
SCHEDULED(Transforms::CrouchSpeedModifierApplier)
SCHEDULED(Transforms::ReviveMoveSpeedModifierApplier)
SCHEDULED(Transforms::HoldableInFocusSpeedModifierApplier)
