// The views of a pin sit on its root. A pin has only the parts that it needs.
#pragma once
#include "data/body/Players.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/ui/Pins.h"
#include "engine/input/Screen.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Pins {

template <class... T>
using PinViewOf = ViewOf<UIEntity, T...>;

inline void Fade(const OptionalPart<Engine::CanvasGroup>& p_part, float p_alpha) {
    if (p_part) p_part->SetAlpha(p_alpha);
}

inline void Paint(const OptionalPart<Engine::AGraphic>& p_part, Color p_color) {
    if (p_part) p_part->SetColor(p_color);
}

/// 0 for a pin at the crosshair, where an enemy may be behind it, and 1 for one that is far enough from it.
inline float ClearOfCrosshair(const Engine::RectTransform& p_pin) {
    constexpr float NEAR = 0.08f, CLEAR = 0.25f;  // in screen heights
    const Vector2 way = Engine::CenterOf(p_pin.WorldRect()) - Engine::Screen::Size() / 2;
    return Clamp((way.Length() / Engine::Screen::Height() - NEAR) / (CLEAR - NEAR), 0, 1);
}

/// The opacity of a sign that isn't about the enemy behind it. While the player shoots or reloads, it is faint at the
/// crosshair.
inline float AlphaWhileAiming(GameContext& p_game, const Engine::RectTransform& p_pin) {
    using namespace Combat;
    const GameEntity* player = LocalPlayerOf(p_game);
    const GameEntity* weapon = player ? WeaponUtil::GetCurrentWeapon(p_game, *player) : nullptr;
    const bool isFighting = weapon && (weapon->Is<Weapon::WeaponAiming>() || weapon->Has<Weapon::WeaponReloading>());
    return isFighting ? Lerp(0.3f, 1, ClearOfCrosshair(p_pin)) : 1;
}

/// Changes the colour of a part, but not its opacity.
inline void Tint(Engine::AGraphic& p_graphic, Color p_color) {
    p_graphic.SetColor({p_color.R, p_color.G, p_color.B, p_graphic.GetColor().A});
}
inline void Tint(const OptionalPart<Engine::AGraphic>& p_part, Color p_color) {
    if (p_part) Tint(*p_part, p_color);
}

}
