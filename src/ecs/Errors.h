#pragma once
#include <exception>
#include <stdexcept>
#include <string>
#include <utility>

namespace Drovix {

/// A mistake in our own use of entities. The message says what went wrong, and on its next line how to do it right.
class EntityError : public std::runtime_error {
public:
    EntityError(const std::string& p_message, const std::string& p_hint)
        : std::runtime_error(p_message + "\n" + p_hint) {}
};

/// Lets every listener hear of a change, then raises the first error.
class FirstError {
public:
    template <class TCall>
    void Try(TCall&& p_call) {
        try {
            p_call();
        } catch (...) {
            if (!m_error) m_error = std::current_exception();
        }
    }
    void Raise() {
        if (m_error) std::rethrow_exception(std::exchange(m_error, nullptr));
    }

private:
    std::exception_ptr m_error;
};

}
