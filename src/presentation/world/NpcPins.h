#pragma once
#include <functional>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/localization/TermTable.h"
#include "core/systems/Contexts.h"
#include "engine/ui/Authored.h"
#include "presentation/ui/pins/Pins.h"

namespace Drovix::Pins {

struct NpcPinsSettings {
    AssetReference PinTemplate, HoveringInfoPinTemplate;
    SpriteReference HoveringInfoIconSprite;
    LocalizedString HoveringInfoTerm;
};
FIELDS(NpcPinsSettings, PinTemplate, HoveringInfoPinTemplate, HoveringInfoIconSprite, HoveringInfoTerm)

/// The two pins of a character in the hub: a button at its object "PinAnchor", and its name at "InfoAnchor". A view has
/// it as a member:
///
///     NpcPins m_pins{*this};
class NpcPins {
public:
    explicit NpcPins(Engine::Component& p_character)
        : m_character(p_character), m_buttonAnchor(p_character, "PinAnchor"), m_infoAnchor(p_character, "InfoAnchor") {}

    EntityHandle<UIEntity> Button, Info;

    void Create(UIContext& p_ui, const NpcPinsSettings& p_settings, std::function<void()> p_onTap) {
        Button = AddEntityTemplateInstance(p_ui.CreateEntity(), p_settings.PinTemplate);
        Button.Get()->Add<PinTap>({std::move(p_onTap)});
        Info = AddEntityTemplateInstance(p_ui.CreateEntity(), p_settings.HoveringInfoPinTemplate);
        Info.Get()->Add<PinText>({Localization::TermTable::Translate(p_settings.HoveringInfoTerm)});
        Info.Get()->Add<PinIcon>({p_settings.HoveringInfoIconSprite});
    }
    void Place() const {
        for (const auto& [pin, anchor] :
             {std::pair{Button.Get(), m_buttonAnchor.Get()}, {Info.Get(), m_infoAnchor.Get()}})
            if (pin) MovePin(*pin, (anchor ? *anchor : m_character.Owner()).WorldPosition());
    }
    void Destroy() {
        for (UIEntity* pin : {Button.Get(), Info.Get()})
            if (pin) pin->Set<Destroyed>(true);
        Button = Info = {};
    }

private:
    Engine::Component& m_character;
    OptionalPart<Engine::Object> m_buttonAnchor, m_infoAnchor;
};

}
