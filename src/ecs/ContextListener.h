#pragma once
#include <utility>

#include "ecs/Context.h"

namespace Drovix {

/// Hears of the changes of one context, from `Listen` until it stops or ends. The context must live longer.
class AContextListener : protected IContextListener {
public:
    AContextListener() = default;
    AContextListener(const AContextListener&) = delete;
    AContextListener& operator=(const AContextListener&) = delete;
    ~AContextListener() override { StopListening(); }

protected:
    void Listen(Context& p_context) {
        m_context = &p_context;
        m_context->AddListener(*this);
    }
    void StopListening() {
        if (m_context) std::exchange(m_context, nullptr)->RemoveListener(*this);
    }

private:
    Context* m_context = nullptr;
};

/// The same for code to which all changes of components are alike.
class AChangeListener : public AContextListener {
protected:
    /// A component was added, replaced or removed.
    virtual void ComponentChanged(Entity&, ComponentNumber) = 0;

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
};

}
