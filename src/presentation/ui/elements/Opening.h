// Functions for menus and overlays that exist at most once. A flag identifies each of them.
#pragma once
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "data/ui/Menus.h"
#include "net/commands/CommandHandler.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::UI {

/// Returns the existing element, or makes one from the template.
template <class TFlag>
UIEntity& Open(UIContext& p_ui, const AssetReference& p_template) {
    if (UIEntity* element = p_ui.UniqueEntity<TFlag>()) return *element;
    UIEntity& element = AddEntityTemplateInstance(p_ui.CreateEntity(), p_template);
    element.Set<TFlag>(true);
    return element;
}

template <class TFlag>
void Close(UIContext& p_ui) {
    if (UIEntity* element = p_ui.UniqueEntity<TFlag>()) element->Set<Destroyed>(true);
}

/// The element's views of game entities then show this entity. There is no event when they show it already.
inline void ShowEntity(UIEntity& p_element, const GameEntity& p_shown) {
    p_element.ReplaceIfDifferent<GameEntityRef>({p_shown.Get<Id>().Value});
}

template <class TInput, class TFlag, AssetReference MenuConfigComponent::*TEMPLATE>
struct MenuOpener : CommandHandler<TInput> {
    bool IsReady() override { return this->Config().template HasUnique<MenuConfigComponent>(); }
    void Handle(const TInput&, const Command&) override {
        Open<TFlag>(this->UI(), this->Config().template Unique<MenuConfigComponent>().*TEMPLATE);
    }
};

}
