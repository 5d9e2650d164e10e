// Who may send an input: a row behind that of its component.
//
//     COMPONENT(Jump, .Commands = {110}, .Key = 103)
//     INPUT(Jump, .From = AnyClient)
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"

namespace Drovix {

/// The roles from which an input is taken; several as a sum.
enum class ESender : uint8_t { Nobody = 0, AnyClient = 1, Relay = 16, Server = 32 };
constexpr ESender operator|(ESender p_left, ESender p_right) {
    return static_cast<ESender>(static_cast<uint8_t>(p_left) | static_cast<uint8_t>(p_right));
}
constexpr bool Overlap(ESender p_left, ESender p_right) {
    return static_cast<uint8_t>(p_left) & static_cast<uint8_t>(p_right);
}

struct InputContract {
    ESender From = ESender::Nobody;

    bool IsInput() const { return From != ESender::Nobody; }
};

#define INPUT(TYPE, ...)                                                              \
    constexpr ::Drovix::InputContract DescribeInput(::Drovix::Detail::RowFor<TYPE>) { \
        using enum ::Drovix::ESender;                                                 \
        return {__VA_ARGS__};                                                         \
    }

/// Empty for a type that nobody sends as an input.
template <class T>
consteval InputContract ContractOf() {
    if constexpr (requires { DescribeInput(Detail::RowFor<T>()); })
        return DescribeInput(Detail::RowFor<T>());
    else
        return {};
}

}
