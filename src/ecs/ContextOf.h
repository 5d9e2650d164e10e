#pragma once
#include "ecs/Context.h"
#include "ecs/Index.h"
#include "ecs/IndexRow.h"

namespace Drovix {

/// True for a component that the catalogue calls unique, although a role may have several. Specialise it beside the
/// type.
template <class T>
inline constexpr bool SEVERAL_CARRY = false;

/// A context that is used by component types.
template <class TContext>
class ContextOf : public Context {
public:
    using TEntity = EntityOf<TContext>;
    using Context::Context;

    TEntity& CreateEntity() { return static_cast<TEntity&>(Context::CreateEntity()); }

    GroupOf<TContext> GetGroup(const MatcherOf<TContext>& p_whom) {
        return GroupOf<TContext>(Context::GetGroup(p_whom));
    }
    /// With a matcher written as types this is as cheap as reading a variable, so rules may call it in every tick.
    template <class TAll, class TAny, class TNone>
    GroupOf<TContext> GetGroup(MatcherTypes<TAll, TAny, TNone> p_whom) {
        static const size_t s_number = NewMatcherNumber();
        Group*& group = WrittenGroup(s_number);
        if (!group) group = &Context::GetGroup(p_whom.template In<TContext>());
        return GroupOf<TContext>(*group);
    }

    /// Finds entities by the key of an index (ecs/IndexRow.h). Returns an entity or null when at most one can have the
    /// key, and otherwise all entities with that key. A loop over them may change them.
    template <class TIndex>
    requires(TIndex::template IS_IN<TContext>) auto Find(const KeyView<typename TIndex::Key>& p_key) const {
        using Key = typename TIndex::Key;
        const AEntityIndex& index = IndexAt(Indices::PLACE<TContext, TIndex>);
        if constexpr (TIndex::IS_ONE)
            return static_cast<TEntity*>(static_cast<const PrimaryEntityIndex<Key>&>(index).Find(p_key));
        else
            return EntitiesOf<TContext>(static_cast<const EntityIndex<Key>&>(index).Find(p_key));
    }

    // Unique components: at most one entity of the context carries them.

    template <ComponentIn<TContext> T>
    bool HasUnique() {
        return !Carriers(NUMBER<TContext, T>).Entities().empty();
    }
    /// Null when no entity carries it. Several are an error, unless SEVERAL_CARRY is true: then it returns the first.
    template <ComponentIn<TContext> T>
    TEntity* UniqueEntity() {
        Group& carriers = Carriers(NUMBER<TContext, T>);
        return static_cast<TEntity*>(SEVERAL_CARRY<T> ? carriers.Entities().First() : carriers.Single());
    }
    template <ComponentIn<TContext> T>
    const T& Unique() {
        return Carrier<T>().template Get<T>();
    }
    /// Null when no entity carries it.
    template <ComponentIn<TContext> T>
    const T* TryUnique() {
        const TEntity* entity = UniqueEntity<T>();
        return entity ? &entity->template Get<T>() : nullptr;
    }
    /// A value with the defaults of its fields when no entity carries it.
    template <ComponentIn<TContext> T>
    const T& UniqueOrDefault() {
        const T* value = TryUnique<T>();
        return value ? *value : Detail::DEFAULT<T>;
    }
    /// Puts the component on a new entity. Fails when an entity carries it already.
    template <ComponentIn<TContext> T>
    TEntity& SetUnique(T p_value) {
        if (HasUnique<T>()) RaiseNotUnique(NUMBER<TContext, T>);
        TEntity& entity = CreateEntity();
        entity.template Add<T>(std::move(p_value));
        return entity;
    }
    /// Replaces it on the entity that carries it, or puts it on a new one.
    template <ComponentIn<TContext> T>
    void ReplaceUnique(T p_value) {
        if (TEntity* entity = UniqueEntity<T>())
            entity->template Replace<T>(std::move(p_value));
        else
            SetUnique<T>(std::move(p_value));
    }
    /// An equal value stays, and nobody hears of a change.
    template <ComponentIn<TContext> T>
    void ReplaceUniqueIfDifferent(T p_value) {
        const T* known = TryUnique<T>();
        if (!known || !AreEqual(*known, p_value)) ReplaceUnique<T>(std::move(p_value));
    }
    /// Destroys the entity that carries it, with all its other components.
    template <ComponentIn<TContext> T>
    void DestroyUnique() {
        Destroy(Carrier<T>());
    }
    /// Nothing happens when no entity carries it.
    template <ComponentIn<TContext> T>
    void TryDestroyUnique() {
        if (TEntity* entity = UniqueEntity<T>()) Destroy(*entity);
    }

    // Unique flags.

    template <ComponentIn<TContext> T>
    requires std::is_empty_v<T>
    bool Is() { return HasUnique<T>(); }
    /// Creates or destroys the entity that carries it.
    template <ComponentIn<TContext> T>
    requires std::is_empty_v<T>
    void Set(bool p_value) {
        TEntity* entity = UniqueEntity<T>();
        if (p_value && !entity)
            CreateEntity().template Set<T>(true);
        else if (!p_value && entity)
            Destroy(*entity);
    }

protected:
    Entity* MakeEntity(void* p_memory, uint32_t p_slot) override {
        static_assert(sizeof(TEntity) == sizeof(Entity));
        return new (p_memory) TEntity(*this, p_slot);
    }

private:
    template <class T>
    TEntity& Carrier() {
        if (TEntity* entity = UniqueEntity<T>()) return *entity;
        RaiseNoCarrier(NUMBER<TContext, T>);
    }
};

}
