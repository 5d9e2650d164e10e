// The views of a pin sit on its root, and know its parts by their names. A pin has only the parts that it needs.
#pragma once
#include "core/views/ObjectView.h"
#include "data/ui/Pins.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

namespace Drovix::Pins {

template <class... T>
using PinViewOf = Views::ReactiveObjectView<UIEntity, T...>;

inline void FadePart(Engine::Object& p_pin, std::string_view p_part, float p_alpha) {
    if (auto* group = Engine::FindPart<Engine::CanvasGroup>(p_pin, p_part)) group->SetAlpha(p_alpha);
}

inline void ColorPart(Engine::Object& p_pin, std::string_view p_part, Color p_color) {
    if (auto* graphic = Engine::FindPart<Engine::AGraphic>(p_pin, p_part)) graphic->SetColor(p_color);
}

/// It keeps its opacity.
inline void TintPart(Engine::Object& p_pin, std::string_view p_part, Color p_color) {
    if (auto* graphic = Engine::FindPart<Engine::AGraphic>(p_pin, p_part))
        graphic->SetColor({p_color.R, p_color.G, p_color.B, graphic->GetColor().A});
}

}
