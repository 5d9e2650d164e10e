// Turns a system as it is written (DrovSystem.h) into one that the tick can run. For the sources of systems and
// features only: rules of the game need DrovSystem.h.
#pragma once
#include <concepts>
#include <memory>
#include <utility>
#include <vector>

#include "core/DrovSystem.h"
#include "ecs/Retained.h"
#include "ecs/Systems.h"
#include "engine/TypeName.h"

namespace Drovix {

namespace Detail {
template <class TOwner, class TTag>
std::type_identity<TTag> TagOf(void (TOwner::*)(EntityOf<TTag>&));
template <class TOwner, class TTag>
std::type_identity<TTag> TagOf(void (TOwner::*)(std::span<EntityOf<TTag>* const>));

// clang-format off
template <class T> concept HasInitialize = requires(T& p_system) { p_system.Initialize(); };
template <class T> concept HasExecute = requires(T& p_system) { p_system.Execute(); };
template <class T> concept HasCleanup = requires(T& p_system) { p_system.Cleanup(); };
template <class T> concept HasTearDown = requires(T& p_system) { p_system.TearDown(); };
template <class T> concept HasIsReady = requires(T& p_system) { { p_system.IsReady() } -> std::same_as<bool>; };
template <class T> concept UpdatesEach = requires { TagOf(&T::Update); };
template <class T> concept UpdatesAll = requires { TagOf(&T::UpdateAll); };
template <class T> concept CleansEach = requires { TagOf(&T::Cleanup); };
template <class T> concept IsReactive = requires { T::When; };
template <class T> concept HasWhom = requires(T& p_system) { p_system.Whom; };
template <class T> concept HasTurn = HasInitialize<T> || HasExecute<T> || HasCleanup<T> || HasTearDown<T>;
// clang-format on

/// Whether a system is also called for destroyed entities.
template <class T>
constexpr bool HearsOfLeaving = false;
template <IsReactive T>
constexpr bool HearsOfLeaving<T> = T::When != ETrigger::Added;

/// The context of the entities that a system is about; void for one that only has a turn.
template <class T>
auto WhoseTag() {
    if constexpr (UpdatesEach<T>)
        return TagOf(&T::Update);
    else if constexpr (UpdatesAll<T>)
        return TagOf(&T::UpdateAll);
    else if constexpr (CleansEach<T>)
        return TagOf(&T::Cleanup);
    else
        return std::type_identity<void>();
}

/// The entities that a system is about: nobody, for one that only has a turn.
template <class T, class TTag = typename decltype(WhoseTag<T>())::type>
class Concerned {
public:
    void Find(T& p_system, Contexts& p_contexts) {
        ContextOf<TTag>& context = p_contexts.Of<TTag>();
        const MatcherOf<TTag> whom = p_system.Whom;
        if constexpr (IsReactive<T>)
            m_collector = std::make_unique<Collector>(context.Context::GetGroup(whom), T::When);
        else
            m_group = context.GetGroup(whom);
    }
    void SetActive(bool p_active) {
        if constexpr (IsReactive<T>)
            if (m_collector) m_collector->SetActive(p_active);
    }

    /// Calls p_call with a list of them, unless it is empty.
    void Visit(auto&& p_call) {
        if (IsEmpty()) return;
        Retained<EntityOf<TTag>> kept(m_entities);
        Take(kept);
        if (!m_entities.empty()) p_call(std::span<EntityOf<TTag>* const>(m_entities));
    }

private:
    bool IsEmpty() const {
        if constexpr (IsReactive<T>)
            return m_collector->Entities().empty();
        else
            return m_group.empty();
    }
    void Take(Retained<EntityOf<TTag>>& p_kept) {
        if constexpr (IsReactive<T>) {
            for (Entity& entity : m_collector->Entities())
                if (T::When == ETrigger::AddedOrRemoved ||
                    m_collector->Whom().Matches(entity) == (T::When == ETrigger::Added))
                    p_kept.Add(static_cast<EntityOf<TTag>&>(entity));
            m_collector->Clear();
        } else {
            for (EntityOf<TTag>& entity : m_group) p_kept.Add(entity);
        }
    }

    GroupOf<TTag> m_group;
    std::unique_ptr<Collector> m_collector;
    std::vector<EntityOf<TTag>*> m_entities;
};

template <class T>
class Concerned<T, void> {
public:
    void Find(T&, Contexts&) {}
    void SetActive(bool) {}
};

template <class TInterface>
struct Without {};
/// A system is only asked for what it does: most systems have nothing to do in most steps of a tick.
template <bool DOES_IT, class TInterface>
using If = std::conditional_t<DOES_IT, TInterface, Without<TInterface>>;

template <class T>
using InitializeStep = If<HasInitialize<T>, IInitializeSystem>;
template <class T>
using ExecuteStep = std::conditional_t<IsReactive<T>, IReactiveSystem,
                                       If<HasExecute<T> || UpdatesEach<T> || UpdatesAll<T>, IExecuteSystem>>;
template <class T>
using CleanupStep = If<HasCleanup<T> || CleansEach<T>, ICleanupSystem>;
template <class T>
using TearDownStep = If<HasTearDown<T>, ITearDownSystem>;
}

/// A system that belongs to a role: it is given the role's state before it is initialized.
class IRoleSystem {
public:
    virtual ~IRoleSystem() = default;
    virtual void SetContexts(Contexts& p_contexts) = 0;
    virtual std::string Name() const = 0;  ///< "TickUpdater"
};

template <class T>
class SystemOf final : public ISystem,
                       public IRoleSystem,
                       public Detail::InitializeStep<T>,
                       public Detail::ExecuteStep<T>,
                       public Detail::CleanupStep<T>,
                       public Detail::TearDownStep<T> {
    static constexpr bool HAS_ENTITIES = Detail::UpdatesEach<T> || Detail::UpdatesAll<T> || Detail::CleansEach<T>;
    static_assert(HAS_ENTITIES || Detail::HasTurn<T>, "nothing to call: look at access and parameters (DrovSystem.h)");
    static_assert(HAS_ENTITIES == Detail::HasWhom<T>, "Whom needs one Update, UpdateAll or Cleanup, and they need it");

public:
    template <class... TArguments>
    explicit SystemOf(TArguments&&... p_arguments) : m_system(std::forward<TArguments>(p_arguments)...) {}

    std::string Name() const override { return std::string(SimpleTypeName<T>()); }

    void SetContexts(Contexts& p_contexts) override {
        m_system.SetContexts(p_contexts);
        // A reactive one hears of everything from here on, also of what other systems do while they are initialized.
        m_concerned.Find(m_system, p_contexts);
    }

    // These override what the bases have; a system without such a step has no such base.
    void Initialize() {
        if constexpr (Detail::HasInitialize<T>) m_system.Initialize();
    }
    void Execute() {
        if constexpr (Detail::HasExecute<T>) m_system.Execute();
        if constexpr (Detail::UpdatesEach<T> || Detail::UpdatesAll<T>) {
            if (!IsReady()) return;
            m_concerned.Visit([this](auto p_entities) {
                if constexpr (Detail::UpdatesAll<T>)
                    m_system.UpdateAll(p_entities);
                else
                    for (auto* entity : p_entities)
                        if (entity->IsEnabled() || Detail::HearsOfLeaving<T>) m_system.Update(*entity);
            });
        }
    }
    void Cleanup() {
        if constexpr (Detail::HasCleanup<T>) m_system.Cleanup();
        if constexpr (Detail::CleansEach<T>) {
            if (!IsReady()) return;
            m_concerned.Visit([this](auto p_entities) {
                for (auto* entity : p_entities)
                    if (entity->IsEnabled()) m_system.Cleanup(*entity);
            });
        }
    }
    void TearDown() {
        if constexpr (Detail::HasTearDown<T>) m_system.TearDown();
    }
    void SetActive(bool p_active) { m_concerned.SetActive(p_active); }

private:
    bool IsReady() {
        if constexpr (Detail::HasIsReady<T>) return m_system.IsReady();
        return true;
    }

    T m_system;
    Detail::Concerned<T> m_concerned;
};

}
