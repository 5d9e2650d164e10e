// Lists of listeners that their owner calls in order. Main thread only.
//
//     JAction<int> OnScore;
//     OnScore.Invoke(3);
//
//     JSubscription m_scores;                         // a member: the listener ends with its owner
//     m_scores = OnScore.Subscribe(this, &Hud::ShowScore);
//
//     button.OnClick.Always([this] { Close(); });     // as long as the action lives, which is a part of this object
#pragma once
#include <algorithm>
#include <concepts>
#include <exception>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/Log.h"

namespace Drovix {

/// A listener that an object has added, and that ends with it: it is never called again once this handle is destroyed
/// or replaced, not even by a call that is under way. The action may be destroyed first.
class [[nodiscard]] JSubscription {
public:
    JSubscription() = default;
    JSubscription(JSubscription&&) = default;
    JSubscription& operator=(JSubscription&& p_other) noexcept {
        Stop();
        m_hasEnded = std::move(p_other.m_hasEnded);
        return *this;
    }
    ~JSubscription() { Stop(); }

    /// Nothing happens when there is none.
    void Stop() {
        if (m_hasEnded) *std::exchange(m_hasEnded, nullptr) = true;
    }

private:
    template <class...>
    friend class JAction;
    explicit JSubscription(std::shared_ptr<bool> p_hasEnded) : m_hasEnded(std::move(p_hasEnded)) {}
    std::shared_ptr<bool> m_hasEnded;
};

template <class... TArguments>
class JAction {
public:
    /// Adds a function, a lambda, or a method with its object.
    template <std::invocable<const TArguments&...> TListener>
    [[nodiscard]] JSubscription Subscribe(TListener p_listener) {
        const std::shared_ptr<Entry> added = Add(std::move(p_listener));
        return JSubscription(std::shared_ptr<bool>(added, &added->HasEnded));
    }
    template <class TOwner, class TMethod>
    [[nodiscard]] JSubscription Subscribe(std::type_identity_t<TOwner>* p_object, TMethod TOwner::*p_method) {
        return Subscribe(Bound<TOwner>(p_object, p_method));
    }

    /// For a listener that lives at least as long as the action, such as a function, or the owner of the object that
    /// the action's object is a part of.
    template <std::invocable<const TArguments&...> TListener>
    void Always(TListener p_listener) {
        Add(std::move(p_listener));
    }
    template <class TOwner, class TMethod>
    void Always(std::type_identity_t<TOwner>* p_object, TMethod TOwner::*p_method) {
        Add(Bound<TOwner>(p_object, p_method));
    }
    /// Does the same, but calls this listener before all others.
    template <std::invocable<const TArguments&...> TListener>
    void AlwaysFirst(TListener p_listener) {
        Add(std::move(p_listener));
        std::rotate(m_entries->begin(), m_entries->end() - 1, m_entries->end());
    }

    bool HasListeners() const { return m_entries && !std::ranges::all_of(*m_entries, &Entry::HasEnded); }

    /// Listeners may add listeners: those are called from the next time on. An exception of a listener is logged and
    /// the next one runs.
    void Invoke(const TArguments&... p_arguments) const {
        const std::shared_ptr<Entries> held = m_entries;
        if (!held) return;
        for (const std::shared_ptr<Entry>& entry : *held) {
            if (entry->HasEnded) continue;
            try {
                entry->Call(p_arguments...);
            } catch (...) {
                const std::string text = "Exception " + Engine::TextOf(std::current_exception());
                Engine::WriteLog(Engine::ELogLevel::Error, text);
            }
        }
    }
    /// For listeners that are steps of the caller's own work: the first exception ends the call and is passed to the
    /// caller.
    void InvokeOrThrow(const TArguments&... p_arguments) const {
        const std::shared_ptr<Entries> held = m_entries;
        if (!held) return;
        for (const std::shared_ptr<Entry>& entry : *held)
            if (!entry->HasEnded) entry->Call(p_arguments...);
    }

private:
    struct Entry {
        virtual ~Entry() = default;
        virtual void Call(const TArguments&... p_arguments) = 0;
        bool HasEnded = false;
    };
    template <class TListener>
    struct EntryOf final : Entry {
        explicit EntryOf(TListener p_listener) : Listener(std::move(p_listener)) {}
        void Call(const TArguments&... p_arguments) override { Listener(p_arguments...); }
        TListener Listener;
    };
    using Entries = std::vector<std::shared_ptr<Entry>>;

    template <class TOwner, class TMethod>
    static auto Bound(TOwner* p_object, TMethod TOwner::*p_method) {
        return [=](const TArguments&... p_arguments) { (p_object->*p_method)(p_arguments...); };
    }

    /// Also forgets the listeners that have ended. A call that is under way keeps the list that it began with.
    template <class TListener>
    std::shared_ptr<Entry> Add(TListener p_listener) {
        if (!m_entries)
            m_entries = std::make_shared<Entries>();
        else if (m_entries.use_count() > 1)
            m_entries = std::make_shared<Entries>(*m_entries);
        std::erase_if(*m_entries, [](const auto& p_entry) { return p_entry->HasEnded; });
        return m_entries->emplace_back(std::make_shared<EntryOf<TListener>>(std::move(p_listener)));
    }

    std::shared_ptr<Entries> m_entries;
};

}
