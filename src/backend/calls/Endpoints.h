// Where the backend is. A process has none until it says so: the program does in main(), tests that need one with a
// scope. Without a backend no channel opens, and whoever would call it waits.
#pragma once
#include <optional>
#include <string>

#include "data/backend/Channels.h"

namespace Drovix::DB {

/// The environment variable whose value the program gives to its BackendScope.
inline constexpr const char* BACKEND_VARIABLE = "DROVIX_BACKEND";

/// While it lives, roles that start have a backend. Main thread only.
class BackendScope {
public:
    /// "host:port" or "https://host:port" stands for both endpoints; without a text, options and configuration say
    /// where they are. Throws std::invalid_argument for any other text.
    explicit BackendScope(std::string_view p_both = {});
    ~BackendScope();
    BackendScope(const BackendScope&) = delete;
    BackendScope& operator=(const BackendScope&) = delete;

    /// Null without a backend.
    static const BackendScope* Current();
    const std::optional<BackendEndpoint>& Both() const { return m_both; }

private:
    std::optional<BackendEndpoint> m_both;
    const BackendScope* m_previous;
};

namespace DBUtil {

/// The name of the regional endpoint that this device has chosen; empty before it has. A new one counts from the next
/// start on, unless no regional channel is open yet.
std::string PreferedRegion();
void SetPreferedRegion(const std::string& p_region);
inline constexpr const char* REGION_KEY = "PreferedBackendRegion";

}

}
