// Finds the connection that makes room when all places are taken.
#pragma once
#include <algorithm>
#include <cstdint>
#include <functional>
#include <map>

namespace Drovix::Networking {

/// Finds the address that has most of these connections, and returns its first one. So the caller puts those first that
/// have to leave first.
template <std::ranges::forward_range T, class TAddressOf>
auto FirstOfBusiest(T& p_connections, TAddressOf p_addressOf) {
    std::map<uint32_t, int> countOf;
    for (const auto& connection : p_connections) ++countOf[std::invoke(p_addressOf, connection)];
    return std::ranges::max_element(
        p_connections, {}, [&](const auto& p_connection) { return countOf[std::invoke(p_addressOf, p_connection)]; });
}

}
