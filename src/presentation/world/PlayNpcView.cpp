// The character in the headquarters with whom players can start a match.
#include "core/views/Listed.h"
#include "presentation/ui/widgets/View.h"
#include "presentation/world/NpcPins.h"
#include "presentation/world/Standing.h"

namespace Drovix::Episodes::Matchmaking {

using namespace Pins;
using Localization::TermTable::Translate;

struct PlayNpcSettings : NpcPinsSettings {
    LocalizedString ReadyTerm, NotReadyTerm;
    PinGradient ReadyBtnColor, NotReadyBtnColor;
};
DERIVED_FIELDS(PlayNpcSettings, NpcPinsSettings, ReadyTerm, NotReadyTerm, ReadyBtnColor, NotReadyBtnColor)

class PlayNpcView final : public GameView<PlayNpcSettings> {
    void Initialize() override {
        // The pin keeps this function and may call it when the view has gone, so it holds a
        // checked reference instead of a bare pointer.
        m_pins.Create(Role().uI, Get(), [view = Engine::Ref<PlayNpcView>(this)] {
            if (view && view->IsLinked()) Standing::PressPlay(view->Role());
        });
        // OnUpdate changes the button only when the state differs from m_isReady, which starts as
        // false. Without this call, the button of a player who isn't ready would keep the look of
        // its template.
        Show(false);
        OnUpdate();
    }

    void OnUpdate() override {
        if (!IsLinked() || !m_pins.Button.Get()) return;
        m_pins.Place();
        m_pins.Button.Get()->Set<PinHide>(!Standing::IsWorldOpen(Role()));
        // Compares first, so that the text is translated and replaced on a change and not in each
        // frame.
        if (Standing::WantsToPlay(Role()) != m_isReady) Show(!m_isReady);
    }

    void Show(bool p_isReady) {
        m_isReady = p_isReady;
        m_pins.Button.Get()->Replace<PinText>({Translate(p_isReady ? Get().ReadyTerm : Get().NotReadyTerm)});
        m_pins.Button.Get()->Replace<PinGradient>(p_isReady ? Get().ReadyBtnColor : Get().NotReadyBtnColor);
    }

    NpcPins m_pins{*this};
    bool m_isReady = false;
};

}

LISTED(Episodes::Matchmaking::PlayNpcView)
