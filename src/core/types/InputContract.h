// The contract of an input says who may send it, and how much of it. It stands behind the row of the component. Every
// received input is checked against its contract before anything of it is read. `build/inspect inputs` prints all
// contracts.
//
//     COMPONENT(Jump, .Commands = {74}, .Key = 103)
//     INPUT(Jump, .From = Player, .PerTick = 4, .Bytes = 16)
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix {

/// The sender of an input, or the sum of several senders. A client may also send what clients with fewer rights may.
enum class ESender : uint8_t {
    Nobody = 0,
    Stranger = 1,    ///< a client that has not logged in
    Player = 2,      ///< a client that has
    Mod = 4,         ///< a player with the rights of a moderator
    Privileged = 8,  ///< a player with more rights than that
    AnyClient = Stranger | Player | Mod | Privileged,
    Relay = 16,
    Server = 32,
};
VALUES(ESender, Stranger, Player, Mod, Privileged, Relay, Server)

constexpr ESender operator|(ESender p_left, ESender p_right) {
    return static_cast<ESender>(static_cast<uint8_t>(p_left) | static_cast<uint8_t>(p_right));
}
/// True when both name the same sender.
constexpr bool Overlap(ESender p_left, ESender p_right) {
    return (static_cast<uint8_t>(p_left) & static_cast<uint8_t>(p_right)) != 0;
}
/// A client's own and all lower rights.
constexpr ESender UpTo(ESender p_client) { return static_cast<ESender>(2 * static_cast<uint8_t>(p_client) - 1); }

/// Stands in the row of the input. The limits are for each client: relays and servers are our own.
struct InputContract {
    ESender From = ESender::Nobody;  ///< Nobody: the type is no input
    uint16_t PerTick = 0;            ///< how many may come for one tick. Repetitions of the same input don't count
    uint16_t Bytes = 0;              ///< of the body
    uint16_t PauseTicks = 0;         ///< the next ones wait so long. For inputs that make the server call the backend
    bool AtReception = false;  ///< belongs to no tick, because it comes before the clocks agree, or is for a relay
    bool MustArrive = false;   ///< is sent until it has arrived, and runs then, although its tick may be over

    constexpr bool IsInput() const { return From != ESender::Nobody; }
};

/// A row that forgets something does not compile.
consteval InputContract Checked(InputContract p_contract) {
    if (p_contract.From == ESender::Nobody) throw "an input says who may send it: .From = ...";
    if (Overlap(p_contract.From, ESender::AnyClient) && (p_contract.PerTick == 0 || p_contract.Bytes == 0))
        throw "an input of clients has limits: .PerTick = ..., .Bytes = ...";
    if (p_contract.PauseTicks > 60) throw "a server remembers inputs for only two seconds: .PauseTicks = 60";
    return p_contract;
}

#define INPUT(TYPE, ...)                                                              \
    consteval ::Drovix::InputContract DescribeInput(::Drovix::Detail::RowFor<TYPE>) { \
        using enum ::Drovix::ESender;                                                 \
        return ::Drovix::Checked({__VA_ARGS__});                                      \
    }

namespace Detail {
template <class T>
consteval InputContract ReadContract() {
    if constexpr (requires { DescribeInput(RowFor<T>()); })
        return DescribeInput(RowFor<T>());
    else
        return {};
}
}

}
