// Lists of listeners that their owner calls in order. Main thread only.
//
//     JAction<int> OnScore;
//     OnScore += {this, &Hud::ShowScore};  // the same function of the same object is one listener, however often added
//     OnScore -= {this, &Hud::ShowScore};
//     OnScore.Invoke(3);
#pragma once
#include <algorithm>
#include <concepts>
#include <cstddef>
#include <exception>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/Log.h"

namespace Drovix {

/// A callable that can be compared: a method with its object, a function, or a lambda. A lambda that captures equals
/// only copies of the JListener made from it: keep that to remove it again.
template <class... TArguments>
class JListener {
public:
    /// The object may be of a type derived from the method's.
    template <class TOwner, class TMethod>
    JListener(std::type_identity_t<TOwner>* p_object, TMethod TOwner::*p_method)
        : JListener(BoundMethod<TOwner, TMethod>{p_object, p_method}) {}

    template <std::invocable<const TArguments&...> TFunction>
    JListener(TFunction p_function) : m_callable(std::make_shared<Callable<TFunction>>(std::move(p_function))) {}

    void operator()(const TArguments&... p_arguments) const { m_callable->Call(p_arguments...); }

    friend bool operator==(const JListener& p_left, const JListener& p_right) {
        return p_left.m_callable == p_right.m_callable || p_left.m_callable->Equals(*p_right.m_callable);
    }

private:
    template <class TOwner, class TMethod>
    struct BoundMethod {
        TOwner* Object;
        TMethod TOwner::*Method;
        void operator()(const TArguments&... p_arguments) const { (Object->*Method)(p_arguments...); }
        bool operator==(const BoundMethod&) const = default;
    };

    struct ACallable {
        virtual ~ACallable() = default;
        virtual void Call(const TArguments&... p_arguments) = 0;
        virtual bool Equals(const ACallable& p_other) const = 0;
    };

    template <class TFunction>
    struct Callable final : ACallable {
        explicit Callable(TFunction p_function) : Function(std::move(p_function)) {}
        void Call(const TArguments&... p_arguments) override { Function(p_arguments...); }
        bool Equals(const ACallable& p_other) const override {
            if constexpr (std::equality_comparable<TFunction>) {
                const auto* other = dynamic_cast<const Callable*>(&p_other);
                return other && other->Function == Function;
            }
            return false;
        }
        TFunction Function;
    };

    std::shared_ptr<ACallable> m_callable;
};

template <class... TArguments>
class JAction {
public:
    using Listener = JListener<TArguments...>;

    /// Nothing happens when an equal listener is in the list.
    void AddListener(const Listener& p_listener) {
        if (std::ranges::find(m_listeners, p_listener) == m_listeners.end()) m_listeners.push_back(p_listener);
    }
    void RemoveListener(const Listener& p_listener) {
        const auto found = std::ranges::find(m_listeners, p_listener);
        if (found != m_listeners.end()) m_listeners.erase(found);
    }
    void operator+=(const Listener& p_listener) { AddListener(p_listener); }
    void operator-=(const Listener& p_listener) { RemoveListener(p_listener); }

    /// Both add the listener when it is absent.
    void SetAsFirstListener(const Listener& p_listener) {
        RemoveListener(p_listener);
        m_listeners.insert(m_listeners.begin(), p_listener);
    }
    void SetAsLastListener(const Listener& p_listener) {
        RemoveListener(p_listener);
        m_listeners.push_back(p_listener);
    }

    size_t ActionsCount() const { return m_listeners.size(); }

    /// Listeners may add and remove listeners: that counts from the next call on. What a listener throws is logged and
    /// the next one runs.
    void Invoke(const TArguments&... p_arguments) const {
        const std::vector<Listener> listeners = m_listeners;
        for (const Listener& listener : listeners) {
            try {
                listener(p_arguments...);
            } catch (...) {
                const std::string text = "Exception " + Engine::TextOf(std::current_exception());
                Engine::WriteLog(Engine::ELogLevel::Error, text);
            }
        }
    }
    /// The same for listeners that are steps of the caller's own work: an exception ends it and is the caller's.
    void InvokeOrThrow(const TArguments&... p_arguments) const {
        for (const Listener& listener : std::vector(m_listeners)) listener(p_arguments...);
    }

private:
    std::vector<Listener> m_listeners;
};

}
