#include "core/views/Listed.h"
#include "engine/Part.h"
#include "engine/render/QuadRenderers.h"

namespace Drovix::UI {

struct FillingSettings {
    float FillRate = 0;  ///< 0 to 1, clockwise from the top
};
FIELDS(FillingSettings, FillRate)

/// Needs a sprite renderer on its object, whose material has the keyword "ARC".
class RadialFillingCircle final : public Engine::ComponentWith<FillingSettings> {
    static constexpr std::string_view SHADER_PROP_NAME = "_Arc2";

    void OnStart() override { OnSet(); }
    void OnSet() override {
        if (m_sprite) m_sprite->OwnMaterial().SetFloat(SHADER_PROP_NAME, (1 - Clamp(Get().FillRate, 0, 1)) * 360);
    }

    OptionalPart<Engine::SpriteRenderer> m_sprite{*this};
};

}

LISTED(UI::RadialFillingCircle)
