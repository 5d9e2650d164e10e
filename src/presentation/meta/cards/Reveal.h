#pragma once
#include <functional>
#include <span>

#include "core/systems/Contexts.h"
#include "data/meta/Cards.h"
#include "engine/Routine.h"
#include "engine/input/Touches.h"
#include "presentation/meta/cards/BoosterView.h"
#include "presentation/meta/cards/CardWidget.h"

namespace Drovix::Cards::UI {

/// False during a match, because a reveal fills the screen: a purchase may end only then, or a replay may repeat what
/// the player got just before. The user owns it in any case.
bool MayReveal(GameContext& p_game);

/// The piece "Reveal" shows the things that the player has got, one after the other. A tap anywhere shows the next one.
/// Each thing is an inactive part of the piece, with the sequences "Show" and "Hide". First add the things, then call
/// Play.
class Reveal final : public Engine::Component {
public:
    void Add(std::string p_part, std::function<void()> p_setup) { m_things.push_back({p_part, p_setup}); }
    /// Adds each template once, with the number of its cards. Cards that the client doesn't know are left out.
    void AddCards(Contexts& p_client, std::vector<CardInstance> p_cards);
    void AddBooster(Contexts& p_client, const std::string& p_boosterId, const std::vector<CardInstance>& p_cards);

    /// If no thing was added, it ends at once.
    void Play(std::function<void()> p_onEnd);
    /// Removes all things, without calling p_onEnd.
    void Reset();

private:
    struct Thing {
        std::string Name;
        std::function<void()> Setup;
    };
    void OnAwake() override { m_taps = Engine::Touches::OnFingerTap.Subscribe(this, &Reveal::Next); }
    void Next(Engine::Finger&) { m_isTapped = true; }
    Engine::Routine Run(std::function<void()> p_onEnd);

    Part<BoosterView> m_booster{*this, "Booster/BoosterPack"};
    Part<CardInterface> m_card{*this, "Card/CardSlot"};
    Part<Engine::Image> m_rays{*this, "Card/Rays"};
    Part<Engine::CanvasGroup> m_continue{*this, "Continue"};
    std::vector<Thing> m_things;
    JSubscription m_taps;
    Engine::RunningRoutine m_running;
    bool m_isTapped = false;
};

}
