// A player is slower while it crouches, revives or aims.
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/combat/Holdables.h"
#include "data/combat/Revive.h"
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
        const auto* pose = p_player.TryGet<Avatars::Animation::AvatarPose>();
        SetActive(Role(), {EModifierOrigin::Crouch, id, id}, p_player.Get<CrouchSpeedModifier>().Modifier,
                  pose && pose->Current == Avatars::Animation::EPose::Crouch);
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

struct HoldableInFocusSpeedModifierApplier : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableInFocusSpeedModifier, Holdables::HoldableToolOwner>();
    void Update(GameEntity& p_tool) {
        const uint32_t owner = p_tool.Get<Holdables::HoldableToolOwner>().OwnerId;
        SetActive(Role(), {EModifierOrigin::HoldableInFocus, p_tool.Get<Id>().Value, owner},
                  p_tool.Get<HoldableInFocusSpeedModifier>().Modifier,
                  p_tool.Has<Holdables::HoldableOwner>() && p_tool.Is<Holdables::HoldableInFocus>() &&
                      p_tool.Is<Authority>());
    }
};

}

SCHEDULED(Transforms::CrouchSpeedModifierApplier)
SCHEDULED(Transforms::ReviveMoveSpeedModifierApplier)
SCHEDULED(Transforms::HoldableInFocusSpeedModifierApplier)
