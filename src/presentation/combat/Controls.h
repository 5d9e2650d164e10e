// What the combat's screens share beyond that.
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
using Engine::Tween;

inline DrovButtonBase& ButtonIn(const Engine::Component& p_view, std::string_view p_name) {
    return Named<DrovButtonBase>(p_view.Owner(), p_name);
}
inline CanvasGroup& GroupIn(const Engine::Component& p_view, std::string_view p_name) {
    return Named<CanvasGroup>(p_view.Owner(), p_name);
}

/// For an event of one of the view's own parts: it counts only while the view is linked.
template <std::derived_from<Views::AObjectView> TView>
void Listen(JAction<>& p_event, TView* p_view, void (TView::*p_handler)()) {
    p_event += [p_view, p_handler] {
        if (p_view->IsLinked()) (p_view->*p_handler)();
    };
}

/// At that share of its parent.
inline void PlaceAt(RectTransform& p_rect, Vector2 p_share) {
    p_rect.SetAnchorMin(p_share);
    p_rect.SetAnchorMax(p_share);
    p_rect.SetAnchoredPosition({});
}

}
