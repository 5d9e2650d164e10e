/*
 * Sends each operation as an HTTP request to the sidecar on this machine and gives back the
 * pending answer. All calls go through Send, which finds the port in the environment. PlayersIn
 * turns the text of a list answer into a capacity and ids, and OnUpdate sends the regular health
 * pings.
 */
#include "net/fleet/FleetManagerSdk.h"

#include <cstdlib>

#include "core/device/Http.h"
#include "core/math/Numbers.h"
#include "core/types/Json.h"
#include "engine/Loop.h"

namespace Drovix::Networking::Infra {

using Answer = FleetManagerSdk::Answer;

struct PlayersList {
    std::string capacity;  ///< the manager sends numbers as texts
    std::vector<std::string> values;
};
FIELDS(PlayersList, capacity, values)

static const std::string PLAYERS = "/v1beta1/lists/players";

static std::optional<uint16_t> SidecarPort() {
    const char* text = std::getenv("AGONES_SDK_HTTP_PORT");
    return ParseNumber<uint16_t>(text ? text : "");
}

static Answer Send(const char* p_method, const std::string& p_path, std::string p_body = "{}", int32_t p_retries = 0) {
    // The port falls back to 0 when none is set, so callers ask IsThere first, as FleetSpawner
    // does.
    return Http::HttpClient::SendAsync({.Uri = "http://127.0.0.1:" + std::to_string(SidecarPort().value_or(0)) + p_path,
                                        .Headers = {{"Content-Type", "application/json"}},
                                        .Timeout = 5'000,
                                        .Retries = p_retries,
                                        .RetrySecondsDelay = 1,
                                        .Method = p_method,
                                        .Body = std::move(p_body)});
}

bool FleetManagerSdk::IsThere() { return SidecarPort().has_value(); }

Answer FleetManagerSdk::Connect() { return Send("", "/gameserver", "", 30); }
Answer FleetManagerSdk::Ready() { return Send("POST", "/ready"); }
Answer FleetManagerSdk::Allocate() { return Send("POST", "/allocate"); }

// The next update comes only when another player comes or leaves. Until then, somebody who has left would stay on the
// manager's list. A full list refuses every newcomer, so adding isn't tried again: all others would wait for it.
static constexpr int32_t RETRIES_FOR_PLAYERS = 3;

Answer FleetManagerSdk::GetPlayers() { return Send("", PLAYERS, "", RETRIES_FOR_PLAYERS); }

Answer FleetManagerSdk::SetPlayerCapacity(int32_t p_capacity) {
    // The number goes out as a text, the same form in which it comes back: 100 becomes
    // {"capacity":"100"}.
    return Send("PATCH", PLAYERS, R"({"capacity":")" + std::to_string(p_capacity) + "\"}");
}

Answer FleetManagerSdk::PlayerConnect(const std::string& p_id) {
    // ToJson adds the quotes and escapes the id, so the body stays valid JSON whatever characters
    // the id has.
    return Send("POST", PLAYERS + ":addValue", R"({"value":)" + ToJson(p_id) + "}");
}

Answer FleetManagerSdk::PlayerDisconnect(const std::string& p_id) {
    return Send("POST", PLAYERS + ":removeValue", R"({"value":)" + ToJson(p_id) + "}", RETRIES_FOR_PLAYERS);
}

FleetManagerSdk::Players FleetManagerSdk::PlayersIn(const Answer& p_answer) {
    if (p_answer.HasFailed()) return {};
    try {
        // Members that PlayersList doesn't name are skipped, so a longer answer can still be read.
        // A capacity that isn't a number becomes 0, which means that none is set.
        auto list = FromJson<PlayersList>(p_answer.Result(), EUnknownMember::Skip);
        return {ParseNumber<int32_t>(list.capacity).value_or(0), std::move(list.values)};
    } catch (const JsonError&) {
        return {};
    }
}

void FleetManagerSdk::OnUpdate() {
    if (!Get().HealthEnabled || Engine::GameTime() < m_nextPing) return;
    // Counted from now and not from the planned time, so a long stall is followed by one ping and
    // not by a burst. With an interval of 2, a ping at 10.3 allows the next from 12.3 on. Nobody
    // waits for the answer, so a failed ping has no effect here.
    m_nextPing = Engine::GameTime() + Get().HealthIntervalSeconds;
    Send("POST", "/health");
}

}
