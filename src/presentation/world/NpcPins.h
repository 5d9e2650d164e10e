/*
 * Creates two pins for a character and puts them at their places in the world. A view calls Create
 * once, and then Place again and again, because the position of an anchor is only read at the
 * moment of the call.
 */
#pragma once
#include <functional>

#include "core/localization/TermTable.h"
#include "engine/ui/Authored.h"
#include "presentation/ui/pins/OwnPin.h"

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
    explicit NpcPins(Views::AObjectView& p_character)
        : Button(p_character),
          Info(p_character),
          m_character(p_character),
          m_buttonAnchor(p_character, "PinAnchor"),
          m_infoAnchor(p_character, "InfoAnchor") {}

    OwnPin Button, Info;

    // The button keeps p_onTap and runs it later, so whatever it captures must still be valid
    // then.
    void Create(UIContext& p_ui, const NpcPinsSettings& p_settings, std::function<void()> p_onTap) {
        Button.Create(p_ui, p_settings.PinTemplate).Add<PinTap>({std::move(p_onTap)});
        UIEntity& info = Info.Create(p_ui, p_settings.HoveringInfoPinTemplate);
        info.Add<PinText>({Localization::TermTable::Translate(p_settings.HoveringInfoTerm)});
        info.Add<PinIcon>({p_settings.HoveringInfoIconSprite});
    }
    // A pin that hasn't been created is passed over. Without its anchor, a pin goes to the
    // position of the character itself.
    void Place() const {
        for (const auto& [pin, anchor] :
             {std::pair{Button.Get(), m_buttonAnchor.Get()}, {Info.Get(), m_infoAnchor.Get()}})
            if (pin) MovePin(*pin, (anchor ? *anchor : m_character.Owner()).WorldPosition());
    }

private:
    Engine::Component& m_character;
    OptionalPart<Engine::Object> m_buttonAnchor, m_infoAnchor;
};

}
