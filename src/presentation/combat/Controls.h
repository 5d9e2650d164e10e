// Functions that the screens of combat share.
#pragma once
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

/// Places an element at a share of its parent's size.
inline void PlaceAt(RectTransform& p_rect, Vector2 p_share) {
    p_rect.SetAnchorMin(p_share);
    p_rect.SetAnchorMax(p_share);
    p_rect.SetAnchoredPosition({});
}

}
