// For the source files of systems that stand in the schedule or in a feature.
#pragma once
#include <concepts>
#include <vector>

#include "core/systems/Schedule.h"
#include "core/systems/SystemRunner.h"
#include "engine/TypeName.h"

namespace Drovix {

namespace Detail {
template <class TOwner, class TEntity>
TEntity* ParameterOf(void (TOwner::*)(TEntity&));
template <class TOwner, class TEntity>
TEntity* ParameterOf(void (TOwner::*)(std::span<TEntity* const>));

// clang-format off
template <class T> concept UpdatesEach = requires { ParameterOf(&T::Update); };
template <class T> concept UpdatesAll = requires { ParameterOf(&T::UpdateAll); };
template <class T> concept CleansEach = requires { ParameterOf(&T::Cleanup); };
// clang-format on

/// The type of the entities that a system works on, as a pointer.
template <class T>
constexpr auto WhoseType() {
    if constexpr (UpdatesEach<T>)
        return decltype(ParameterOf(&T::Update))();
    else if constexpr (UpdatesAll<T>)
        return decltype(ParameterOf(&T::UpdateAll))();
    else if constexpr (CleansEach<T>)
        return decltype(ParameterOf(&T::Cleanup))();
}

/// A system, and the list in which it gets its entities when it takes them all at once.
template <class T>
struct Held {
    T System;
};
template <UpdatesAll T>
struct Held<T> {
    T System;
    std::vector<decltype(WhoseType<T>())> Entities;
};

template <class T>
[[gnu::always_inline]] inline T& SystemIn(void* p_held) {
    return static_cast<Held<T>*>(p_held)->System;
}

template <class T, class TEntity = std::remove_pointer_t<decltype(WhoseType<T>())>>
consteval void DescribeEntitySteps(SystemCalls& p_calls) {
    using Tag = typename TEntity::Context;
    p_calls.Whom = [](void* p_held, Contexts& p_role) -> Group& {
        return p_role.Of<Tag>().GetGroup(SystemIn<T>(p_held).Whom).Untyped();
    };
    if constexpr (requires { T::When; }) p_calls.When = T::When;
    if constexpr (requires(T & p_system) { p_system.IsReady(); })
        p_calls.IsReady = [](void* p_held) -> bool { return SystemIn<T>(p_held).IsReady(); };
    if constexpr (UpdatesEach<T>)
        p_calls.Update = [](void* p_held, Entity& p_one) { SystemIn<T>(p_held).Update(static_cast<TEntity&>(p_one)); };
    if constexpr (CleansEach<T>)
        p_calls.CleanEach = [](void* p_held, Entity& p_one) {
            SystemIn<T>(p_held).Cleanup(static_cast<TEntity&>(p_one));
        };
    if constexpr (UpdatesAll<T>)
        p_calls.UpdateAll = [](void* p_held, std::span<Entity* const> p_all) {
            auto& [system, entities] = *static_cast<Held<T>*>(p_held);
            entities.clear();
            for (Entity* entity : p_all) entities.push_back(static_cast<TEntity*>(entity));
            system.UpdateAll(entities);
        };
}

template <class T>
consteval SystemCalls Describe() {
    SystemCalls calls{SimpleTypeName<T>()};
    calls.Create = [](Contexts& p_role) -> void* {
        auto* held = new Held<T>();
        held->System.SetContexts(p_role);
        return held;
    };
    calls.Destroy = [](void* p_held) { delete static_cast<Held<T>*>(p_held); };
    if constexpr (requires(T & p_system) { p_system.Initialize(); })
        calls.Initialize = [](void* p_held) { SystemIn<T>(p_held).Initialize(); };
    if constexpr (requires(T & p_system) { p_system.Execute(); })
        calls.Execute = [](void* p_held) { SystemIn<T>(p_held).Execute(); };
    if constexpr (requires(T & p_system) { p_system.Cleanup(); })
        calls.Cleanup = [](void* p_held) { SystemIn<T>(p_held).Cleanup(); };
    if constexpr (requires(T & p_system) { p_system.TearDown(); })
        calls.TearDown = [](void* p_held) { SystemIn<T>(p_held).TearDown(); };

    constexpr bool HAS_ENTITIES = UpdatesEach<T> || UpdatesAll<T> || CleansEach<T>;
    static_assert(
        HAS_ENTITIES == requires(T & p_system) { p_system.Whom; },
        "Whom needs one Update, UpdateAll or Cleanup, and they need it");
    if constexpr (HAS_ENTITIES) DescribeEntitySteps<T>(calls);
    return calls;
}

// clang-format off
template <class T> concept HasTurn = requires(T& p_system) { p_system.Initialize(); }
    || requires(T& p_system) { p_system.Execute(); } || requires(T& p_system) { p_system.Cleanup(); }
    || requires(T& p_system) { p_system.TearDown(); } || requires(T& p_system) { p_system.Whom; };
// clang-format on
}

/// T is a system as DrovSystem.h shows them, or an ISystem that is constructed from the role.
template <class T>
std::unique_ptr<ISystem> Make(Contexts& p_role) {
    if constexpr (std::derived_from<T, ISystem>) {
        return std::make_unique<T>(p_role);
    } else {
        static_assert(Detail::HasTurn<T>, "nothing to call: look at access and parameters (DrovSystem.h)");
        static constexpr SystemCalls CALLS = Detail::Describe<T>();
        return MakeRunner(CALLS, p_role);
    }
}

}

/// Lets the schedule or a feature make a system. Stands at the end of its source file, outside of all namespaces:
/// SCHEDULED(Times::TickUpdater)
#define SCHEDULED(...)                                                                        \
    namespace Drovix {                                                                        \
    template <>                                                                               \
    std::unique_ptr<ISystem> NeedsSCHEDULED<__VA_ARGS__>::InItsSourceFile(Contexts& p_role) { \
        return Make<__VA_ARGS__>(p_role);                                                     \
    }                                                                                         \
    }

/// The same for a system that is a template over an entity type: SCHEDULED_FOR(Times::TimerSystem, GameEntity,
/// UIEntity)
#define SCHEDULED_FOR(SYSTEM, ...) DROVIX_EXPAND(DROVIX_SCHEDULED(SYSTEM, __VA_ARGS__))
#define DROVIX_SCHEDULED(SYSTEM, ENTITY, ...) \
    SCHEDULED(SYSTEM<ENTITY>) __VA_OPT__(DROVIX_SCHEDULED_AGAIN DROVIX_PARENTHESES(SYSTEM, __VA_ARGS__))
#define DROVIX_SCHEDULED_AGAIN() DROVIX_SCHEDULED
