#pragma once
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Contexts.h"
#include "engine/Loop.h"
#include "presentation/ui/pins/Pins.h"

namespace Drovix::CombatViews {

struct PinOwnerSettings {
    AssetReference PinTemplate;
};
FIELDS(PinOwnerSettings, PinTemplate)

/// A pin that a view shows for a while. The view must destroy it when it is unlinked.
class OwnPin {
public:
    UIEntity* Get() const { return m_pin.Get(); }
    UIEntity& Create(UIContext& p_ui, const AssetReference& p_template) {
        m_pin = EntityHandle(AddEntityTemplateInstance(p_ui.CreateEntity(), p_template));
        return *Get();
    }
    /// The offset is in the space of that entity.
    UIEntity& Follow(UIContext& p_ui, const AssetReference& p_template, const GameEntity& p_followed,
                     Vector3 p_offset) {
        Create(p_ui, p_template).Add<Pins::PinFollowGameEntity>({p_followed.Get<Id>().Value, p_offset});
        return *Get();
    }
    void Destroy() {
        if (m_pin) Get()->Set<Destroyed>(true);
        m_pin = {};
        m_answerDue = 0;
    }

    /// The player has used the pin, and sees the result only when the server has answered. Until then, the pin would
    /// ask for another try.
    void AwaitAnswer() {
        Destroy();
        m_answerDue = Engine::GameTime() + SECONDS_TO_ANSWER;
    }
    bool IsAwaitingAnswer() const { return Engine::GameTime() < m_answerDue; }

private:
    static constexpr double SECONDS_TO_ANSWER = 1.5;

    EntityHandle<UIEntity> m_pin;
    double m_answerDue = 0;
};

}
