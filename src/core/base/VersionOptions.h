// Options that depend on the version of the client. Main thread only.
#pragma once
#include <string_view>

namespace Drovix {

struct VersionOptions {
    static inline bool IsTcpAvailable = true;  ///< a client that can't use UDP calls over TCP
    static inline bool IsPasswordAuthAvailable = false;

    /// The minimum and the present version, from the world's record. No version has its own options so far.
    static void SetVersion(std::string_view /*p_minimum*/, std::string_view /*p_current*/) {
        IsPasswordAuthAvailable = false;
    }
};

}
