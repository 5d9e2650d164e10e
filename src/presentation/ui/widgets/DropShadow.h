#pragma once
#include "engine/ui/Graphic.h"

namespace Drovix::UI::Effects {

struct DropShadowSettings {
    Color EffectColor{0, 0, 0, 0.5f};
    Vector2 EffectDistance{-0.37f, -0.36f};
    float BlurFactor = 5;       ///< 0 to 5
    float ScaleFactor = 1.02f;  ///< around the pivot
};
FIELDS(DropShadowSettings, EffectColor, EffectDistance, BlurFactor, ScaleFactor)

/// Draws a blurred copy behind the graphic of its object, in the same draw call. Panels have a shadow of their own.
class DropShadow final : public Engine::ComponentWith<DropShadowSettings, Engine::AMeshEffect> {
public:
    void ModifyMesh(Engine::UiMesh& p_mesh, Engine::AGraphic& p_graphic, const Engine::Brush& p_brush) override;

private:
    void OnSet() override { SetDirty(); }
};

}
