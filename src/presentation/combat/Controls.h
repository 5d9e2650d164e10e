// Functions that the screens of combat share.
#pragma once
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Label.h"
#include "net/inputs/InputService.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/widgets/Buttons.h"

namespace Drovix::CombatViews {

using Drovix::UI::DrovButtonBase;
using Drovix::UI::DrovButtonToggle;
using Engine::CanvasGroup;
using Engine::Image;
using Engine::Label;
using Engine::RectTransform;
using Engine::RunningTween;
using Engine::Tween;

/// Listens to an event of one of the view's own parts. The event counts only while the view is linked.
template <std::derived_from<Views::AObjectView> TView>
void Listen(JAction<>& p_event, TView* p_view, void (TView::*p_handler)()) {
    p_event.Always([p_view, p_handler] {
        if (p_view->IsLinked()) (p_view->*p_handler)();
    });
}

/// Asks for an attack. A weapon that fires when its button is let go must be drawn first, and a short tap, or a button
/// that needs no aiming, hasn't done that.
inline void RequestAttack(Contexts& p_client, const GameEntity* p_weapon) {
    using namespace Combat::Weapon;
    if (p_weapon && Combat::WeaponUtil::MustBeDrawn(*p_weapon)) CreateInput<Input::WeaponRangeCharging>(p_client);
    CreateInput<Input::Attack>(p_client);
}

/// Places an element at a share of its parent's size.
inline void PlaceAt(RectTransform& p_rect, Vector2 p_share) {
    p_rect.SetAnchorMin(p_share);
    p_rect.SetAnchorMax(p_share);
    p_rect.SetAnchoredPosition({});
}

}
