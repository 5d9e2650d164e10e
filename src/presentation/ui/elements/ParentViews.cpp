// The objects of the interface form the same tree as their entities.
#include "presentation/ui/elements/ParentViews.h"

#include "core/math/Vectors.h"
#include "core/views/Listed.h"
#include "core/views/ParentView.h"
#include "core/views/SceneObjectExtension.h"
#include "data/ui/Elements.h"

namespace Drovix::UI {

Engine::Object& CustomParent::ParentTransform() const { return m_parent ? *m_parent : Owner(); }

// Local values survive the move, so the position counts from the new parent; only its depth is
// flattened to 0. Without the config, the object keeps its layer.
static void Attach(Engine::Object& p_child, Engine::Object& p_parent, ConfigContext& p_config) {
    p_child.SetParent(&p_parent, EParentingMode::KeepLocalValues);
    p_child.SetLocalPosition(VectorExtension::SetZ(p_child.LocalPosition(), 0));
    if (const auto* config = p_config.TryUnique<UIConfigComponent>())
        SceneObjectExtension::SetLayer(p_child, View(config->UILayer), true);
}

/// Siblings are sorted by ascending priority. A new one comes after others with the same priority.
class UIParentView final : public Views::AParentView<UIEntity> {
    void PutBelow(Engine::Object& p_parent) override {
        Attach(Owner(), p_parent, Role().config);
        // The object is a child already, so it is left out of the count; otherwise its own slot
        // could push it one place too far. With priority 3 among siblings of 1, 3 and 5, it passes
        // two, stops at 5 and gets index 2.
        size_t place = 0;
        for (const Engine::Object* sibling : p_parent.Children()) {
            if (IsDrawnOverThis(*sibling)) break;
            if (sibling != &Owner()) ++place;
        }
        Owner().SetSiblingIndex(place);
    }

    // False for a sibling without a linked view of this class or without a UIElement, so the
    // search goes past it. Equal priorities also give false, which puts the newcomer behind them.
    bool IsDrawnOverThis(const Engine::Object& p_sibling) const {
        const auto* view = p_sibling.Find<UIParentView>();
        const auto* other = view && view->IsLinked() ? view->Entity().TryGet<UIElement>() : nullptr;
        return other && Entity().Has<UIElement>() && other->Priority > Entity().Get<UIElement>().Priority;
    }
};

class UICustomParentView final : public Views::AParentView<UIEntity> {
    // Priorities play no part here.
    void PutBelow(Engine::Object& p_parent) override {
        const auto* custom = p_parent.Find<CustomParent>();
        Attach(Owner(), custom ? custom->ParentTransform() : p_parent, Role().config);
    }
};

}

LISTED(UI::CustomParent)
LISTED(UI::UIParentView)
LISTED(UI::UICustomParentView)
