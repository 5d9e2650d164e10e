// Views: parts of scene objects that show an entity of a role.
//
//     class HealthBar : public ReactiveObjectView<GameEntity, CurrentHealth> {
//         void OnChanged(GameEntity& p_entity, const CurrentHealth& p_health) override;
//         void OnRemoved(GameEntity& p_entity, Removed<CurrentHealth>) override;  // if there is such an event
//     };
//
// The code that makes the object links its views. They are unlinked when the entity or the object ends. Main thread
// only.
#pragma once
#include "core/systems/Contexts.h"
#include "ecs/events/Listener.h"
#include "engine/Object.h"
#include "engine/Routine.h"

namespace Drovix::Views {

/// A linked view that is one of these gets a call just before each physics step of its role.
class IPhysicsListener {
public:
    virtual ~IPhysicsListener() = default;
    virtual void PhysicsUpdate() = 0;

    const Engine::Component* LinkedView = nullptr;  ///< the listener itself. A view hears nothing while it is disabled
};
/// A linked view that is one of these gets a call just after each physics step.
class IPostPhysicsListener {
public:
    virtual ~IPostPhysicsListener() = default;
    virtual void PostPhysicsUpdate() = 0;

    const Engine::Component* LinkedView = nullptr;  ///< as above
};

class ALinkedMember;

class AObjectView : public Engine::Component, IDestroyListener {
public:
    /// From now on the view shows this entity and no other. False when it showed the entity already, or when the view
    /// is destroyed. False with an error in the log when p_entity is null or destroyed, or when the view can't show
    /// such an entity.
    bool Link(Contexts& p_role, Entity* p_entity);
    void Unlink();
    bool IsLinked() const { return m_entity != nullptr; }
    Entity* LinkedEntity() const { return m_entity; }
    Contexts* LinkedRole() const { return m_role; }

    virtual bool CanShow(const Entity& p_entity) const = 0;

protected:
    // For a linked view; these functions throw when it isn't linked.
    Contexts& Role() const;
    Entity& AnyEntity() const;

    /// Keeps what the view listens to until the link ends.
    void WhileLinked(JSubscription p_subscription) { m_whileLinked.push_back(std::move(p_subscription)); }
    /// Runs the routine, but stops it when the link ends.
    void WhileLinked(Engine::Routine p_routine) { m_routinesWhileLinked.Start(std::move(p_routine)); }

    virtual void Initialize() {}            ///< just linked; no event has come yet
    virtual void RegisterToEvents() {}      ///< after Initialize
    virtual void UnregisterFromEvents() {}  ///< still linked; not called when the entity was destroyed
    virtual void OnUnlinked() {}

private:
    void OnDestroy() final { Unlink(); }
    void OnEntityDestroyed(Entity&) final { Unlink(); }

    Contexts* m_role = nullptr;
    Entity* m_entity = nullptr;
    std::vector<JSubscription> m_whileLinked;
    Engine::Routines m_routinesWhileLinked;
    friend ALinkedMember;
    ALinkedMember* m_members = nullptr;
};

/// The base of a view's members that end with the link.
class ALinkedMember {
public:
    ALinkedMember(const ALinkedMember&) = delete;
    ALinkedMember& operator=(const ALinkedMember&) = delete;

protected:
    explicit ALinkedMember(AObjectView& p_view) : m_next(std::exchange(p_view.m_members, this)) {}
    ~ALinkedMember() = default;

private:
    friend AObjectView;
    virtual void EndWithLink() = 0;  ///< before OnUnlinked

    ALinkedMember* const m_next;
};

/// A routine, a sound or another handle that a view holds as a member, and that ends with the link.
///
///     Views::UntilUnlinked<Audio::KeptSound> m_hum{*this};
template <class T>
class UntilUnlinked final : public T, ALinkedMember {
public:
    explicit UntilUnlinked(AObjectView& p_view) : ALinkedMember(p_view) {}
    using T::operator=;

private:
    void EndWithLink() override { T::operator=(T()); }
};
using LinkedRoutine = UntilUnlinked<Engine::RunningRoutine>;

/// Shows any entity, and does nothing else. With it, other code can find the entity of an object, and the object of an
/// entity.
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

/// The entity that an object shows in that context, or null. It leads from a collider to the entity that was hit.
template <class TEntity>
TEntity* EntityBehind(const Engine::Object& p_object) {
    for (const AObjectView* view : p_object.FindAll<AObjectView>())
        if (auto* entity = dynamic_cast<TEntity*>(view->LinkedEntity())) return entity;
    return nullptr;
}

/// The role that shows an object or what is above it, or null. For parts that show no entity themselves.
Contexts* RoleBehind(const Engine::Object& p_object);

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

/// Shows these components. The view gets their present state when it is linked, and each change from then on.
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
        // The view may have ended the link when it heard of another component.
        if (this->LinkedEntity() == &p_entity) ComponentListener<TEntity, TOne>::HearPresentState(p_entity);
    }
};

}
