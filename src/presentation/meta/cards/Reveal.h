#pragma once
#include <functional>
#include <span>

#include "core/systems/Contexts.h"
#include "data/meta/Cards.h"
#include "engine/Object.h"
#include "engine/Routine.h"
#include "engine/input/Touches.h"

namespace Drovix::Cards::UI {

/// The piece "Reveal": what the player has got, one thing after the other, with a tap anywhere between them. Each thing
/// is an inactive part of it with the sequences "Show" and "Hide". Add things, then play.
class Reveal final : public Engine::Component {
public:
    void Add(std::string p_part, std::function<void()> p_setup) { m_things.push_back({p_part, p_setup}); }
    /// Each template once, with its number. Cards that the client doesn't know are left out.
    void AddCards(Contexts& p_client, std::vector<CardInstance> p_cards);
    void AddBooster(Contexts& p_client, const std::string& p_boosterId, const std::vector<CardInstance>& p_cards);

    /// Without any thing it ends at once.
    void Play(std::function<void()> p_onEnd);
    /// Forgets all, without telling.
    void Reset();

private:
    struct Thing {
        std::string Part;
        std::function<void()> Setup;
    };
    void OnAwake() override { Engine::Touches::OnFingerTap += {this, &Reveal::Next}; }
    void OnDestroy() override;
    void Next(Engine::Finger&) { m_isTapped = true; }
    Engine::Routine Run(std::function<void()> p_onEnd);

    std::vector<Thing> m_things;
    Engine::RunningRoutine m_running;
    bool m_isTapped = false;
};

}
