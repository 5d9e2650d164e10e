#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace Drovix::Collections {

/// An object that wants to know when a pool hands it out and gets it back.
class IPoolable {
public:
    virtual ~IPoolable() = default;
    virtual void PoolActivate() = 0;
    virtual void PoolDispose() = 0;
};

/// Keeps objects to use them again. The one that came back last is used first. Any thread.
template <class T>
class Pool {
public:
    using ItemCreator = std::function<std::unique_ptr<T>()>;
    explicit Pool(ItemCreator p_activator) : m_itemCreator(std::move(p_activator)) {}

    std::unique_ptr<T> Get() {
        std::unique_ptr<T> item = Take();
        if (auto* poolable = AsPoolable(*item)) poolable->PoolActivate();
        return item;
    }
    void Release(std::unique_ptr<T> p_item) {
        if (auto* poolable = AsPoolable(*p_item)) poolable->PoolDispose();
        const std::lock_guard lock(m_lock);
        m_inactive.push_back(std::move(p_item));
    }
    size_t InactiveCount() const {
        const std::lock_guard lock(m_lock);
        return m_inactive.size();
    }

private:
    std::unique_ptr<T> Take() {
        const std::lock_guard lock(m_lock);
        if (m_inactive.empty()) return m_itemCreator();
        std::unique_ptr<T> item = std::move(m_inactive.back());
        m_inactive.pop_back();
        return item;
    }
    static IPoolable* AsPoolable(T& p_item) {
        if constexpr (std::is_polymorphic_v<T>) return dynamic_cast<IPoolable*>(&p_item);
        return nullptr;
    }

    const ItemCreator m_itemCreator;
    mutable std::mutex m_lock;
    std::vector<std::unique_ptr<T>> m_inactive;
};

}
