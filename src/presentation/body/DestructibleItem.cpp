// Scenery that disappears when something runs into it, and comes back after a while. Each process has its own state of
// it.
#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "engine/Routine.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Contact.h"
#include "engine/render/Renderer.h"

namespace Drovix::Physics {

/// Stands on the object of a trigger box: the item's own object, or one below it.
class DestructibleItemCollider final : public Engine::Component {
public:
    JAction<Engine::Collider&> TriggerEnter, TriggerExit;

private:
    void OnContact(const Engine::Contact& p_contact) override {
        if (!p_contact.IsTrigger) return;
        if (p_contact.Status == Engine::EContactStatus::Enter) TriggerEnter.Invoke(p_contact.Other);
        if (p_contact.Status == Engine::EContactStatus::Exit) TriggerExit.Invoke(p_contact.Other);
    }
};

struct DestructibleSettings {
    Drovix::LayerMask LayerMask{1 << 19};  ///< the layers of things that destroy it
    float RespawnDelay = 30;               ///< seconds after those things have left
};
FIELDS(DestructibleSettings, LayerMask, RespawnDelay)

/// Hides the renderers of its object and of all objects below it.
class DestructibleItem final : public Engine::ComponentWith<DestructibleSettings> {
    void OnStart() override {
        auto* collider = Owner().FindBelow<DestructibleItemCollider>();
        if (!collider) return JDebug::LogError("Destructible " + Owner().Name() + " has no collider");
        collider->TriggerEnter.Always(this, &DestructibleItem::Enter);
        collider->TriggerExit.Always(this, &DestructibleItem::Exit);
    }

    void Enter(Engine::Collider& p_other) {
        if (Get().LayerMask.Contains(p_other.Owner().Layer())) Show(false);
    }

    void Exit(Engine::Collider& p_other) {
        if (!Get().LayerMask.Contains(p_other.Owner().Layer())) return;
        m_respawns.Start(Engine::CallAfter(Get().RespawnDelay, [this] { Show(true); }));
    }

    void Show(bool p_isShown) {
        for (auto* renderer : Owner().FindAllBelow<Engine::Renderer>()) renderer->SetEnabled(p_isShown);
    }

    Engine::Routines m_respawns;
};

}

LISTED(Physics::DestructibleItemCollider)
LISTED(Physics::DestructibleItem)
