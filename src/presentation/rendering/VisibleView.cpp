#include "core/views/Listed.h"
#include "data/cinematics/Graphics.h"

namespace Drovix::Rendering {

/// What is below its object shows only while the entity is Visible.
struct VisibleView final : Views::ReactiveObjectView<GameEntity, Visible> {
    void OnChanged(GameEntity&, const Visible&) override { Show(true); }
    void OnRemoved(GameEntity&, Removed<Visible>) override { Show(false); }
    void Show(bool p_isShown) {
        for (Engine::Object* child : Owner().Children()) child->SetActive(p_isShown);
    }
};

}

LISTED(Rendering::VisibleView)
