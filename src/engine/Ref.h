// Handles to engine objects that may be destroyed at any time.
#pragma once
#include <memory>
#include <string_view>

#include "engine/TypeName.h"

namespace Drovix::Engine {

/// Handles refer to an anchor. Each destroyable object owns one, and clears it when it is destroyed.
class RefAnchor {
public:
    RefAnchor() : m_isAlive(std::make_shared<bool>(true)) {}
    ~RefAnchor() { Clear(); }
    RefAnchor(const RefAnchor&) = delete;
    RefAnchor& operator=(const RefAnchor&) = delete;
    void Clear() { *m_isAlive = false; }
    bool IsAlive() const { return *m_isAlive; }

private:
    template <class>
    friend class Ref;
    std::shared_ptr<bool> m_isAlive;
};

[[noreturn]] void RaiseNoTarget(std::string_view p_type);

/// A handle that reads as none once its target was destroyed. Main thread only.
/// T is an Object, a Component, or any class whose `Anchor()` gives its anchor; it may still be incomplete where a
/// handle is only a field.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(T* p_target) : m_target(p_target) {
        if (p_target) m_isAlive = p_target->Anchor().m_isAlive;
    }
    Ref(T& p_target) : Ref(&p_target) {}

    T* Get() const { return m_isAlive && *m_isAlive ? m_target : nullptr; }
    /// Works also for a target that is being destroyed.
    bool IsTo(const T& p_target) const { return m_target == &p_target && m_isAlive == p_target.Anchor().m_isAlive; }
    explicit operator bool() const { return Get() != nullptr; }
    /// Both throw when there is none.
    T* operator->() const { return &**this; }
    T& operator*() const {
        if (!Get()) RaiseNoTarget(TypeName<T>());
        return *m_target;
    }
    friend bool operator==(const Ref& p_left, const Ref& p_right) { return p_left.Get() == p_right.Get(); }

private:
    T* m_target = nullptr;
    std::shared_ptr<const bool> m_isAlive;
};

}
