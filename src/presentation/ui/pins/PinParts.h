// The views of a pin sit on its root. A pin has only the parts that it needs.
#pragma once
#include "data/ui/Pins.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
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

/// Changes the colour of a part, but not its opacity.
inline void Tint(Engine::AGraphic& p_graphic, Color p_color) {
    p_graphic.SetColor({p_color.R, p_color.G, p_color.B, p_graphic.GetColor().A});
}
inline void Tint(const OptionalPart<Engine::AGraphic>& p_part, Color p_color) {
    if (p_part) Tint(*p_part, p_color);
}

}
