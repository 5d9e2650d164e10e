#pragma once
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/views/ObjectView.h"
#include "engine/Loop.h"
#include "presentation/ui/pins/Pins.h"

namespace Drovix::Pins {

struct PinOwnerSettings {
    AssetReference PinTemplate;
};
FIELDS(PinOwnerSettings, PinTemplate)

/// A view's member: a pin that the view shows for a while. It disappears with the link at the latest.
///
///     OwnPin m_pin{*this};
class OwnPin final : Views::ALinkedMember {
public:
    explicit OwnPin(Views::AObjectView& p_view) : ALinkedMember(p_view) {}

    /// Null when none is shown.
    UIEntity* Get() const { return m_pin.Get(); }
    UIEntity& Create(UIContext& p_ui, const AssetReference& p_template) {
        m_pin = AddEntityTemplateInstance(p_ui.CreateEntity(), p_template);
        return *Get();
    }
    /// The offset is in the space of that entity.
    UIEntity& Follow(UIContext& p_ui, const AssetReference& p_template, const GameEntity& p_followed,
                     Vector3 p_offset) {
        Create(p_ui, p_template).Add<PinFollowGameEntity>({p_followed.Get<Id>().Value, p_offset});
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

    void EndWithLink() override { Destroy(); }

    EntityHandle<UIEntity> m_pin;
    double m_answerDue = 0;
};

}
