// Things that a process gets from outside: its options, the clock, the folders of the device, services of the platform.
// Each of them is declared in one place, with the value that this build uses:
//
//     inline Provided<std::shared_ptr<IPhone>> Phone{std::make_shared<NoPhone>()};
//     Phone->Ring();
//
// A test can replace such a value. When the test ends, even by an exception, the former value comes back:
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

/// Any thread may read it. Only the main thread may change it, and only while no other thread reads it.
template <class T>
class Provided {
public:
    constexpr Provided() = default;
    constexpr explicit Provided(T p_usual) : m_value(std::move(p_usual)) {}
    Provided(const Provided&) = delete;
    Provided& operator=(const Provided&) = delete;

    /// Sets the value for good. For main() and the platform, before the game starts.
    void Provide(T p_value) { m_value = std::move(p_value); }

    const T& operator*() const { return m_value; }
    /// If the value is a pointer or an optional, one arrow leads to what it points to or holds.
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

/// Gives something another value until the end of the scope. Several for the same thing must end in reverse order.
class [[nodiscard]] Replaced {
public:
    template <class T>
    Replaced(Provided<T>& p_what, std::type_identity_t<T> p_now) : Replaced(p_what.m_value, std::move(p_now)) {}

    /// For a variable that the game changes too, such as the quality of its pictures.
    template <class T>
    Replaced(T& p_what, std::type_identity_t<T> p_now)
        : m_putBack([&p_what, former = std::exchange(p_what, std::move(p_now))] { p_what = former; }) {}
    template <class T>
    Replaced(std::atomic<T>& p_what, std::type_identity_t<T> p_now)
        : m_putBack([&p_what, former = p_what.exchange(p_now)] { p_what = former; }) {}
    /// For a value that is set by a function, such as the language.
    template <class T>
    Replaced(std::invocable<T> auto p_set, T p_former, const std::type_identity_t<T>& p_now)
        : m_putBack([p_set, former = std::move(p_former)] { p_set(former); }) {
        p_set(p_now);
    }
    /// For the environment. No other thread may read it meanwhile.
    Replaced(const EnvironmentVariable& p_variable, const std::string& p_now)
        : Replaced(std::bind_front(&EnvironmentVariable::Set, p_variable), p_variable.Get(), p_now) {}

    ~Replaced() { m_putBack(); }
    Replaced(const Replaced&) = delete;
    Replaced& operator=(const Replaced&) = delete;

private:
    const std::function<void()> m_putBack;
};

}
