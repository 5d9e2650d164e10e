#pragma once
#include "ecs/Context.h"
#include "ecs/Index.h"
#include "ecs/IndexRow.h"

namespace Drovix {

/// Stands as unique in the catalogue, and yet a role may have several. To be specialised beside the type.
template <class T>
inline constexpr bool SEVERAL_CARRY = false;

/// A context seen by component types.
template <class TContext>
class ContextOf : public Context {
public:
    using TEntity = EntityOf<TContext>;
    using Context::Context;

    TEntity& CreateEntity() { return static_cast<TEntity&>(Context::CreateEntity()); }

    GroupOf<TContext> GetGroup(const MatcherOf<TContext>& p_whom) {
        return GroupOf<TContext>(Context::GetGroup(p_whom));
    }
    /// Written down as types it is as cheap as reading a variable, so rules may ask in every tick.
    template <class TAll, class TAny, class TNone>
    GroupOf<TContext> GetGroup(MatcherTypes<TAll, TAny, TNone> p_whom) {
        static const size_t s_number = NewMatcherNumber();
        Group*& group = WrittenGroup(s_number);
        if (!group) group = &Context::GetGroup(p_whom.template In<TContext>());
        return GroupOf<TContext>(*group);
    }

    /// By the key of an index (ecs/IndexRow.h): the entity or null where at most one has it, else all that have it.
    /// These can be walked while they change.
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
    /// Null when no entity carries it; several are an error, unless SEVERAL_CARRY: then it is the first.
    template <ComponentIn<TContext> T>
    TEntity* UniqueEntity() {
        Group& carriers = Carriers(NUMBER<TContext, T>);
        return static_cast<TEntity*>(SEVERAL_CARRY<T> ? carriers.Entities().First() : carriers.Single());
    }
    template <ComponentIn<TContext> T>
    const T& Unique() {
        return Carrier<T>().template Get<T>();
    }
    /// On a new entity; fails when one carries it already.
    template <ComponentIn<TContext> T>
    TEntity& SetUnique(T p_value) {
        if (HasUnique<T>()) RaiseNotUnique(NUMBER<TContext, T>);
        TEntity& entity = CreateEntity();
        entity.template Add<T>(std::move(p_value));
        return entity;
    }
    /// On the entity that carries it, or else on a new one.
    template <ComponentIn<TContext> T>
    void ReplaceUnique(T p_value) {
        if (TEntity* entity = UniqueEntity<T>())
            entity->template Replace<T>(std::move(p_value));
        else
            SetUnique<T>(std::move(p_value));
    }
    /// Destroys the entity that carries it, with everything else on it.
    template <ComponentIn<TContext> T>
    void DestroyUnique() {
        Destroy(Carrier<T>());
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
