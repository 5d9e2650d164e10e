// The address that makes room when all places are taken.
#pragma once
#include <algorithm>
#include <cstdint>
#include <functional>
#include <map>

namespace Drovix::Networking {

/// Finds the first of those whose address has most of them. Callers put them into the order in which they may go.
template <std::ranges::forward_range T, class TAddressOf>
auto FirstOfBusiest(T& p_connections, TAddressOf p_addressOf) {
    std::map<uint32_t, int> countOf;
    for (const auto& connection : p_connections) ++countOf[std::invoke(p_addressOf, connection)];
    return std::ranges::max_element(
        p_connections, {}, [&](const auto& p_connection) { return countOf[std::invoke(p_addressOf, p_connection)]; });
}

}
