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

/// The two pins of a character in the hub: a button at its object "PinAnchor", and its name at "InfoAnchor".
struct NpcPins {
    EntityHandle<UIEntity> Button, Info;

    void Create(UIContext& p_ui, const NpcPinsSettings& p_settings, std::function<void()> p_onTap) {
        Button = AddEntityTemplateInstance(p_ui.CreateEntity(), p_settings.PinTemplate);
        Button.Get()->Add<PinTap>({std::move(p_onTap)});
        Info = AddEntityTemplateInstance(p_ui.CreateEntity(), p_settings.HoveringInfoPinTemplate);
        Info.Get()->Add<PinText>({Localization::TermTable::Translate(p_settings.HoveringInfoTerm)});
        Info.Get()->Add<PinIcon>({p_settings.HoveringInfoIconSprite});
    }
    void Place(Engine::Object& p_character) const {
        for (const auto& [pin, name] : {std::pair{Button.Get(), "PinAnchor"}, {Info.Get(), "InfoAnchor"}}) {
            const Engine::Object* anchor = FindPart(p_character, name);
            if (pin) MovePin(*pin, (anchor ? *anchor : p_character).WorldPosition());
        }
    }
    void Destroy() {
        for (UIEntity* pin : {Button.Get(), Info.Get()})
            if (pin) pin->Set<Destroyed>(true);
        *this = {};
    }
};

}
