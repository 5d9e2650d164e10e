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
        if (Find(p_listener) == ActionsCount()) OwnListeners().push_back(p_listener);
    }
    void RemoveListener(const Listener& p_listener) {
        const size_t found = Find(p_listener);
        if (found == ActionsCount()) return;
        Listeners& listeners = OwnListeners();
        listeners.erase(listeners.begin() + static_cast<ptrdiff_t>(found));
    }
    void operator+=(const Listener& p_listener) { AddListener(p_listener); }
    void operator-=(const Listener& p_listener) { RemoveListener(p_listener); }

    /// Both add the listener when it is absent.
    void SetAsFirstListener(const Listener& p_listener) {
        RemoveListener(p_listener);
        Listeners& listeners = OwnListeners();
        listeners.insert(listeners.begin(), p_listener);
    }
    void SetAsLastListener(const Listener& p_listener) {
        RemoveListener(p_listener);
        OwnListeners().push_back(p_listener);
    }

    size_t ActionsCount() const { return m_listeners ? m_listeners->size() : 0; }

    /// Listeners may add and remove listeners: that counts from the next call on. What a listener throws is logged and
    /// the next one runs.
    void Invoke(const TArguments&... p_arguments) const {
        const std::shared_ptr<Listeners> held = m_listeners;
        if (!held) return;
        for (const Listener& listener : *held) {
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
        const std::shared_ptr<Listeners> held = m_listeners;
        if (!held) return;
        for (const Listener& listener : *held) listener(p_arguments...);
    }

private:
    using Listeners = std::vector<Listener>;

    size_t Find(const Listener& p_listener) const {
        return m_listeners ? static_cast<size_t>(std::ranges::find(*m_listeners, p_listener) - m_listeners->begin()) : 0;
    }

    /// To be changed: a call that is under way keeps the list that it began with.
    Listeners& OwnListeners() {
        if (!m_listeners) m_listeners = std::make_shared<Listeners>();
        if (m_listeners.use_count() > 1) m_listeners = std::make_shared<Listeners>(*m_listeners);
        return *m_listeners;
    }

    std::shared_ptr<Listeners> m_listeners;
};

}
