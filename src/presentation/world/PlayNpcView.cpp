// The character in the headquarters whom players ask for a match.
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/ui/Pins.h"
#include "data/world/Spawning.h"
#include "engine/ui/Authored.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/pins/Pins.h"
#include "presentation/world/Standing.h"

namespace Drovix::Episodes::Matchmaking {

using namespace Pins;
using Localization::TermTable::Translate;

struct PlayNpcSettings {
    AssetReference PinTemplate;
    LocalizedString ReadyTerm, NotReadyTerm;
    PinGradient ReadyBtnColor, NotReadyBtnColor;
    AssetReference HoveringInfoPinTemplate;
    SpriteReference HoveringInfoIconSprite;
    LocalizedString HoveringInfoTerm;
};
FIELDS(PlayNpcSettings, PinTemplate, ReadyTerm, NotReadyTerm, ReadyBtnColor, NotReadyBtnColor, HoveringInfoPinTemplate,
       HoveringInfoIconSprite, HoveringInfoTerm)

/// Its pins stand at its objects "PinAnchor" and "InfoAnchor".
class PlayNpcView final : public Engine::ComponentWith<PlayNpcSettings, Views::ObjectView<GameEntity>> {
    void Initialize() override {
        UIEntity& play = AddEntityTemplateInstance(Role().uI.CreateEntity(), Get().PinTemplate);
        play.Add<PinTap>({[&role = Role()] { role.Inputs->Create<Spawning::Inputs::ToggleWantToPlay>(); }});
        m_playPin = play;
        Show(false);

        UIEntity& info = AddEntityTemplateInstance(Role().uI.CreateEntity(), Get().HoveringInfoPinTemplate);
        info.Add<PinText>({Translate(Get().HoveringInfoTerm)});
        info.Add<PinIcon>({Get().HoveringInfoIconSprite});
        m_infoPin = info;
        OnUpdate();
    }

    void OnUnlinked() override {
        for (UIEntity* pin : {m_playPin.Get(), m_infoPin.Get()})
            if (pin) pin->Set<Destroyed>(true);
    }

    void OnUpdate() override {
        if (!IsLinked() || !m_playPin || !m_infoPin) return;
        Place(*m_playPin.Get(), "PinAnchor");
        Place(*m_infoPin.Get(), "InfoAnchor");
        m_playPin.Get()->Set<PinHide>(!Standing::IsWorldOpen(Role()));
        const GameEntity* team = Standing::Team(Role());
        if (team && Standing::WantsToPlay(*team) != m_isReady) Show(!m_isReady);
    }

    void Place(UIEntity& p_pin, const char* p_anchor) const {
        const Engine::Object* anchor = Engine::FindPart(Owner(), p_anchor);
        MovePin(p_pin, (anchor ? *anchor : Owner()).WorldPosition());
    }

    void Show(bool p_isReady) {
        m_isReady = p_isReady;
        m_playPin.Get()->Replace<PinText>({Translate(p_isReady ? Get().ReadyTerm : Get().NotReadyTerm)});
        m_playPin.Get()->Replace<PinGradient>(p_isReady ? Get().ReadyBtnColor : Get().NotReadyBtnColor);
    }

    EntityHandle<UIEntity> m_playPin, m_infoPin;
    bool m_isReady = false;
};

}

LISTED(Episodes::Matchmaking::PlayNpcView)
