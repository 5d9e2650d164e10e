// What a process gets from outside: its options, the clock, the folders of the device, services of the platform. Each
// stands in one place, and has there what this build brings:
//
//     inline Provided<std::shared_ptr<IPhone>> Phone{std::make_shared<NoPhone>()};
//     Phone->Ring();
//
// A test has its own for a time. However the test ends, the former one comes back:
//
//     const Replaced phone(Phone, std::make_shared<LoudPhone>());
#pragma once
#include <time.h>

#include <atomic>
#include <concepts>
#include <cstdlib>
#include <functional>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>

namespace Drovix {

/// Reading is for any thread, changing for the main thread while no other one reads.
template <class T>
class Provided {
public:
    constexpr Provided() = default;
    constexpr explicit Provided(T p_usual) : m_value(std::move(p_usual)) {}
    Provided(const Provided&) = delete;
    Provided& operator=(const Provided&) = delete;

    /// For good: what main() or the platform has, before the game starts.
    void Provide(T p_value) { m_value = std::move(p_value); }

    const T& operator*() const { return m_value; }
    /// What a pointer points to, and what an optional holds, is reached with one arrow.
    decltype(auto) operator->() const {
        if constexpr (requires { m_value.operator->(); })
            return (m_value);
        else
            return &m_value;
    }
    template <class... TArguments>
    auto operator()(TArguments&&... p_arguments) const -> decltype(std::declval<const T&>()(p_arguments...)) {
        return m_value(std::forward<TArguments>(p_arguments)...);
    }

private:
    friend class Replaced;
    T m_value{};
};

struct EnvironmentVariable {
    std::string Name;

    std::optional<std::string> Get() const {
        const char* value = std::getenv(Name.c_str());
        return value ? std::optional<std::string>(value) : std::nullopt;
    }
    void Set(const std::optional<std::string>& p_value) const {
        p_value ? setenv(Name.c_str(), p_value->c_str(), 1) : unsetenv(Name.c_str());
        tzset();  // otherwise the time zone stays as it was
    }
};

/// While it lives, something of the process has another value. Those of the same thing end in reverse order.
class [[nodiscard]] Replaced {
public:
    template <class T>
    Replaced(Provided<T>& p_what, std::type_identity_t<T> p_now) : Replaced(p_what.m_value, std::move(p_now)) {}

    /// Of what the game changes too, such as the quality of its pictures.
    template <class T>
    Replaced(T& p_what, std::type_identity_t<T> p_now)
        : m_putBack([&p_what, former = std::exchange(p_what, std::move(p_now))] { p_what = former; }) {}
    template <class T>
    Replaced(std::atomic<T>& p_what, std::type_identity_t<T> p_now)
        : m_putBack([&p_what, former = p_what.exchange(p_now)] { p_what = former; }) {}
    /// Of what is set by a function, such as the language.
    template <class T>
    Replaced(std::invocable<T> auto p_set, T p_former, const std::type_identity_t<T>& p_now)
        : m_putBack([p_set, former = std::move(p_former)] { p_set(former); }) {
        p_set(p_now);
    }
    /// Only before other threads read the environment.
    Replaced(const EnvironmentVariable& p_variable, const std::string& p_now)
        : Replaced(std::bind_front(&EnvironmentVariable::Set, p_variable), p_variable.Get(), p_now) {}

    ~Replaced() { m_putBack(); }
    Replaced(const Replaced&) = delete;
    Replaced& operator=(const Replaced&) = delete;

private:
    const std::function<void()> m_putBack;
};

}
