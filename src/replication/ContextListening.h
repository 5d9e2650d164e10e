/*
 * Funnels a context's reports of added, replaced and removed components into the one hook
 * ComponentChanged, which gets the entity and the component's number but not the values.
 */
#pragma once
#include "ecs/Context.h"

namespace Drovix {

/// Hears of the changes of one context, from `Listen` until it stops or is destroyed.
class AContextListening : protected IContextListener {
public:
    AContextListening() = default;
    // A copy would hold the context without being registered there.
    AContextListening(const AContextListening&) = delete;
    AContextListening& operator=(const AContextListening&) = delete;
    ~AContextListening() override { StopListening(); }

protected:
    // Stop before listening to another context, since only one is remembered for the removal.
    void Listen(Context& p_context) {
        m_context = &p_context;
        m_context->AddListener(*this);
    }
    void StopListening() {
        // The pointer is cleared, so the destructor does nothing after an earlier stop.
        if (m_context) std::exchange(m_context, nullptr)->RemoveListener(*this);
    }

    /// A component was added, replaced or removed.
    virtual void ComponentChanged(Entity&, ComponentNumber) {}

private:
    void OnAdded(Entity& p_entity, ComponentNumber p_number, const AnyComponent&) final {
        ComponentChanged(p_entity, p_number);
    }
    void OnReplaced(Entity& p_entity, ComponentNumber p_number, const AnyComponent&, const AnyComponent&) final {
        ComponentChanged(p_entity, p_number);
    }
    void OnRemoved(Entity& p_entity, ComponentNumber p_number, const AnyComponent&) final {
        ComponentChanged(p_entity, p_number);
    }

    Context* m_context = nullptr;
};

}
