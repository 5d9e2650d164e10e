// Each element of the HUD has a bit in a mask that shows it. Elements on top of the HUD can force bits on or off.
#include "data/ui/Hud.h"

#include <algorithm>

#include "core/assets/AssetsExtensions.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"

namespace Drovix::UI {

struct HudGroupCreator final : UISpawner<&HudConfigComponent::HudTemplate> {};

struct HudElementsCreator final : DelayedInitSystem {
    bool IsReady() override { return Config().HasUnique<HudConfigComponent>(); }
    void Setup() override {
        for (const AssetReference& element : Config().Unique<HudConfigComponent>().HudElements)
            AddEntityTemplateInstance(UI().CreateEntity(), element);
    }
};

/// This also runs when there is no modifier, because elements that the last one has hidden must come back.
struct HudMaskOverrider : DrovSystem {
    static constexpr auto Whom = AllOf<HudMaskComponent>();

    void Initialize() { m_group = UI().GetGroup(AllOf<HudMaskModifier, Displayable>()); }
    bool IsReady() { return Config().HasUnique<HudConfigComponent>(); }

    void Update(UIEntity& p_hud) {
        m_modifiers.clear();
        for (const UIEntity& entity : m_group)
            if (IsDisplayed(&entity)) m_modifiers.push_back(entity.Get<HudMaskModifier>());
        std::ranges::stable_sort(m_modifiers, {}, &HudMaskModifier::Priority);
        auto mask = IsNew() ? 0 : static_cast<int32_t>(Config().Unique<HudConfigComponent>().DefaultHudMask);
        for (const HudMaskModifier& modifier : m_modifiers)
            mask = (mask | static_cast<int32_t>(modifier.ForceShow)) & ~static_cast<int32_t>(modifier.ForceHide);
        p_hud.Replace<HudMaskComponent>({static_cast<EHudMask>(mask)});
    }

private:
    /// A new player who is between the first menus and the opening needs no HUD yet.
    bool IsNew() const {
        const GameEntity* player = LocalPlayerOf(Game());
        return player && player->Has<Players::InFTUe>();
    }

    GroupOf<In::UI> m_group;
    std::vector<HudMaskModifier> m_modifiers;
};

struct HudMaskApplier : DrovSystem {
    static constexpr auto Whom = AllOf<HudElementComponent, Displayable>();
    bool IsReady() { return UI().HasUnique<HudMaskComponent>(); }
    void Update(UIEntity& p_element) {
        const auto mask = static_cast<uint32_t>(UI().Unique<HudMaskComponent>().Value);
        SetDisplayed(p_element, mask >> (static_cast<uint32_t>(p_element.Get<HudElementComponent>().Value) & 31) & 1);
    }
};

}

SCHEDULED(UI::HudGroupCreator)
SCHEDULED(UI::HudElementsCreator)
SCHEDULED(UI::HudMaskOverrider)
SCHEDULED(UI::HudMaskApplier)
