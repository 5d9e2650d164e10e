#pragma once
#include <atomic>
#include <cassert>
#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

#include "engine/MemoryPool.h"

namespace Drovix {

struct ComponentInstance;

/// The facts about a type for code that knows a component only by its number.
struct ComponentType {
    Engine::MemoryPool& Pool;
    void (*Destroy)(ComponentInstance& p_instance) noexcept;  ///< null when there is nothing to do
};

/// A value with the number of its holders. On an entity it never changes: a change puts a new instance in its place.
struct ComponentInstance {
    const ComponentType* Type;
    std::atomic<uint32_t> Holders;
};

namespace Detail {
template <class T>
struct InstanceOf : ComponentInstance {
    T Value;
};
template <class T>
inline constinit Engine::MemoryPool POOL{sizeof(InstanceOf<T>)};
template <class T>
void DestroyValue(ComponentInstance& p_instance) noexcept {
    static_cast<InstanceOf<T>&>(p_instance).~InstanceOf();
}
template <class T>
inline constexpr ComponentType TYPE{POOL<T>, std::is_trivially_destructible_v<T> ? nullptr : &DestroyValue<T>};
}

template <class T>
Engine::MemoryPool& PoolOf() {
    return Detail::POOL<T>;
}

/// A component instance of any type, shared and constant. Any thread may hold and drop it.
class AnyComponent {
public:
    AnyComponent() = default;
    AnyComponent(const AnyComponent& p_other) : m_instance(p_other.m_instance) {
        if (m_instance) m_instance->Holders.fetch_add(1, std::memory_order_relaxed);
    }
    AnyComponent(AnyComponent&& p_other) noexcept : m_instance(std::exchange(p_other.m_instance, nullptr)) {}
    AnyComponent& operator=(AnyComponent p_other) noexcept {
        std::swap(m_instance, p_other.m_instance);
        return *this;
    }
    ~AnyComponent() {
        if (m_instance) Release(*m_instance);
    }

    explicit operator bool() const { return m_instance != nullptr; }
    /// True for the same instance, not for an equal value.
    friend bool operator==(const AnyComponent& p_left, const AnyComponent& p_right) = default;

    template <class T>
    bool Is() const {
        return m_instance && m_instance->Type == &Detail::TYPE<T>;
    }
    template <class T>
    const T& As() const {
        assert(Is<T>());
        return static_cast<const Detail::InstanceOf<T>*>(m_instance)->Value;
    }

    /// Null when it holds none.
    const ComponentType* Type() const { return m_instance ? m_instance->Type : nullptr; }

    /// For the tables of an entity, which keep the bare pointer: Detach gives the hold to the table, and Adopt takes it
    /// back.
    ComponentInstance* Detach() { return std::exchange(m_instance, nullptr); }
    static AnyComponent Adopt(ComponentInstance* p_instance) {
        AnyComponent result;
        result.m_instance = p_instance;
        return result;
    }
    static AnyComponent Hold(ComponentInstance* p_instance) {
        if (p_instance) p_instance->Holders.fetch_add(1, std::memory_order_relaxed);
        return Adopt(p_instance);
    }

protected:
    static void Release(ComponentInstance& p_instance) noexcept {
        // The only holder needs no atomic write, because nobody else can become a holder any more.
        if (p_instance.Holders.load(std::memory_order_acquire) != 1 &&
            p_instance.Holders.fetch_sub(1, std::memory_order_acq_rel) != 1)
            return;
        const ComponentType& type = *p_instance.Type;
        if (type.Destroy) type.Destroy(p_instance);
        type.Pool.Return(&p_instance);
    }

    ComponentInstance* m_instance = nullptr;
};

/// An AnyComponent whose type is known.
template <class T>
class Shared : public AnyComponent {
public:
    Shared() = default;
    explicit Shared(AnyComponent p_any) : AnyComponent(std::move(p_any)) { assert(!m_instance || Is<T>()); }

    const T& operator*() const { return As<T>(); }
    const T* operator->() const { return &As<T>(); }
};

/// Puts a value into an instance of the pool.
template <class T>
Shared<T> MakeComponent(T p_value) {
    static_assert(std::is_nothrow_move_constructible_v<T>, "a component is moved into its instance");
    using Instance = Detail::InstanceOf<T>;
    static_assert(alignof(Instance) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);
    auto* instance = new (PoolOf<T>().Take()) Instance{{&Detail::TYPE<T>, 1}, std::move(p_value)};
    return Shared<T>(AnyComponent::Adopt(instance));
}

}
