// Views: parts of scene objects that show an entity of a role.
//
//     class HealthBar : public ReactiveObjectView<GameEntity, CurrentHealth> {
//         void OnChanged(GameEntity& p_entity, const CurrentHealth& p_health) override;
//         void OnRemoved(GameEntity& p_entity, Removed<CurrentHealth>) override;  // if there is such an event
//     };
//
// Whoever makes the object links its views; the end of the entity or of the object unlinks them. Main thread only.
#pragma once
#include "core/systems/Contexts.h"
#include "ecs/events/Listener.h"
#include "engine/Object.h"

namespace Drovix::Views {

/// A linked view that implements it is called just before each physics step of its role.
class IPhysicsListener {
public:
    virtual ~IPhysicsListener() = default;
    virtual void PhysicsUpdate() = 0;
};
/// The same just after the step.
class IPostPhysicsListener {
public:
    virtual ~IPostPhysicsListener() = default;
    virtual void PostPhysicsUpdate() = 0;
};

class AObjectView : public Engine::Component, IDestroyListener {
public:
    /// Shows that entity from now on, and no other. False when it did so already or the view is destroyed, and, with an
    /// error in the log, when there is no entity, it is destroyed, or it is one that the view can't show.
    bool Link(Contexts& p_role, Entity* p_entity);
    void Unlink();
    bool IsLinked() const { return m_entity != nullptr; }
    Entity* LinkedEntity() const { return m_entity; }

    virtual bool CanShow(const Entity& p_entity) const = 0;

protected:
    // Of a linked view: for any other they throw.
    Contexts& Role() const;
    Entity& AnyEntity() const;

    virtual void Initialize() {}            ///< just linked; no event has come yet
    virtual void RegisterToEvents() {}      ///< after Initialize
    virtual void UnregisterFromEvents() {}  ///< still linked; not called when the entity was destroyed
    virtual void OnUnlinked() {}

private:
    void OnDestroy() final { Unlink(); }
    void OnEntityDestroyed(Entity&) final { Unlink(); }

    Contexts* m_role = nullptr;
    Entity* m_entity = nullptr;
};

/// Shows any entity. Makes an object known as that of its entity.
class EntityView final : public AObjectView {
public:
    bool CanShow(const Entity&) const override { return true; }
};

template <class TEntity>
class ObjectView : public AObjectView {
public:
    bool CanShow(const Drovix::Entity& p_entity) const final { return dynamic_cast<const TEntity*>(&p_entity); }

protected:
    TEntity& Entity() const { return static_cast<TEntity&>(AnyEntity()); }
};

/// The entity of that context which an object shows, or null: leads from a collider to who was hit.
template <class TEntity>
TEntity* EntityBehind(const Engine::Object& p_object) {
    for (const AObjectView* view : p_object.FindAll<AObjectView>())
        if (auto* entity = dynamic_cast<TEntity*>(view->LinkedEntity())) return entity;
    return nullptr;
}

/// Hears of one component of the linked entity.
template <class TEntity, class T>
class ComponentListener
    : public std::conditional_t<ComponentIn<RemovalListeners<typename TEntity::Context, T>, typename TEntity::Context>,
                                Listener<TEntity, T>, ChangedListener<TEntity, T>> {
protected:
    void Start(TEntity& p_entity) { AddListener<T>(p_entity, *this); }
    void HearPresentState(TEntity& p_entity) {
        if (p_entity.template Has<T>())
            this->OnChanged(p_entity, *p_entity.template Share<T>());
        else if constexpr (std::derived_from<ComponentListener, RemovedListener<TEntity, T>>)
            this->OnRemoved(p_entity, {});
    }
    void Stop(TEntity& p_entity) {
        using Context = typename TEntity::Context;
        if (p_entity.template Has<ChangeListeners<Context, T>>()) RemoveListener<T>(p_entity, *this);
    }
};

/// Shows these components: told of the present state when it is linked, and of each change from then on.
template <class TEntity, class... T>
class ReactiveObjectView : public ObjectView<TEntity>, public ComponentListener<TEntity, T>... {
public:
    const Engine::RefAnchor& Anchor() const final { return Engine::Component::Anchor(); }

protected:
    void UnregisterFromEvents() override { (ComponentListener<TEntity, T>::Stop(this->Entity()), ...); }

private:
    void RegisterToEvents() final {
        TEntity& entity = this->Entity();
        (ComponentListener<TEntity, T>::Start(entity), ...);
        (Inform<T>(entity), ...);
    }
    template <class TOne>
    void Inform(TEntity& p_entity) {
        // What it heard of another component may have ended the link.
        if (this->LinkedEntity() == &p_entity) ComponentListener<TEntity, TOne>::HearPresentState(p_entity);
    }
};

}
