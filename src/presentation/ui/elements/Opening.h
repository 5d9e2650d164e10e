// Menus and overlays of which there is one at most, known by a flag.
#pragma once
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "data/ui/Menus.h"
#include "net/commands/CommandHandler.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::UI {

/// The one that is there, else a new one from the template.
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

/// Its views of game entities then show that one. No event when they do so already.
inline void ShowEntity(UIEntity& p_element, const GameEntity& p_shown) {
    const uint32_t id = p_shown.Get<Id>().Value;
    if (!p_element.Has<GameEntityRef>() || p_element.Get<GameEntityRef>().EntityId != id)
        p_element.Replace<GameEntityRef>({id});
}

template <class TInput, class TFlag, AssetReference MenuConfigComponent::*TEMPLATE>
struct MenuOpener : CommandHandler<TInput> {
    bool IsReady() override { return this->Config().template HasUnique<MenuConfigComponent>(); }
    void Handle(const TInput&, const Command&) override {
        Open<TFlag>(this->UI(), this->Config().template Unique<MenuConfigComponent>().*TEMPLATE);
    }
};

}
