#pragma once
#include <algorithm>
#include <cstdint>
#include <vector>

#include "ecs/Errors.h"

namespace Drovix {

/// Listeners in the order in which they came. They may come and go during a call. A listener that comes during a call
/// hears only of the next one. All are called, even if one throws; then the first error is thrown.
template <class TListener>
class Listeners {
public:
    void Add(TListener& p_listener) { m_listeners.push_back(&p_listener); }

    void Remove(TListener& p_listener) {
        const auto found = std::find(m_listeners.begin(), m_listeners.end(), &p_listener);
        if (found == m_listeners.end()) return;
        if (m_calls == 0) {
            m_listeners.erase(found);
        } else {
            *found = nullptr;
            m_hasHoles = true;
        }
    }

    bool empty() const { return m_listeners.empty(); }

    template <class TCall>
    void Call(TCall&& p_call) {
        if (m_listeners.empty()) return;
        FirstError error;
        ++m_calls;
        for (size_t i = 0, end = m_listeners.size(); i < end; ++i)
            if (TListener* listener = m_listeners[i]) error.Try([&] { p_call(*listener); });
        if (--m_calls == 0 && m_hasHoles) {
            std::erase(m_listeners, nullptr);
            m_hasHoles = false;
        }
        error.Raise();
    }

private:
    std::vector<TListener*> m_listeners;
    uint32_t m_calls = 0;
    bool m_hasHoles = false;
};

}
