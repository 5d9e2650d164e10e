// The address of the backend. A process has none until main() says so. Without a backend no channel opens, and code
// that would call it waits. Main thread only.
#pragma once
#include <optional>
#include <string>

#include "data/backend/Channels.h"
#include "engine/Provided.h"

namespace Drovix::DB {

/// The environment variable in which the program finds its backend.
inline constexpr const char* BACKEND_VARIABLE = "DROVIX_BACKEND";
/// Set when the services run on this machine, though others reach them at that address too.
inline constexpr const char* OWN_WORLD_VARIABLE = "DROVIX_OWN_WORLD";

struct BackendAddress {
    std::optional<BackendEndpoint> Both;  ///< for both endpoints; otherwise options and configuration name them
    bool IsOwn = false;                   ///< see OWN_WORLD_VARIABLE

    /// Reads "host:port", "https://host:port", or no text. Throws std::invalid_argument for any other one.
    static BackendAddress Of(std::string_view p_text);
    /// True when this machine has the services, or when the configuration names them. Otherwise they are a friend's.
    bool IsHome() const;
};

/// A new address counts for roles that start from then on.
inline Provided<std::optional<BackendAddress>> BackendOfProcess;

namespace DBUtil {

/// The name of the regional endpoint that this device has chosen; empty before it has. A new one counts from the next
/// start on, unless no regional channel is open yet.
std::string PreferedRegion();
void SetPreferedRegion(const std::string& p_region);
inline constexpr const char* REGION_KEY = "PreferedBackendRegion";

}

}
