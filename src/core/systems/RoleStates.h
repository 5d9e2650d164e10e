#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <vector>

#include "engine/MainThread.h"

namespace Drovix {

class Contexts;

/// Keeps the objects of `Contexts::State`, one of each type. They are destroyed in reverse order of creation.
class RoleStates {
public:
    RoleStates() : m_byNumber(s_types) {}
    ~RoleStates() {
        while (!m_owned.empty()) {
            Owned last = std::move(m_owned.back());
            m_owned.pop_back();
            last.State.reset();  // its destructor may still ask for it
            m_byNumber[last.Number] = nullptr;
        }
    }
    RoleStates(const RoleStates&) = delete;
    RoleStates& operator=(const RoleStates&) = delete;

    template <class T>
    T& Get(Contexts& p_role) {
        void* const state = m_byNumber[NUMBER_OF<T>];
        return state ? *static_cast<T*>(state) : Make<T>(p_role);
    }
    template <class T>
    std::shared_ptr<T> Share(Contexts& p_role) {
        Get<T>(p_role);
        const auto owned = std::ranges::find(m_owned, NUMBER_OF<T>, &Owned::Number);
        return owned == m_owned.end() ? nullptr : std::static_pointer_cast<T>(owned->State);
    }

private:
    struct Owned {
        uint32_t Number;
        std::shared_ptr<void> State;
    };

    static inline uint32_t s_types = 0;
    template <class T>
    static inline const uint32_t NUMBER_OF = s_types++;

    template <class T>
    T& Make(Contexts& p_role) {
        Engine::AssertMainThread();
        std::shared_ptr<T> state;
        if constexpr (std::is_constructible_v<T, Contexts&>)
            state = std::make_shared<T>(p_role);
        else
            state = std::make_shared<T>();
        m_byNumber[NUMBER_OF<T>] = state.get();
        m_owned.push_back({NUMBER_OF<T>, state});  // after those that its constructor has asked for
        return *state;
    }

    std::vector<void*> m_byNumber;  // never grows: other threads may read it
    std::vector<Owned> m_owned;
};

}
